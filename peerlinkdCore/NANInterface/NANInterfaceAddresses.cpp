#include "PeerFabric/Driver/RadioDriver.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"

namespace peerlink {
namespace {

using hopkit::PeerlinkSPITransactionType;

/// From the address that the interface really has: the driver may have refused a new one.
void updateLinkLocalAddress(WiFiInterface& interface) {
  interface.ipv6Addresses.set({interface.macAddress.get().ipv6LinkLocalAddress()});
}

void assignAddress(WiFiInterface& interface, const WiFiAddress& address) {
  interface.linkState.set(WiFiInterfaceLinkState::linkUp);
  interface.macAddress.set(address);
  updateLinkLocalAddress(interface);
  loggerFor(LogCategory::interface).log("Updated {}", interface);
}

void requireAddressTransaction(PeerlinkSPITransactionType type) {
  nanMain().assertCurrent();
  if (type != PeerlinkSPITransactionType::infraRelayMACAddressInUse) throw WiFiError{PeerlinkError::invalidRequest};
}

}  // namespace

WiFiInterface& NANInterface::createNANDataInterface() {
  return createSecondaryInterface(dataInterface_, WiFiInterfaceRole::nanData, "NAN data",
                                  &NANInterface::updateDataInterfaceMACAddress);
}

WiFiInterface& NANInterface::createCompanionLowLatencyInterface() {
  return createSecondaryInterface(companionLowLatencyInterface_, WiFiInterfaceRole::lowLatency,
                                  "NAN companion low latency", &NANInterface::updateCompanionInterfaceMACAddress);
}

WiFiInterface& NANInterface::createSecondaryInterface(std::unique_ptr<WiFiInterface>& interface, WiFiInterfaceRole role,
                                                      std::string_view kind, void (NANInterface::*updateAddress)()) {
  if (interface) {
    logger.logError("Ignoring request to create {} interface since it is already present: {}", kind, *interface);
    return *interface;
  }
  logger.logInfo("Creating {} interface", role == WiFiInterfaceRole::nanData ? kind : "companion low latency");
  interface = WiFiInterface::make(driver_.createVirtualInterface(role));
  if (!interface) {
    logger.logError("Failed to create {} interface", kind);
    throw WiFiError{PeerlinkError::unavailable};
  }
  (this->*updateAddress)();
  updateLinks();
  interface->neighborDiscoveryTable.removeAll();
  return *interface;
}

void NANInterface::updateDiscoveryInterfaceMACAddress() {
  assignAddress(*this,
                components->preferences.nanMACAddress.get().value_or(WiFiAddress::random()).locallyAdministered());
}

void NANInterface::updateCompanionInterfaceMACAddress() {
  if (companionLowLatencyInterface_) assignAddress(*companionLowLatencyInterface_, macAddress.get());
}

void NANInterface::updateDataInterfaceMACAddress() {
  if (!dataInterface_ || state_ != NANState::disabled) return;
  if (!allowDataInterfaceAddressRotation_) return logger.log("Skipping address rotation because in use");
  auto address = components->preferences.nanDataMACAddress.get();
  if (!address) {
    const auto infra = components->infraInterface.lock();
    address = infra ? infra->currentMACAddress().incrementingLastByte() : WiFiAddress::random();
  }
  assignAddress(*dataInterface_, address->locallyAdministered());
}

void NANInterface::activateTransaction(PeerlinkSPITransactionType type) {
  requireAddressTransaction(type);
  allowDataInterfaceAddressRotation_ = false;
}

void NANInterface::deactivateTransaction(PeerlinkSPITransactionType type) {
  requireAddressTransaction(type);
  allowDataInterfaceAddressRotation_ = true;
}

void NANInterface::handleMACAddressChanged() {
  const auto reported = driver_.macAddress().value_or(macAddress.get());
  if (reported == macAddress.get()) return;
  logger.logError("MAC address changed event with unexpected MAC address {}, expected {}", reported, macAddress);
  macAddress.updateCachedValue(reported);
  updateLinkLocalAddress(*this);
  if (companionLowLatencyInterface_) {
    companionLowLatencyInterface_->macAddress.set(reported);
    companionLowLatencyInterface_->ipv6Addresses.set({reported.ipv6LinkLocalAddress()});
  }
  if (dataInterface_) {
    dataInterface_->macAddress.updateCachedValue(dataInterface_->driver().macAddress());
    updateLinkLocalAddress(*dataInterface_);
  }
}

}  // namespace peerlink
