#pragma once

#include "PeerFabric/MorvaneDevice/NetworkInterfaces.h"
#include "PeerFabric/MorvaneDevice/SoftErrorReporter.h"
#include "PeerFabric/MorvaneDevice/VendorCommandSender.h"

namespace peerlink {

class InterfaceHandle;
class InterfaceRegistry;

/// The daemon's one object for the radio, through which all its driver objects work. It is made at start-up, once the
/// infrastructure interface is there, and lives as long as the process.
class MorvaneDevice final : public VendorCommandSender {
 public:
  /// Gives null when there is no infrastructure interface or its capabilities cannot be read.
  static std::shared_ptr<MorvaneDevice> make();
  explicit MorvaneDevice(std::shared_ptr<InterfaceRegistry> registry);

  std::optional<std::string> createVirtualInterface(WiFiInterfaceRole role) override;
  std::optional<std::string> createLowLatencyInterface(const std::string& parentName) override;
  std::unique_ptr<DriverEventSource> startEventSource(const std::string& interfaceName,
                                                      RawEventHandler handler) override;

  NetworkInterfaces& networkInterfaces() override { return networkInterfaces_; }
  InfrastructureLink& infrastructure() override { return *infrastructure_; }
  InternetSharing& internetSharing() override { return *internetSharing_; }
  SoftErrorReporter& softErrorReporter() override { return softErrorReporter_; }

  DeviceCapabilities driverCapabilities() const override;
  void get(std::int32_t request, MutableBytes buffer, const std::string& interfaceName) override;
  void set(std::int32_t request, ByteView record, const std::string& interfaceName) override;
  void sendIovar(MutableBytes buffer, Direction direction, const std::string& interfaceName) override;

 private:
  std::shared_ptr<InterfaceHandle> handleForRequest(const std::string& interfaceName) const;

  const std::shared_ptr<InterfaceRegistry> registry_;
  const std::shared_ptr<InfrastructureLink> infrastructure_;
  const std::shared_ptr<InternetSharing> internetSharing_;
  NetworkInterfaces networkInterfaces_;
  SoftErrorReporter softErrorReporter_;
};

}  // namespace peerlink
