#pragma once

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/MorvaneDevice/CommandSender.h"

namespace peerlink {

/// Connects the driver object of one interface to the device. It holds the interface's name, the command sender and at
/// most one event source, and belongs to the queue of the interface's role.
class DriverCommunicator {
 public:
  DriverCommunicator(std::string interfaceName, WiFiInterfaceRole interfaceRole,
                     std::shared_ptr<WlanCtlCommandSender> commandSender)
      : interfaceName{std::move(interfaceName)},
        interfaceRole{interfaceRole},
        commandSender{std::move(commandSender)} {}

  /// Hands `handler` each event that `parse(code, payload)` finds in a report of the driver. Throws when events are
  /// being monitored already, or cannot be.
  template <class Parser, class Handler>
  void startMonitoringEvents(Parser parse, Handler handler) {
    if (eventSource_) throw WiFiError{PeerlinkError::insufficientResources};
    eventSource_ = commandSender->startEventSource(interfaceName, [=](std::int32_t code, ByteView payload) {
      for (const auto& event : parse(code, payload)) {
        loggerFor(LogCategory::driver).logDebug("Received event {}", event.name());
        handler(event);
      }
    });
  }

  void stopMonitoringEvents() { eventSource_.reset(); }

  const std::string interfaceName;
  const WiFiInterfaceRole interfaceRole;
  const std::shared_ptr<WlanCtlCommandSender> commandSender;

 private:
  std::unique_ptr<DriverEventSource> eventSource_;
};

/// The driver object of the infrastructure interface, from which all others are made; null when there is none.
template <class Driver, class CommandSender>
std::shared_ptr<Driver> makeInfrastructureDriver(std::shared_ptr<CommandSender> commandSender) {
  const auto name = commandSender->createVirtualInterface(WiFiInterfaceRole::infrastructure);
  if (!name) return nullptr;
  return std::make_shared<Driver>(*name, WiFiInterfaceRole::infrastructure, std::move(commandSender));
}

}  // namespace peerlink
