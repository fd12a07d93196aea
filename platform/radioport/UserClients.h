#pragma once

#include <mutex>

#include "platform/drvbus/Connection.h"
#include "platform/radioport/RadioMessages.h"

namespace platform::radioport {

class RadioPort;

/// The user clients that this process has opened on one interface, from the interface's publication to its removal.
/// Their request blocks, event rings and slots never leave the process. Any thread may call.
class UserClients : public std::enable_shared_from_this<UserClients> {
 public:
  UserClients(Role role, std::weak_ptr<RadioPort> port, const UserClientSettings& settings)
      : role_{role}, port_{std::move(port)}, settings_{settings} {}

  /// Returns 0 and fills `connection`, or returns one of `kernel`.
  std::int32_t open(drvbus::ConnectionType type, drvbus::Connection& connection);

  void deliver(drvbus::Event code, ByteView payload);
  void setSettings(const UserClientSettings& settings);
  /// From now on every call of a user client fails with `kernel::noDevice`.
  void interfaceRemoved();

 private:
  class Client;
  class RequestClient;
  class RingClient;

  /// Returns the status of `work()`, which runs with the lock held unless the interface has been removed.
  template <class F>
  std::int32_t locked(F work);

  const Role role_;
  const std::weak_ptr<RadioPort> port_;

  std::mutex mutex_;  // It is never held during a request, whose events arrive before its answer.
  UserClientSettings settings_;
  bool isRemoved_ = false;
  std::vector<Client*> clients_;
  std::uint32_t lastClientNumber_ = 0;
};

}  // namespace platform::radioport
