#pragma once

#include <functional>
#include <memory>

#include "PeerFabric/Identifiers/WiFiInterfaceRole.h"

namespace peerlink {

class InfrastructureLink;
class InternetSharing;
class NetworkInterfaces;
class SoftErrorReporter;

/// Takes one event of the driver. The payload is valid only during the call.
using RawEventHandler = std::function<void(std::int32_t code, ByteView payload)>;

/// Delivers the events of one interface, in order, on the queue of its role, until it is destroyed.
class DriverEventSource {
 public:
  virtual ~DriverEventSource() = default;
};

/// What the driver objects of every back end need of the device. Any queue may call it.
class DriverCommandSender {
 public:
  virtual ~DriverCommandSender() = default;

  /// Gives the name of the interface that has `role`, and creates one if there is none, which may block for 30 seconds.
  /// A failure is logged and gives none.
  virtual std::optional<std::string> createVirtualInterface(WiFiInterfaceRole role) = 0;
  /// Throws when the driver is only too busy.
  virtual std::optional<std::string> createLowLatencyInterface(const std::string& parentName) = 0;

  /// Throws `WiFiError` when the device has no such interface or cannot receive its events.
  virtual std::unique_ptr<DriverEventSource> startEventSource(const std::string& interfaceName,
                                                              RawEventHandler handler) = 0;

  virtual NetworkInterfaces& networkInterfaces() = 0;
  virtual InfrastructureLink& infrastructure() = 0;
  virtual InternetSharing& internetSharing() = 0;
  virtual SoftErrorReporter& softErrorReporter() = 0;
};

/// Bit `n` is bit `n % 8` of byte `n / 8`.
using DeviceCapabilities = std::array<std::uint8_t, 13>;

/// Sends numbered requests to the driver. A request blocks until it is answered. It throws `WiFiError` with the status
/// of the driver or the library, or with `invalidRequest` when the device has no interface of that name.
class WlanCtlCommandSender : public DriverCommandSender {
 public:
  /// The capabilities are read once, when the device object is made.
  virtual DeviceCapabilities driverCapabilities() const = 0;

  /// The driver receives the contents of `buffer` and overwrites them with its answer.
  virtual void get(std::int32_t request, MutableBytes buffer, const std::string& interfaceName) = 0;
  virtual void set(std::int32_t request, ByteView record, const std::string& interfaceName) = 0;
};

}  // namespace peerlink
