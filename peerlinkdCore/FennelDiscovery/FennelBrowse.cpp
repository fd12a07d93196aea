#include "peerlinkdCore/FennelDiscovery/FennelBrowse.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "PeerFabric/Errors/WiFiError.h"
#include "peerlinkdCore/SonarOffload/AssistedDiscoveryOffloadDelegate.h"

namespace peerlink {
namespace {

/// This many dBm are reported for a peer that has been heard on neither 2.4 nor 5 GHz.
constexpr std::int32_t assumedRSSI = -60;

}  // namespace

FennelBrowse::FennelBrowse(FennelDriverRecords& driverRecords, const DNSRecords::Identifier& service,
                           const std::shared_ptr<Delegate>& delegate)
    : FennelService{driverRecords, LogCategory::subscribe, fmt::format("FennelBrowse {}", service), {service}},
      service_{service},
      delegate_{delegate} {}

void FennelBrowse::found(const Advertisement& advertisement, const FennelPeer& peer) const {
  const auto result = resultOf(advertisement, peer);
  logger.log("Received a new discovery result {} [{}] at: {} dBm", peer.macAddress, advertisement.service, result.rssi);
  delegate_.call<&Delegate::subscribeReceivedDiscoveryResult>(result);
}

hopkit::WiFiAwareDiscoveryResult FennelBrowse::resultOf(const Advertisement& advertisement,
                                                        const FennelPeer& peer) const {
  const auto& txt = advertisement.advertisementInfo;
  return {.serviceName = service_.serviceName.text,
          .serviceSpecificInfo = {{.instanceName = advertisement.service.instanceName.text,
                                   .txtRecordData = txt ? std::optional{txt->userInfo} : std::nullopt}},
          .publishID = advertisement.instanceID,
          .subscribeID = unassignedInstanceID,
          .publisherAddress = peer.macAddress.macAddressObject(),
          .datapathSupported = true,
          .rssi = peer.averageRSSI().value_or(assumedRSSI)};
}

void FennelBrowse::lost(const Advertisement& advertisement, const WiFiAddress& peer) const {
  logger.log("Aging out discovery result {} [{}]", peer, advertisement.service);
  delegate_.call<&Delegate::subscribeLostDiscoveryResult>(advertisement.instanceID, peer.macAddressObject());
}

void FennelBrowse::changedTXTRecord(const Advertisement& advertisement, const FennelPeer& peer) const {
  if (const auto offload = std::dynamic_pointer_cast<AssistedDiscoveryOffloadDelegate>(delegate_.local())) {
    offload->receivedAssistedDiscoveryResult(resultOf(advertisement, peer));
  }
}

void FennelBrowse::assistedDiscoveryStarted() const {
  if (const auto offload = std::dynamic_pointer_cast<AssistedDiscoveryOffloadDelegate>(delegate_.local())) {
    offload->assistedDiscoveryStarted();
  }
}

void FennelBrowse::didStart() { delegate_.call<&Delegate::subscribeStarted>(unassignedInstanceID); }

void FennelBrowse::logRefusal(bool isWanted, const WiFiError& error) const {
  logger.logError("Failed to {} {} because {}", isWanted ? "start browse for" : "unregister the browse", service_,
                  error);
}

void FennelBrowse::didStop() {
  constexpr auto reason = hopkit::WiFiAwareTerminationReason::userRequested;
  logger.log("{} was terminated with reason {}", *this, reason);
  std::exchange(delegate_, {}).call<&Delegate::subscribeTerminated>(reason);
}

}  // namespace peerlink
