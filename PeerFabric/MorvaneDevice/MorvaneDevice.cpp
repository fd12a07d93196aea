#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/MorvaneDevice/InfrastructureLink.h"
#include "PeerFabric/MorvaneDevice/InterfaceRegistry.h"
#include "PeerFabric/MorvaneDevice/InternetSharing.h"
#include "platform/crypto/SecretBytes.h"

namespace peerlink {
namespace {

using platform::drvbus::Request;

/// An event source that looks its interface up by name, because an interface that goes and returns has a new handle.
class EventSource final : public DriverEventSource {
 public:
  EventSource(const std::shared_ptr<InterfaceRegistry>& registry, std::string interfaceName, RawEventHandler handler)
      : registry_{registry},
        interfaceName_{std::move(interfaceName)},
        handler_{std::make_shared<RawEventHandler>(std::move(handler))} {
    const auto handle = registry->find(interfaceName_);
    if (!handle) throw WiFiError{Morvane80211Status::genericError};
    handle->startEventMonitoring(handler_);
  }

  ~EventSource() override {
    const auto registry = registry_.lock();
    if (const auto handle = registry ? registry->find(interfaceName_) : nullptr) handle->stopEventMonitoring(handler_);
  }

 private:
  const std::weak_ptr<InterfaceRegistry> registry_;
  const std::string interfaceName_;
  const std::shared_ptr<const RawEventHandler> handler_;
};

}  // namespace

std::shared_ptr<MorvaneDevice> MorvaneDevice::make() {
  auto registry = InterfaceRegistry::make();
  return registry ? std::make_shared<MorvaneDevice>(std::move(registry)) : nullptr;
}

MorvaneDevice::MorvaneDevice(std::shared_ptr<InterfaceRegistry> registry)
    : registry_{std::move(registry)},
      infrastructure_{InfrastructureLink::make(registry_)},
      internetSharing_{InternetSharing::make(infrastructure_)} {}

std::optional<std::string> MorvaneDevice::createVirtualInterface(WiFiInterfaceRole role) {
  return registry_->createInterface(role, WiFiAddress::randomLocallyAdministered());
}

std::optional<std::string> MorvaneDevice::createLowLatencyInterface(const std::string& parentName) {
  return registry_->createLowLatencyInterface(parentName);
}

std::unique_ptr<DriverEventSource> MorvaneDevice::startEventSource(const std::string& interfaceName,
                                                                   RawEventHandler handler) {
  return std::make_unique<EventSource>(registry_, interfaceName, std::move(handler));
}

DeviceCapabilities MorvaneDevice::driverCapabilities() const { return registry_->capabilities(); }

void MorvaneDevice::get(std::int32_t request, MutableBytes buffer, const std::string& interfaceName) {
  handleForRequest(interfaceName)->get(Request{request}, buffer);
}

void MorvaneDevice::set(std::int32_t request, ByteView record, const std::string& interfaceName) {
  platform::crypto::SecretBytes copy{record};  // The driver may write to the record, which may hold keys.
  handleForRequest(interfaceName)->set(Request{request}, copy.mutableBytes());
}

void MorvaneDevice::sendIovar(MutableBytes buffer, Direction direction, const std::string& interfaceName) {
  const auto handle = handleForRequest(interfaceName);
  if (direction == Direction::set) {
    handle->set(Request::cardSpecific, buffer);
  } else {
    handle->get(Request::cardSpecific, buffer);
  }
}

std::shared_ptr<InterfaceHandle> MorvaneDevice::handleForRequest(const std::string& interfaceName) const {
  auto handle = registry_->find(interfaceName);
  if (!handle) throw WiFiError{PeerlinkError::invalidRequest};
  return handle;
}

}  // namespace peerlink
