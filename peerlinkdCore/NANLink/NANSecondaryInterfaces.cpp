#include "peerlinkdCore/NANLink/NANSecondaryInterfaces.h"

#include "PeerFabric/Driver/RadioDriver.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/WiFiInterface/InterfaceAddress.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"
#include "peerlinkdCore/NANLink/NANLink.h"

namespace peerlink {
namespace {

void setLink(WiFiInterface* interface, bool isUp) {
  using enum WiFiInterfaceLinkState;
  if (interface != nullptr) interface->linkState.set(isUp ? linkUp : linkDown);
}

}  // namespace

NANSecondaryInterfaces::NANSecondaryInterfaces(NANLink& link) : link_{link} {}
NANSecondaryInterfaces::~NANSecondaryInterfaces() = default;

WiFiInterface& NANSecondaryInterfaces::ndi(NDIKind kind) const {
  if (kind == NDIKind::sharing && dataInterface_) return *dataInterface_;
  if (kind == NDIKind::lowLatency && companionLowLatencyInterface_) return *companionLowLatencyInterface_;
  return link_;
}

WiFiInterface& NANSecondaryInterfaces::ensureNDI(NDIKind kind) {
  if (kind == NDIKind::sharing && !dataInterface_) return createNANDataInterface();
  if (kind == NDIKind::lowLatency && !companionLowLatencyInterface_) return createCompanionLowLatencyInterface();
  return ndi(kind);
}

WiFiInterface& NANSecondaryInterfaces::createNANDataInterface() { return create(dataInterface_, NDIKind::sharing); }

WiFiInterface& NANSecondaryInterfaces::createCompanionLowLatencyInterface() {
  return create(companionLowLatencyInterface_, NDIKind::lowLatency);
}

WiFiInterface& NANSecondaryInterfaces::create(std::unique_ptr<WiFiInterface>& interface, NDIKind kind) {
  const bool isData = kind == NDIKind::sharing;
  const std::string_view name = isData ? "NAN data" : "NAN companion low latency";
  if (interface) {
    interfaceLogger.logError("Ignoring request to create {} interface since it is already present: {}", name,
                             *interface);
    return *interface;
  }
  interfaceLogger.logInfo("Creating {} interface", isData ? name : "companion low latency");
  interface = std::make_unique<WiFiInterface>(
      link_.driver().createVirtualInterface(isData ? WiFiInterfaceRole::nanData : WiFiInterfaceRole::lowLatency));
  isData ? updateDataInterfaceMACAddress() : updateCompanionInterfaceMACAddress();
  updateLinks();
  interface->neighborDiscoveryTable.removeAll();
  return *interface;
}

void NANSecondaryInterfaces::recreate() {
  const auto replace = [this](std::unique_ptr<WiFiInterface>& interface, NDIKind kind, std::string_view text) {
    if (!interface) return;
    const auto name = interface->interfaceName;
    interface.reset();
    try {
      create(interface, kind);
    } catch (const WiFiError&) {
      interfaceLogger.logError("Failed to recover the {} interface {}", text, name);
    }
  };
  replace(companionLowLatencyInterface_, NDIKind::lowLatency, "low latency");
  replace(dataInterface_, NDIKind::sharing, "nan data");
}

void NANSecondaryInterfaces::setWantsDataLink(bool isWanted) {
  wantsDataLink_ = isWanted;
  setLink(dataInterface_.get(), link_.state() == NANState::enabled && isWanted);
}

void NANSecondaryInterfaces::updateLinks() {
  setLink(companionLowLatencyInterface_.get(), link_.state() == NANState::enabled);
  setWantsDataLink(wantsDataLink_);
}

void NANSecondaryInterfaces::reapplyLinks() const {
  if (companionLowLatencyInterface_) companionLowLatencyInterface_->linkState.reapply();
  if (dataInterface_) dataInterface_->linkState.reapply();
}

void NANSecondaryInterfaces::renewAddresses() {
  updateCompanionInterfaceMACAddress();
  updateDataInterfaceMACAddress();
}

void NANSecondaryInterfaces::updateCompanionInterfaceMACAddress() {
  if (companionLowLatencyInterface_) assignAddress(*companionLowLatencyInterface_, link_.macAddress.get());
}

void NANSecondaryInterfaces::updateDataInterfaceMACAddress() {
  if (!dataInterface_ || link_.state() != NANState::disabled) return;
  if (link_.components->nanActivities.isDataAddressInUse())
    return interfaceLogger.log("Skipping address rotation because in use");
  const auto address = link_.components->preferences.nanDataMACAddress.get().value_or(
      link_.components->infraInterface->currentMACAddress().incrementingLastByte());
  assignAddress(*dataInterface_, address.locallyAdministered());
}

void NANSecondaryInterfaces::followAddressChange() {
  if (companionLowLatencyInterface_) {
    const auto& address = link_.macAddress.get();
    companionLowLatencyInterface_->macAddress.set(address);
    companionLowLatencyInterface_->ipv6Addresses.set({address.ipv6LinkLocalAddress()});
  }
  if (dataInterface_) {
    dataInterface_->macAddress.updateCachedValue(dataInterface_->driver().macAddress());
    updateLinkLocalAddress(*dataInterface_);
  }
}

}  // namespace peerlink
