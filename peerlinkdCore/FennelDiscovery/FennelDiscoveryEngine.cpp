#include "peerlinkdCore/FennelDiscovery/FennelDiscoveryEngine.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/FennelDiscovery/FennelAdvertise.h"
#include "peerlinkdCore/FennelDiscovery/FennelBrowse.h"
#include "peerlinkdCore/FennelDiscovery/FennelDatapathInitiator.h"
#include "peerlinkdCore/FennelDiscovery/FennelHostName.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"

namespace peerlink {
namespace {

using DNSRecords::Identifier, DNSRecords::PTR;

constexpr auto discoveryLogger = loggerFor(LogCategory::discoveryEngine);

/// Copies the services of a table, or those under one key, because a service that stops leaves its table.
template <class Table>
auto servicesIn(const Table& table, const std::optional<typename Table::key_type>& key = std::nullopt) {
  const auto [first, last] = key ? table.equal_range(*key) : std::pair{table.begin(), table.end()};
  std::vector<typename Table::mapped_type> services;
  for (auto entry = first; entry != last; ++entry) services.push_back(entry->second);
  return services;
}

/// Gives the keys of the services that the driver has refused.
template <class Table>
auto refusedIn(const Table& table) {
  std::vector<typename Table::key_type> keys;
  for (const auto& [key, service] : table) {
    if (!service->isActive()) keys.push_back(key);
  }
  return keys;
}

}  // namespace

FennelDiscoveryEngine::FennelDiscoveryEngine(FennelLink& link) : link_{link}, driverRecords_{link.driver()} {}

// The clients' services

template <class Key, class Service>
std::shared_ptr<Service> FennelDiscoveryEngine::start(Table<Key, Service>& table, const std::type_identity_t<Key>& key,
                                                      const std::shared_ptr<Service>& service) {
  service->leaveEngine = [this, &table, entry = table.emplace(key, service)] {
    table.erase(entry);
    forceIPV6IfOnlyService();
  };
  forceIPV6IfOnlyService();
  service->start();
  return service;
}

void FennelDiscoveryEngine::forceIPV6IfOnlyService() {
  if (serviceCount() == 1) link_.forceIPV6();
}

auto FennelDiscoveryEngine::createBrowse(const Identifier& service, const std::shared_ptr<SubscriberDelegate>& delegate)
    -> std::shared_ptr<Handle> {
  auto browse = start(browses_, service, std::make_shared<FennelBrowse>(driverRecords_, service, delegate));
  for (const auto& [address, peer] : link_.peers().all()) {
    if (leavesPeerToNAN(peer)) continue;
    for (const auto& advertisement : peer.advertisedServices) {
      if (advertisement.service.identifier == service) browse->found(advertisement, peer);
    }
  }
  return browse;
}

auto FennelDiscoveryEngine::createAdvertise(const PTR& service, const DNSRecords::TXT& advertisementInfo,
                                            const DNSRecords::SRV& datapathInfo) -> std::shared_ptr<AdvertiseHandle> {
  return start(advertises_, service,
               std::make_shared<FennelAdvertise>(driverRecords_, service, advertisementInfo, datapathInfo));
}

auto FennelDiscoveryEngine::createDatapath(const PTR& service, const hopkit::WiFiAwareDiscoveryResult& result,
                                           const std::shared_ptr<DatapathDelegate>& delegate)
    -> std::shared_ptr<Handle> {
  const auto* peer = link_.peers().find(WiFiAddress::fromMacAddress(result.publisherAddress));
  if (peer == nullptr) throw WiFiError{PeerlinkError::invalidHandle};
  const auto advertisement = peer->advertisedServices.find({.service = service});
  if (advertisement == peer->advertisedServices.end()) throw WiFiError{PeerlinkError::invalidHandle};

  return start(datapaths_, {peer->macAddress, service},
               std::make_shared<FennelDatapathInitiator>(driverRecords_, link_, peer->macAddress,
                                                         advertisement->datapathInfo, delegate));
}

auto FennelDiscoveryEngine::startAdvertisingARPA(const DNSRecords::ARPA& record) -> std::shared_ptr<Handle> {
  return start(hostNames_, record.hostname, std::make_shared<FennelHostName>(driverRecords_, record));
}

// The peers' services

/// While both sides migrate from Fennel to Wi-Fi Aware, the peer's services are found over NAN.
bool FennelDiscoveryEngine::leavesPeerToNAN(const FennelPeer& peer) const {
  return peer.serviceParameter &&
         peer.serviceParameter->flags.contains(FennelActionFrame::ServiceParameter::Flag::wifiAwareMigration) &&
         link_.components->preferences.enableUserspaceP2POptions.get().contains(
             PreferenceDefaults::UserspaceP2POption::fennelToWiFiAwareMigration) &&
         link_.driver().capabilities().supportsNAN();
}

void FennelDiscoveryEngine::peerServicesUpdated(const FennelPeer& peer, const FennelPeer::Services& former) {
  if (leavesPeerToNAN(peer)) return;
  const auto browsesFor = [this](const auto& advertisement) {
    return servicesIn(browses_, advertisement.service.identifier);
  };
  const auto datapathsTo = [&](const auto& advertisement) {
    return servicesIn(datapaths_, DatapathKey{peer.macAddress, advertisement.service});
  };

  for (const auto& current : peer.advertisedServices) {
    const auto old = former.find(current);
    if (old == former.end()) {
      for (const auto& browse : browsesFor(current)) browse->found(current, peer);
      continue;
    }
    if (old->advertisementInfo != current.advertisementInfo) {
      for (const auto& browse : browsesFor(current)) browse->changedTXTRecord(current, peer);
    }
    if (old->datapathInfo != current.datapathInfo) {
      for (const auto& datapath : datapathsTo(current)) datapath->updated(current.datapathInfo);
    }
  }
  for (const auto& old : former) {
    if (peer.advertisedServices.contains(old)) continue;
    for (const auto& browse : browsesFor(old)) browse->lost(old, peer.macAddress);
    for (const auto& datapath : datapathsTo(old)) datapath->stop();
  }
}

void FennelDiscoveryEngine::stopDatapathsToPeer(const FennelPeer& peer) {
  for (const auto& datapath : servicesIn(datapaths_)) {
    if (datapath->peer() == peer.macAddress) datapath->stop();
  }
}

void FennelDiscoveryEngine::notifyAssistedDiscoveryStarted() {
  for (const auto& browse : servicesIn(browses_, Identifier::skiffd)) browse->assistedDiscoveryStarted();
}

// Recovery and shutdown

void FennelDiscoveryEngine::reregisterAllServices() {
  driverRecords_.restore();
  const auto browses = refusedIn(browses_);
  const auto advertises = refusedIn(advertises_);
  if (browses.empty() && advertises.empty()) return;
  discoveryLogger.logError("Failed to recover browses: {}, advertises: {}", textOf(browses), textOf(advertises));
}

void FennelDiscoveryEngine::stopAllSessions() {
  fennelMain().assertCurrent();
  for (const auto& datapath : servicesIn(datapaths_)) datapath->stop();
  for (const auto& browse : servicesIn(browses_)) browse->stop();
  for (const auto& advertise : servicesIn(advertises_)) advertise->stop();
  for (const auto& name : servicesIn(hostNames_)) name->stop();
}

}  // namespace peerlink
