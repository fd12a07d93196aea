#include "peerlinkdCore/SonarOffload/OffloadedServices.h"

#include "peerlinkdCore/SonarOffload/SonarBrowser.h"
#include "peerlinkdCore/SonarOffload/SonarResolver.h"

namespace peerlink {
namespace {

using DNSRecords::AAAA, DNSRecords::ARPA, DNSRecords::Browse, DNSRecords::BrowseHost, DNSRecords::Identifier;
using DNSRecords::PTR, DNSRecords::RecordType, DNSRecords::SRV, DNSRecords::TXT;

/// A client that has stopped its last advertise may be about to offer the same service with other records.
constexpr TimeInterval idleDelay = 5s;

auto recordText(const DNSRecords::DNSRecord& record) {
  return Deferred{[&record] { return std::visit([](const auto& held) { return textOf(held); }, record); }};
}

}  // namespace

void OffloadedServices::logRequest(std::string_view request, const Record& record) const {
  const auto running = [this] {
    return std::ranges::count_if(advertises_, [](const auto& entry) { return entry.second.isRunning(); });
  };
  dnsLogger.logInfo("{} for {} (browses: {}, advertises: {})", request, recordText(record), browses_.size(),
                    Deferred{running});
}

// Browses and questions. The decoder makes a `BrowseHost` only of the types A, AAAA and HTTPS.

void OffloadedServices::startBrowse(const Record& question) {
  logRequest("Starting browse", question);
  const auto* query = std::get_if<Browse>(&question);
  if (const auto* service = std::get_if<Identifier>(&question)) {
    browse(*service);
  } else if (const auto* host = std::get_if<BrowseHost>(&question)) {
    if (host->type == RecordType::AAAA) queryAAAARecord(host->hostname);
  } else if (query != nullptr && query->type == RecordType::TXT) {
    queryTXTRecord(query->name);
  } else if (query != nullptr && query->type == RecordType::SRV) {
    if (const auto* resolver = resolves_.ask(query->name, SonarResolves::Way::question)) resolver->provideSRVRecord();
  } else {
    dnsLogger.logError("Failed to start browsing for record {}", recordText(question));
  }
}

void OffloadedServices::stopBrowse(const Record& question) {
  logRequest("Stopping browse", question);
  const auto* query = std::get_if<Browse>(&question);
  if (const auto* service = std::get_if<Identifier>(&question)) {
    if (!endBrowse(*service))
      return dnsLogger.logError("Cannot find browse for {} when attempting to stop it", *service);
  } else if (query != nullptr && query->type == RecordType::SRV) {
    if (!resolves_.takeBack(query->name, SonarResolves::Way::question)) return;
  } else if (query != nullptr ? query->type != RecordType::TXT : !std::holds_alternative<BrowseHost>(question)) {
    dnsLogger.logError("Failed to stop browsing for record {}", recordText(question));
  }
  if (!isIdle()) return;
  dnsLogger.log("Stopping all datapaths because client removed all other services");
  resolves_.stopAll();
}

void OffloadedServices::browse(const Identifier& service) {
  if (!SonarClient::hasRoom(browses_, service)) return;
  endBrowse(service);
  const auto browser = std::make_shared<SonarBrowser>(service, delegate_);
  browser->changeHandler = [this](const PTR& instance, const auto& machine) {
    resolves_.instanceChanged(instance, machine);
  };
  browser->machineInUse = [this](const PTR& instance) { return resolves_.machineOf(instance); };
  auto& running = browses_[service] = {.adapter = browser};  // The link may report instances before it gives a handle.
  running.handle = engine_.createBrowse(service, browser);
}

bool OffloadedServices::endBrowse(const Identifier& service) {
  const auto entry = browses_.extract(service);
  if (!entry) return false;
  entry.mapped().handle->stop();
  // NAN reports the end only later, when the removals could undo the results of the next browse.
  entry.mapped().adapter->removeAllInstances();
  return true;
}

SonarBrowser* OffloadedServices::browserOf(const PTR& instance) const {
  const auto found = browses_.find(instance.identifier);
  return found != browses_.end() ? found->second.adapter.get() : nullptr;
}

bool OffloadedServices::isOwnHostName(const DNSRecords::CaselessName& hostname) const {
  return std::ranges::any_of(hostNames_, [&](const auto& name) { return hostname == name.first.second; });
}

void OffloadedServices::queryTXTRecord(const PTR& instance) const {
  if (auto* browser = browserOf(instance)) return browser->provideTXTRecord(instance);
  dnsLogger.logError("Cannot find browse for {} when querying TXT record for {}", instance.identifier,
                     instance.instanceName);
}

void OffloadedServices::queryAAAARecord(const std::string& hostname) const {
  if (const auto* resolver = resolves_.resolverOfHost(hostname)) return resolver->provideAAAARecord();
  dnsLogger.logInfo("Cannot find datapath for {} when querying AAAA record", hostname);
}

// Advertises

template <class Change>
bool OffloadedServices::changeAdvertiser(const Record& record, const Change& change) {
  const auto apply = [&](const PTR& instance, const auto& held) {
    if (!SonarClient::hasRoom(advertises_, instance)) return true;
    const auto entry = advertises_.try_emplace(instance, engine_).first;
    change(entry->second, held);
    if (entry->second.isEmpty()) advertises_.erase(entry);
    return true;
  };
  return std::visit(
      Overloaded{[&](const PTR& ptr) { return apply(ptr, ptr); }, [&](const TXT& txt) { return apply(txt.name, txt); },
                 [&](const SRV& srv) { return apply(srv.name, srv); },
                 [](const AAAA&) { return true; },  // Peers derive the address from the MAC address.
                 [](const auto&) { return false; }},
      record);
}

void OffloadedServices::startAdvertise(const Record& record) {
  logRequest("Starting advertise", record);
  if (const auto* arpa = std::get_if<ARPA>(&record)) {
    const std::pair key{arpa->ipv6Address, arpa->hostname};
    if (hostNames_.contains(key) || !SonarClient::hasRoom(hostNames_, key)) return;
    hostNames_.emplace(key, engine_.startAdvertisingARPA(*arpa));
  } else if (!changeAdvertiser(record, [](SonarAdvertiser& advertiser, const auto& held) { advertiser.add(held); })) {
    dnsLogger.logError("Failed to start advertising for record {}", recordText(record));
  }
}

void OffloadedServices::stopAdvertise(const Record& record) {
  logRequest("Stopping advertise", record);
  if (const auto* arpa = std::get_if<ARPA>(&record)) {
    const auto entry = hostNames_.extract({arpa->ipv6Address, arpa->hostname});
    if (entry && entry.mapped()) entry.mapped()->stop();
  } else if (!changeAdvertiser(record,
                               [](SonarAdvertiser& advertiser, const auto& held) { advertiser.remove(held); })) {
    dnsLogger.logError("Failed to stop advertising for record {}", recordText(record));
  }
  if (!isIdle()) return;
  idleTimer_ = {idleDelay, currentMainQueue(), [this] {
                  if (isIdle()) resolves_.withdrawAll();
                }};
}

// Resolves

void OffloadedServices::startResolve(const Record& record) {
  dnsLogger.logInfo("Starting resolve for {}", recordText(record));
  if (const auto* instance = std::get_if<PTR>(&record)) {
    resolves_.ask(*instance, SonarResolves::Way::resolve);
  } else {
    dnsLogger.logError("Cannot start resolve for record: {} [{}]", recordText(record), description(recordType(record)));
  }
}

void OffloadedServices::stopResolve(const Record& record) {
  dnsLogger.logInfo("Stopping resolve for {}", recordText(record));
  if (const auto* instance = std::get_if<PTR>(&record)) {
    resolves_.takeBack(*instance, SonarResolves::Way::resolve);
  } else {
    dnsLogger.logError("Cannot stop resolve for record: {} [{}]", recordText(record), description(recordType(record)));
  }
}

void OffloadedServices::removeAllServices() {
  resolves_.forgetQuestions();
  idleTimer_ = {};
  if (browses_.empty() && advertises_.empty() && resolves_.empty() && hostNames_.empty()) return;
  dnsLogger.logError("Clearing all services because client was invalidated");
  resolves_.stopAll();
  for (const auto& [service, browser] : std::map{browses_}) {
    browser.adapter->delegate = {};
    stopBrowse(service);
  }
  for (auto& [instance, advertiser] : advertises_) {
    if (advertiser.isRunning()) logRequest("Stopping advertise", instance);
    advertiser.removeAll();
  }
  advertises_.clear();
  for (const auto& [name, handle] : std::exchange(hostNames_, {})) {
    if (handle) handle->stop();
  }
}

}  // namespace peerlink
