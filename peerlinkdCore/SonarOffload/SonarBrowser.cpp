#include "peerlinkdCore/SonarOffload/SonarBrowser.h"

#include <ranges>

namespace peerlink {
namespace {

NANPeerServiceIdentifier publisherOf(const hopkit::WiFiAwareDiscoveryResult& result) {
  return {result.publishID, WiFiAddress::fromMacAddress(result.publisherAddress)};
}

}  // namespace

void SonarBrowser::provideTXTRecord(const DNSRecords::PTR& name) {
  const auto found = instances_.find(name);
  if (found == instances_.end()) return dnsLogger.logInfo("Failed to query the TXT record for {}", name);
  auto& instance = found->second;
  const auto newest = discoveryResult(name);
  const auto& data = newest->serviceSpecificInfo->txtRecordData;
  if (instance.txtRecordData == data) return;
  removeTXTRecord(name, instance);
  instance.txtRecordData = data;
  if (!data) return;
  dnsLogger.logInfo("Providing TXT record for {}", name);
  delegate.add(DNSRecords::TXT{name, *data});
}

auto SonarBrowser::discoveryResult(const DNSRecords::PTR& name) const -> ResultPointer {
  const auto found = instances_.find(name);
  if (found == instances_.end()) {
    dnsLogger.logInfo("Failed to query the discovery result for {} with {}", name.instanceName, service_);
    return nullptr;
  }
  const auto& results = found->second.results;
  const auto* inUse = machineInUse ? machineInUse(name) : nullptr;
  for (const auto& result : results | std::views::reverse) {
    if (inUse != nullptr && result->publisherAddress == *inUse) return result;
  }
  return results.back();
}

void SonarBrowser::preferOthers(const DNSRecords::PTR& name, const hopkit::WiFiMACAddress& unreachable) {
  const auto found = instances_.find(name);
  if (found == instances_.end()) return;
  std::ranges::stable_partition(found->second.results,
                                [&](const auto& result) { return result->publisherAddress == unreachable; });
  provideTXTRecord(name);  // The text is that of the machine to which the next resolve leads.
}

std::optional<DNSRecords::PTR> SonarBrowser::instanceOf(const Result& result) const {
  const auto& info = result.serviceSpecificInfo;
  if (!info || !info->instanceName) return std::nullopt;
  if (SonarClient::isLabel(*info->instanceName)) return DNSRecords::PTR{*info->instanceName, service_};
  dnsLogger.logError("Ignoring {} of {} because its instance name is empty or too long", service_, publisherOf(result));
  return std::nullopt;
}

void SonarBrowser::subscribeReceivedDiscoveryResult(const Result& result) {
  const auto name = instanceOf(result);
  const auto publisher = publisherOf(result);
  const auto known = instanceOfPublisher_.find(publisher);
  if (known != instanceOfPublisher_.end() && known->second != name) {
    subscribeLostDiscoveryResult(result.publishID, result.publisherAddress);
  }
  if (!name) return;

  auto& instance = instances_[*name];
  std::erase_if(instance.results, [&](const auto& earlier) { return publisherOf(*earlier) == publisher; });
  instance.results.push_back(std::make_shared<Result>(result));
  instanceOfPublisher_.insert_or_assign(publisher, *name);

  const auto newest = discoveryResult(*name);
  if (instance.txtRecordData != newest->serviceSpecificInfo->txtRecordData) removeTXTRecord(*name, instance);
  instance.txtRecordData.reset();  // The client gets both records again, whatever it has.
  dnsLogger.logInfo("Providing PTR record for {}", *name);
  delegate.add(*name);
  provideTXTRecord(*name);
  if (changeHandler) changeHandler(*name, result.publisherAddress);
}

void SonarBrowser::receivedAssistedDiscoveryResult(const Result& result) {
  const auto publisher = publisherOf(result);
  const auto known = instanceOfPublisher_.find(publisher);
  if (known == instanceOfPublisher_.end() || known->second != instanceOf(result)) {
    return subscribeReceivedDiscoveryResult(result);
  }
  for (auto& earlier : instances_.at(known->second).results) {
    if (publisherOf(*earlier) == publisher) *earlier = result;
  }
  provideTXTRecord(known->second);
}

void SonarBrowser::subscribeLostDiscoveryResult(std::uint8_t publishID, const hopkit::WiFiMACAddress& publisher) {
  const auto lost = instanceOfPublisher_.extract({publishID, WiFiAddress::fromMacAddress(publisher)});
  if (!lost) return;
  const auto& name = lost.mapped();
  removeResult(name, lost.key());
  if (hasFound(name) && changeHandler) changeHandler(name, publisher);
}

void SonarBrowser::removeAllInstances() {
  for (const auto& [publisher, name] : std::exchange(instanceOfPublisher_, {})) removeResult(name, publisher);
}

void SonarBrowser::removeResult(const DNSRecords::PTR& name, const NANPeerServiceIdentifier& publisher) {
  const auto found = instances_.find(name);
  auto& instance = found->second;
  std::erase_if(instance.results, [&](const auto& result) { return publisherOf(*result) == publisher; });
  if (!instance.results.empty()) return provideTXTRecord(name);
  removeTXTRecord(name, instance);
  instances_.erase(found);
  dnsLogger.logInfo("Removing PTR for {}", name);
  delegate.remove(name);
}

void SonarBrowser::removeTXTRecord(const DNSRecords::PTR& name, Instance& instance) const {
  const auto data = std::exchange(instance.txtRecordData, std::nullopt);
  if (!data) return;
  dnsLogger.logInfo("Removing TXT for {}", name);
  delegate.remove(DNSRecords::TXT{name, *data});
}

}  // namespace peerlink
