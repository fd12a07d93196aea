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

/// Delivers the events of one interface, in order, on the queue of its role. Destroying it stops that.
class DriverEventSource {
 public:
  virtual ~DriverEventSource() = default;
};

/// What the driver objects of every back end need of the device. Any queue may call it.
class DriverCommandSender {
 public:
  virtual ~DriverCommandSender() = default;

  /// The name of the interface that has `role`. One is made when there is none, which may block for 30 seconds.
  /// A failure is logged and gives none.
  virtual std::optional<std::string> createVirtualInterface(WiFiInterfaceRole role) = 0;
  virtual std::optional<std::string> createLowLatencyInterface(const std::string& parentName) = 0;

  /// Throws `WiFiError` when the device has no such interface or no way to its events.
  virtual std::unique_ptr<DriverEventSource> startEventSource(const std::string& interfaceName,
                                                              RawEventHandler handler) = 0;

  virtual NetworkInterfaces& networkInterfaces() = 0;
  virtual InfrastructureLink& infrastructure() = 0;
  virtual InternetSharing& internetSharing() = 0;
  virtual SoftErrorReporter& softErrorReporter() = 0;
};

/// Bit `n` is bit `n % 8` of byte `n / 8`.
using DeviceCapabilities = std::array<std::uint8_t, 13>;

/// The way of numbered requests to the driver. A request blocks until it is answered. It throws `WiFiError`: the
/// status of the driver or the library, or `invalidRequest` when the device has no interface of that name.
class WlanCtlCommandSender : public DriverCommandSender {
 public:
  /// As read when the device was made.
  virtual DeviceCapabilities driverCapabilities() const = 0;

  /// `buffer` goes to the driver as it is and comes back with the answer.
  virtual void get(std::int32_t request, MutableBytes buffer, const std::string& interfaceName) = 0;
  virtual void set(std::int32_t request, ByteView record, const std::string& interfaceName) = 0;
};

}  // namespace peerlink
