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

WiFiInterface* NANSecondaryInterfaces::find(NDIKind kind) const {
  const auto found = interfaces_.find(kind);
  return found != interfaces_.end() ? found->second.get() : nullptr;
}

WiFiInterface& NANSecondaryInterfaces::ndi(NDIKind kind) const {
  auto* interface = find(kind);
  return interface != nullptr ? *interface : link_;
}

WiFiInterface& NANSecondaryInterfaces::ensureNDI(NDIKind kind) {
  if (kind != NDIKind::discovery && find(kind) == nullptr) create(kind);
  return ndi(kind);
}

void NANSecondaryInterfaces::create(NDIKind kind) {
  const bool isData = kind == NDIKind::sharing;
  interfaceLogger.logInfo("Creating {} interface", isData ? "NAN data" : "companion low latency");
  interfaces_[kind] = std::make_unique<WiFiInterface>(
      link_.driver().createVirtualInterface(isData ? WiFiInterfaceRole::nanData : WiFiInterfaceRole::lowLatency));
  isData ? updateDataInterfaceMACAddress() : updateCompanionInterfaceMACAddress();
  updateLinks();
  interfaces_[kind]->neighborDiscoveryTable.removeAll();
}

void NANSecondaryInterfaces::recreate() {
  for (const auto& [kind, text] : {std::pair{NDIKind::lowLatency, "low latency"}, {NDIKind::sharing, "nan data"}}) {
    if (find(kind) == nullptr) continue;
    const auto name = find(kind)->interfaceName;
    interfaces_.erase(kind);
    try {
      create(kind);
    } catch (const WiFiError&) {
      interfaceLogger.logError("Failed to recover the {} interface {}", text, name);
    }
  }
}

void NANSecondaryInterfaces::setWantsDataLink(bool isWanted) {
  wantsDataLink_ = isWanted;
  setLink(find(NDIKind::sharing), link_.state() == NANState::enabled && isWanted);
}

void NANSecondaryInterfaces::updateLinks() {
  setLink(find(NDIKind::lowLatency), link_.state() == NANState::enabled);
  setWantsDataLink(wantsDataLink_);
}

void NANSecondaryInterfaces::reapplyLinks() const {
  for (const auto& [_, interface] : interfaces_) interface->linkState.reapply();
}

void NANSecondaryInterfaces::renewAddresses() {
  updateCompanionInterfaceMACAddress();
  updateDataInterfaceMACAddress();
}

void NANSecondaryInterfaces::updateCompanionInterfaceMACAddress() {
  if (auto* companion = find(NDIKind::lowLatency)) assignAddress(*companion, link_.macAddress.get());
}

void NANSecondaryInterfaces::updateDataInterfaceMACAddress() {
  auto* data = find(NDIKind::sharing);
  if (data == nullptr || link_.state() != NANState::disabled) return;
  if (link_.components->nanActivities.isDataAddressInUse())
    return interfaceLogger.log("Skipping address rotation because in use");
  const auto address = link_.components->preferences.nanDataMACAddress.get().value_or(
      link_.components->infraInterface->currentMACAddress().incrementingLastByte());
  assignAddress(*data, address.locallyAdministered());
}

void NANSecondaryInterfaces::followAddressChange() {
  if (auto* companion = find(NDIKind::lowLatency)) {
    const auto& address = link_.macAddress.get();
    companion->macAddress.set(address);
    companion->ipv6Addresses.set({address.ipv6LinkLocalAddress()});
  }
  if (auto* data = find(NDIKind::sharing)) {
    data->macAddress.updateCachedValue(data->driver().macAddress());
    updateLinkLocalAddress(*data);
  }
}

}  // namespace peerlink
