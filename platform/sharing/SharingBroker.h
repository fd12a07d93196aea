#pragma once

#include <functional>
#include <mutex>

#include "platform/queue/SerialQueue.h"
#include "platform/value/Value.h"

namespace platform {

/// Stands where the system's internet-sharing service would. It checks what it is asked for and keeps the list of
/// running services, but forwards no packet: the virtual network carries none. Any thread may call.
class SharingBroker {
 public:
  enum class Type { translation = 201, bridge = 204 };
  enum class Mode { bridged = 300, dhcpServer = 302 };

  // The options of a service.
  static constexpr auto interfaceNameKey = "sharebrokerClientInterfaceName";
  static constexpr auto deviceTypeKey = "sharebrokerClientDeviceType";
  static constexpr std::uint64_t peerToPeerDevice = 2;

  // What an event holds.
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

  /// Takes a dictionary, or null when the broker has nothing to say for itself.
  using EventHandler = std::function<void(const Value& event)>;

  /// Runs at most one service, which ends with it. Released on its queue, it gets no further event.
  struct Client {
    SerialQueue queue;
    EventHandler handler;
    std::optional<Service> service;  ///< The broker's.
  };

  static SharingBroker& current();

  /// Null when the broker is not available.
  std::shared_ptr<Client> makeClient(SerialQueue queue, EventHandler handler);
  /// False when an interface that the service names does not exist. Otherwise an event tells the outcome.
  bool start(const std::shared_ptr<Client>& client, Service service);
  bool stop(Client& client);

  // What the surroundings, or a test, see and do.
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
