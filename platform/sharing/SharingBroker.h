#pragma once

#include <functional>
#include <mutex>

#include "platform/queue/SerialQueue.h"
#include "platform/value/Value.h"

namespace platform {

/// Stands in for the system's internet-sharing service. It checks requests and keeps the list of running services, but
/// forwards no packets. Any thread may call.
class SharingBroker {
 public:
  enum class Type { translation = 201, bridge = 204 };
  enum class Mode { bridged = 300, dhcpServer = 302 };

  // The options of a service.
  static constexpr auto interfaceNameKey = "sharebrokerClientInterfaceName";
  static constexpr auto deviceTypeKey = "sharebrokerClientDeviceType";
  static constexpr std::uint64_t peerToPeerDevice = 2;

  // The keys and values of an event.
  static constexpr auto responseKey = "clientresponse";
  static constexpr std::uint64_t started = 5001;
  static constexpr std::uint64_t failed = 5003;

  struct Service {
    std::optional<std::string> externalInterface;
    Type type{};
    Mode mode{};
    Dictionary options;

    bool operator==(const Service&) const = default;
  };

  /// An event is a dictionary, or null if the broker gives no details.
  using EventHandler = std::function<void(const Value& event)>;

  /// A client runs at most one service, which ends with the client. Once the client is released on its queue, it gets
  /// no further event.
  struct Client {
    SerialQueue queue;
    EventHandler handler;
    std::optional<Service> service;  ///< Only the broker uses this member.
  };

  static SharingBroker& current();

  /// Returns null if the broker is not available.
  std::shared_ptr<Client> makeClient(SerialQueue queue, EventHandler handler);
  /// Returns false if an interface that the service names does not exist. Otherwise an event reports the outcome.
  bool start(const std::shared_ptr<Client>& client, Service service);
  bool stop(Client& client);

  // The rest is for tests, which play the part of the system.
  std::vector<Service> runningServices() const;
  void setAvailable(bool isAvailable);
  /// Sends `event` to every client whose service runs.
  void report(const Value& event) const;

 private:
  mutable std::mutex mutex_;
  bool isAvailable_ = true;
  std::vector<std::weak_ptr<Client>> clients_;
};

}  // namespace platform
