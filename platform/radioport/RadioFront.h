#pragma once

#include "platform/drvbus/Registry.h"
#include "platform/net/Stack.h"
#include "platform/radioport/RadioProtocol.h"
#include "platform/radioport/UserClients.h"

namespace platform::radioport {

/// The part of the driver that lives in each process. It copies the radio's table into the process's registry and
/// network stack, and hands the radio's events to the user clients and the event sockets.
class RadioFront final : public RadioObserver {
 public:
  RadioFront();

  /// Names the port that requests go to. It must be called before the first table.
  void setPort(std::weak_ptr<RadioPort> port) { port_ = std::move(port); }

  void interfaces(const InterfaceTable& table) override;
  void event(Role role, drvbus::Event code, const ByteString& payload) override;

 private:
  struct PublishedInterface {
    drvbus::Service service;
    std::shared_ptr<UserClients> userClients;
  };

  /// The entries of one run of the driver.
  struct PublishedDriver {
    drvbus::Service controller;
    drvbus::Service logPipe;
    std::shared_ptr<const void> lifetime;
  };

  void publish(const ControllerEntry& entry);
  void removeWhatHasGone(const InterfaceTable& table);
  void endUnfinishedWork();
  void publish(const InterfaceEntry& entry, const ControllerEntry& controller, const UserClientSettings& settings);
  net::Interface networkInterfaceOf(const InterfaceEntry& entry) const;

  drvbus::Registry& registry_;
  net::Stack& stack_;
  std::weak_ptr<RadioPort> port_;

  // These need no lock: the radio's own lock or the connection's queue lets one call in at a time.
  std::optional<PublishedDriver> driver_;
  std::map<Role, PublishedInterface> interfaces_;
};

}  // namespace platform::radioport
