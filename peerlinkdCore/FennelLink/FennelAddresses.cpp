/*
 * Keeps the Fennel interface and its low-latency companion under the same addresses. Changes are
 * made to the main interface first and then copied to the companion, if there is one. After a
 * re-creation `restore` has to run before a new companion is made, because the companion takes its
 * address from the main interface.
 */
#include "peerlinkdCore/FennelLink/FennelAddresses.h"

#include "PeerFabric/Driver/RadioDriver.h"
#include "PeerFabric/WiFiInterface/InterfaceAddress.h"
#include "PeerFabric/WiFiInterface/WiFiInterface.h"

namespace peerlink {

FennelAddresses::FennelAddresses(WiFiInterface& fennel) : fennel_{fennel} {}
FennelAddresses::~FennelAddresses() = default;

void FennelAddresses::createCompanionLowLatencyInterface() {
  interfaceLogger.logInfo("Creating companion low latency interface");
  // If the driver throws here, `companion_` keeps its value, which is null after `restore`.
  companion_ = std::make_unique<WiFiInterface>(fennel_.driver().createVirtualInterface(WiFiInterfaceRole::lowLatency));
  updateCompanionInterfaceMACAddress();
  companion_->neighborDiscoveryTable.removeAll();
}

void FennelAddresses::updateFennelInterfaceMACAddress(const WiFiAddress& address) {
  assignAddress(fennel_, address.locallyAdministered());
}

void FennelAddresses::updateCompanionInterfaceMACAddress() {
  if (companion_) assignAddress(*companion_, fennel_.macAddress.get());
}

void FennelAddresses::forceIPV6() {
  fennel_.linkState.set(WiFiInterfaceLinkState::linkUp);
  // The cached value can say that the link is up when the driver's is not, so the driver is asked
  // and the value written again.
  if (fennel_.driver().linkState() != fennel_.linkState.get()) {
    interfaceLogger.logError("Forcing new link state because of mismatch");
    fennel_.linkState.reapply();
  }
  if (companion_) companion_->linkState.set(WiFiInterfaceLinkState::linkUp);

  updateLinkLocalAddress(fennel_);
  const auto& addresses = fennel_.ipv6Addresses.get();
  if (companion_) companion_->ipv6Addresses.set(addresses);
  if (fennel_.driver().ipv6Addresses() != addresses) {
    interfaceLogger.logError("Forcing new IPv6 addresses because of mismatch");
    fennel_.ipv6Addresses.reapply();
  }
  if (companion_ && companion_->driver().ipv6Addresses() != addresses) companion_->ipv6Addresses.reapply();
}

void FennelAddresses::handleMACAddressChanged() {
  // Nothing is copied unless the main interface has adopted a new address.
  if (!adoptReportedAddress(fennel_) || !companion_) return;
  companion_->macAddress.set(fennel_.macAddress.get());
  companion_->ipv6Addresses.set(fennel_.ipv6Addresses.get());
}

void FennelAddresses::restore() {
  // The old companion went with the old interface, and callers must see null until another is
  // made.
  companion_ = nullptr;
  // The driver takes addresses only while the link is up.
  fennel_.linkState.updateCachedValue(WiFiInterfaceLinkState::linkUp);
  // The line above changes only the cached value; this one writes it to the driver.
  fennel_.linkState.reapply();
  fennel_.macAddress.reapply();
  fennel_.ipv6Addresses.reapply();
}

}  // namespace peerlink
