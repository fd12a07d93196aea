#include "peerlinkdCore/SonarOffload/OffloadedServices.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "peerlinkdCore/SonarOffload/SonarBrowser.h"
#include "peerlinkdCore/SonarOffload/SonarResolver.h"

namespace peerlink {
namespace {

using DNSRecords::AAAA, DNSRecords::ARPA, DNSRecords::Browse, DNSRecords::BrowseHost, DNSRecords::Identifier;
using DNSRecords::PTR, DNSRecords::RecordType, DNSRecords::SRV, DNSRecords::TXT;

/// An instance whose datapath has failed is resolved again after this long, or as soon as another datapath has ended.
constexpr TimeInterval retryDelay = 5s;
constexpr TimeInterval roomDelay = 200ms;
/// A client that has stopped its last advertise may be about to offer the same service with other records.
constexpr TimeInterval idleDelay = 5s;

auto recordText(const DNSRecords::DNSRecord& record) {
  return Deferred{[&record] { return std::visit([](const auto& held) { return textOf(held); }, record); }};
}

bool hasRoom(const auto& table, const auto& key) {
  if (table.size() < OffloadedServices::mostEntries || table.contains(key)) return true;
  dnsLogger.logError("Ignoring a request because its client already has {} of that kind", table.size());
  return false;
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
    if (const auto* resolver = ask(query->name, Way::question)) resolver->provideSRVRecord();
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
    if (!endUnansweredResolve(query->name, Way::question)) return;
  } else if (query != nullptr ? query->type != RecordType::TXT : !std::holds_alternative<BrowseHost>(question)) {
    dnsLogger.logError("Failed to stop browsing for record {}", recordText(question));
  }
  if (!isIdle()) return;
  dnsLogger.log("Stopping all datapaths because client removed all other services");
  stopAllDatapaths();
}

void OffloadedServices::browse(const Identifier& service) {
  if (!hasRoom(browses_, service)) return;
  endBrowse(service);
  const auto browser = std::make_shared<SonarBrowser>(service, delegate_);
  browser->foundHandler = [this](const PTR& instance) { answerQuestion(instance); };
  auto& running = browses_[service] = {.adapter = browser};  // The link may report instances before it gives a handle.
  try {
    running.handle = engine_.createBrowse(service, browser);
  } catch (const WiFiError&) {
    browses_.erase(service);  // The engine has logged the cause, and the client is never told of a failure.
  }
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

void OffloadedServices::queryTXTRecord(const PTR& instance) const {
  if (auto* browser = browserOf(instance)) return browser->provideTXTRecord(instance);
  dnsLogger.logError("Cannot find browse for {} when querying TXT record for {}", instance.identifier,
                     instance.instanceName);
}

const SonarResolver* OffloadedServices::resolverOfHost(std::string_view hostname) const {
  for (const auto& [instance, resolver] : resolvers_) {
    const auto& srv = resolver.adapter->srv();
    if (srv && srv->hostname == hostname) return resolver.adapter.get();
  }
  return nullptr;
}

void OffloadedServices::queryAAAARecord(const std::string& hostname) const {
  if (const auto* resolver = resolverOfHost(hostname)) return resolver->provideAAAARecord();
  dnsLogger.logInfo("Cannot find datapath for {} when querying AAAA record", hostname);
}

// Advertises

template <class Change>
bool OffloadedServices::changeAdvertiser(const Record& record, const Change& change) {
  const auto apply = [&](const PTR& instance, const auto& held) {
    if (!hasRoom(advertises_, instance)) return true;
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
    if (hostNames_.contains(key) || !hasRoom(hostNames_, key)) return;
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
                  while (isIdle() && !resolvers_.empty()) endResolver(resolvers_.begin());
                }};
}

// Resolves

void OffloadedServices::startResolve(const Record& record) {
  dnsLogger.logInfo("Starting resolve for {}", recordText(record));
  if (const auto* instance = std::get_if<PTR>(&record)) {
    ask(*instance, Way::resolve);
  } else {
    dnsLogger.logError("Cannot start resolve for record: {} [{}]", recordText(record), description(recordType(record)));
  }
}

void OffloadedServices::stopResolve(const Record& record) {
  dnsLogger.logInfo("Stopping resolve for {}", recordText(record));
  if (const auto* instance = std::get_if<PTR>(&record)) {
    endUnansweredResolve(*instance, Way::resolve);
  } else {
    dnsLogger.logError("Cannot stop resolve for record: {} [{}]", recordText(record), description(recordType(record)));
  }
}

SonarResolver* OffloadedServices::ask(const PTR& instance, Way way) {
  if (hasRoom(questions_, instance)) questions_[instance].insert(way);
  return resolve(instance);
}

/// A new browse finds its services anew, which does not make their datapaths outdated.
void OffloadedServices::answerQuestion(const PTR& instance) {
  if (!questions_.contains(instance)) return;
  const auto known = resolvers_.find(instance);
  const bool isUpToDate = known != resolvers_.end() && known->second.adapter->srv() &&
                          known->second.browser.lock().get() != browserOf(instance);
  if (!isUpToDate) resolve(instance);
}

/// The client never learns that a datapath has failed or ended, and would not ask again.
void OffloadedServices::resolverHasEnded(const PTR& instance, bool isLinkFull) {
  const auto ended = resolvers_.extract(instance);
  if (!ended) return;  // The registry itself has stopped the datapath.
  const auto& publisher = ended.mapped().discoveryResult->publisherAddress;
  if (auto* browser = browserOf(instance)) browser->preferOthers(instance, publisher);
  // A publisher may also have refused for want of room.
  const bool hasMadeRoom = !ended.mapped().adapter->wasConfirmed() && makeRoom(isLinkFull ? nullptr : &publisher);
  if (!questions_.contains(instance) || (retryTimer_ && !hasMadeRoom)) return;
  retryTimer_ = {hasMadeRoom ? roomDelay : retryDelay, currentMainQueue(), [this] {
                   retryTimer_ = {};
                   for (const auto& [question, ways] : std::map{questions_}) answerQuestion(question);
                 }};
}

SonarResolver* OffloadedServices::resolve(const PTR& instance) {
  const auto known = resolvers_.find(instance);
  const auto* former = known != resolvers_.end() ? known->second.discoveryResult.get() : nullptr;
  const auto* browser = browserOf(instance);
  const auto result = browser != nullptr ? browser->discoveryResult(instance, former) : nullptr;
  if (!result) {
    dnsLogger.logError("Cannot resolve {} because peer not discovered with {}", instance.instanceName,
                       instance.identifier);
  } else if (result.get() == former) {
    return known->second.adapter.get();
  } else if (hasRoom(resolvers_, instance)) {
    // The service may have moved to another port or machine, which an established datapath does not tell.
    if (known != resolvers_.end()) endResolver(known);
    createResolver(instance, result);
  }
  return nullptr;
}

void OffloadedServices::createResolver(const PTR& instance,
                                       const std::shared_ptr<const hopkit::WiFiAwareDiscoveryResult>& result) {
  const auto resolver = std::make_shared<SonarResolver>(instance, delegate_);
  // Only its entry keeps a resolver alive, so the handlers run neither after the registry's end nor for a successor.
  resolver->terminationHandler = [this, instance] { resolverHasEnded(instance, /*isLinkFull=*/false); };
  resolver->isNeededElsewhere = [this](const AAAA& address) {
    return std::ranges::any_of(resolvers_, [&](const auto& entry) { return entry.second.adapter->aaaa() == address; });
  };
  resolver->belongsToAnotherMachine = [this, machine = result->publisherAddress](const auto& hostname) {
    const auto isOwn = [&](const auto& name) { return hostname == name.first.second; };
    const auto isOfAnother = [&](const auto& entry) {
      const auto& srv = entry.second.adapter->srv();
      return srv && hostname == srv->hostname && entry.second.discoveryResult->publisherAddress != machine;
    };
    return std::ranges::any_of(hostNames_, isOwn) || std::ranges::any_of(resolvers_, isOfAnother);
  };
  resolvers_[instance] = {{.adapter = resolver}, result, browses_.at(instance.identifier).adapter};
  try {
    auto handle = engine_.createDatapath(instance, *result, resolver);
    // The datapath may have ended already.
    if (const auto entry = resolvers_.find(instance); entry != resolvers_.end())
      entry->second.handle = std::move(handle);
  } catch (const WiFiError& error) {
    resolverHasEnded(instance, error.is(PeerlinkError::insufficientResources));
  }
}

void OffloadedServices::endResolver(std::map<PTR, Resolve>::iterator entry) {
  const auto ended = resolvers_.extract(entry);
  ended.mapped().adapter->withdrawRecords();
  ended.mapped().handle->stop();
}

/// Ends the oldest datapath to a service that has gone, of one publisher or of any. The client never says when it no
/// longer needs a datapath, and each machine has room for a few dozen. Only a browse can tell that a service has gone.
bool OffloadedServices::makeRoom(const hopkit::WiFiMACAddress* publisher) {
  auto oldest = resolvers_.end();
  for (auto entry = resolvers_.begin(); entry != resolvers_.end(); ++entry) {
    const auto& instance = entry->first;
    const auto* browser = browserOf(instance);
    if (questions_.contains(instance) || browser == nullptr || browser->hasFound(instance)) continue;
    if (publisher != nullptr && entry->second.discoveryResult->publisherAddress != *publisher) continue;
    if (oldest == resolvers_.end() || entry->second.createdAt < oldest->second.createdAt) oldest = entry;
  }
  if (oldest == resolvers_.end()) return false;
  endResolver(oldest);
  return true;
}

bool OffloadedServices::endUnansweredResolve(const PTR& instance, Way way) {
  if (const auto question = questions_.find(instance); question != questions_.end()) {
    question->second.erase(way);
    if (!question->second.empty()) return false;
    questions_.erase(question);
  }
  const auto found = resolvers_.find(instance);
  if (found == resolvers_.end() || found->second.adapter->srv()) return false;
  resolvers_.extract(found).mapped().handle->stop();
  return true;
}

void OffloadedServices::stopAllDatapaths() {
  for (const auto& [instance, resolver] : std::exchange(resolvers_, {})) {
    resolver.adapter->delegate = {};
    resolver.handle->stop();
  }
}

void OffloadedServices::removeAllServices() {
  questions_.clear();
  retryTimer_ = {};
  idleTimer_ = {};
  if (browses_.empty() && advertises_.empty() && resolvers_.empty() && hostNames_.empty()) return;
  dnsLogger.logError("Clearing all services because client was invalidated");
  stopAllDatapaths();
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
