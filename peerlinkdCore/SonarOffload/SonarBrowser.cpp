#include "peerlinkdCore/SonarOffload/SonarBrowser.h"

namespace peerlink {
namespace {

NANPeerServiceIdentifier publisherOf(const hopkit::WiFiAwareDiscoveryResult& result) {
  return {result.publishID, WiFiAddress::fromMacAddress(result.publisherAddress)};
}

}  // namespace

void SonarBrowser::provideTXTRecord(const DNSRecords::PTR& instance) {
  const auto found = discoveredPeers_.find(instance);
  if (found == discoveredPeers_.end()) return dnsLogger.logInfo("Failed to query the TXT record for {}", instance);
  auto& peer = found->second;
  if (std::exchange(peer.providedTXTRecord, true) || !peer.txtRecordData()) return;
  dnsLogger.logInfo("Providing TXT record for {}", instance);
  delegate.add(DNSRecords::TXT{instance, *peer.txtRecordData()});
}

std::optional<hopkit::WiFiAwareDiscoveryResult> SonarBrowser::discoveryResult(const DNSRecords::PTR& instance) const {
  const auto found = discoveredPeers_.find(instance);
  if (found != discoveredPeers_.end()) return found->second.discoveryResult;
  dnsLogger.logInfo("Failed to query the discovery result for {} with {}", instance.instanceName, service_);
  return std::nullopt;
}

void SonarBrowser::subscribeReceivedDiscoveryResult(const hopkit::WiFiAwareDiscoveryResult& result) {
  if (!result.serviceSpecificInfo || !result.serviceSpecificInfo->instanceName) return;
  const DNSRecords::PTR instance{*result.serviceSpecificInfo->instanceName, service_};
  const auto publisher = publisherOf(result);
  if (!SonarClient::isLabel(instance.instanceName.text)) {
    return dnsLogger.logError("Ignoring {} of {} because its instance name is empty or too long", service_, publisher);
  }

  // The newer result wins, as when a device comes back under a new address before the old one has aged out.
  if (const auto earlier = discoveredPeers_.extract(instance)) {
    auto& peer = earlier.mapped();
    instanceOfPublisher_.erase(publisherOf(peer.discoveryResult));
    if (peer.txtRecordData() != result.serviceSpecificInfo->txtRecordData) removeTXTRecord(earlier.key(), peer);
  }
  removeInstanceOf(publisher);
  discoveredPeers_.emplace(instance, DiscoveredPeer{result});
  instanceOfPublisher_.emplace(publisher, instance);

  dnsLogger.logInfo("Providing PTR record for {}", instance);
  delegate.add(instance);
  provideTXTRecord(instance);
}

void SonarBrowser::receivedAssistedDiscoveryResult(
    const std::optional<hopkit::WiFiAwarePublishServiceSpecificInfo>& info, const NANPeerServiceIdentifier& publisher) {
  const auto known = instanceOfPublisher_.find(publisher);
  if (!info || !info->instanceName || known == instanceOfPublisher_.end()) return;
  const auto& instance = known->second;
  auto& peer = discoveredPeers_.at(instance);
  if (instance != DNSRecords::PTR{*info->instanceName, service_}) {
    // A NAN publish can change its name, and the link then reports neither a loss nor a new result.
    auto renamed = peer.discoveryResult;
    renamed.serviceSpecificInfo = info;
    return subscribeReceivedDiscoveryResult(renamed);
  }
  if (peer.txtRecordData() == info->txtRecordData) return;
  removeTXTRecord(instance, peer);
  peer.txtRecordData() = info->txtRecordData;
  provideTXTRecord(instance);
}

void SonarBrowser::subscribeLostDiscoveryResult(std::uint8_t publishID, const hopkit::WiFiMACAddress& publisher) {
  removeInstanceOf({publishID, WiFiAddress::fromMacAddress(publisher)});
}

void SonarBrowser::removeAllInstances() {
  while (!instanceOfPublisher_.empty()) removeInstanceOf(instanceOfPublisher_.begin()->first);
}

void SonarBrowser::removeInstanceOf(NANPeerServiceIdentifier publisher) {
  const auto entry = instanceOfPublisher_.extract(publisher);
  if (!entry) return;
  const auto& instance = entry.mapped();
  removeTXTRecord(instance, discoveredPeers_.extract(instance).mapped());
  dnsLogger.logInfo("Removing PTR for {}", instance);
  delegate.remove(instance);
}

void SonarBrowser::removeTXTRecord(const DNSRecords::PTR& instance, DiscoveredPeer& peer) const {
  if (!std::exchange(peer.providedTXTRecord, false) || !peer.txtRecordData()) return;
  dnsLogger.logInfo("Removing TXT for {}", instance);
  delegate.remove(DNSRecords::TXT{instance, *peer.txtRecordData()});
}

}  // namespace peerlink
