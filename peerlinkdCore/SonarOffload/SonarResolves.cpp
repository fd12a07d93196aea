#include "peerlinkdCore/SonarOffload/SonarResolves.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "peerlinkdCore/SonarOffload/SonarBrowser.h"
#include "peerlinkdCore/SonarOffload/SonarResolver.h"

namespace peerlink {
namespace {

/// An instance whose datapath has failed is resolved again after this long, or as soon as another datapath has ended.
constexpr TimeInterval retryDelay = 5s;
constexpr TimeInterval roomDelay = 200ms;

}  // namespace

const SonarResolver* SonarResolves::ask(const PTR& instance, Way way) {
  if (SonarClient::hasRoom(questions_, instance)) questions_[instance].insert(way);
  return resolve(instance);
}

bool SonarResolves::takeBack(const PTR& instance, Way way) {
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

/// A new browse may find a namesake of the machine in use first, so that machine gets a moment to be found too.
void SonarResolves::instanceChanged(const PTR& instance, const hopkit::WiFiMACAddress& machine) {
  if (!questions_.contains(instance)) return;
  const auto* inUse = machineOf(instance);
  if (inUse != nullptr && *inUse != machine) return resolveLater(retryDelay);
  resolve(instance);
}

const hopkit::WiFiMACAddress* SonarResolves::machineOf(const PTR& instance) const {
  const auto found = resolvers_.find(instance);
  return found != resolvers_.end() ? &found->second.discoveryResult->publisherAddress : nullptr;
}

const SonarResolver* SonarResolves::resolverOfHost(std::string_view hostname) const {
  for (const auto& [instance, resolver] : resolvers_) {
    const auto& srv = resolver.adapter->srv();
    if (srv && srv->hostname == hostname) return resolver.adapter.get();
  }
  return nullptr;
}

bool SonarResolves::Resolve::leadsTo(const hopkit::WiFiAwareDiscoveryResult& publish) const {
  return publish.publisherAddress == discoveryResult->publisherAddress &&
         publish.publishID == discoveryResult->publishID && !handle->isOutdated();
}

const SonarResolver* SonarResolves::resolve(const PTR& instance) {
  const auto known = resolvers_.find(instance);
  auto* browser = owner_.browserOf(instance);
  const auto result = browser != nullptr ? browser->discoveryResult(instance) : nullptr;
  if (!result) {
    dnsLogger.logError("Cannot resolve {} because peer not discovered with {}", instance.instanceName,
                       instance.identifier);
  } else if (known != resolvers_.end() && known->second.leadsTo(*result)) {
    return known->second.adapter.get();
  } else if (SonarClient::hasRoom(resolvers_, instance)) {
    // The service may have moved to another port or machine, which an established datapath does not tell.
    if (known != resolvers_.end()) end(known);
    create(instance, result);
    browser->provideTXTRecord(instance);  // Another machine of the same name may have given the text.
  }
  return nullptr;
}

void SonarResolves::create(const PTR& instance, const std::shared_ptr<const hopkit::WiFiAwareDiscoveryResult>& result) {
  const auto resolver = std::make_shared<SonarResolver>(instance, client_);
  // Only its entry keeps a resolver alive, so the handlers run neither after this object's end nor for a successor.
  resolver->terminationHandler = [this, instance] { hasEnded(instance, /*isLinkFull=*/false); };
  resolver->isNeededElsewhere = [this](const DNSRecords::AAAA& address) {
    return std::ranges::any_of(resolvers_, [&](const auto& entry) { return entry.second.adapter->aaaa() == address; });
  };
  resolver->belongsToAnotherMachine = [this, machine = result->publisherAddress](const auto& hostname) {
    const auto isOfAnother = [&](const auto& entry) {
      const auto& srv = entry.second.adapter->srv();
      return srv && hostname == srv->hostname && entry.second.discoveryResult->publisherAddress != machine;
    };
    return owner_.isOwnHostName(hostname) || std::ranges::any_of(resolvers_, isOfAnother);
  };
  resolvers_[instance] = {resolver, result};
  try {
    auto handle = engine_.createDatapath(instance, *result, resolver);
    // The datapath may have ended already.
    if (const auto entry = resolvers_.find(instance); entry != resolvers_.end())
      entry->second.handle = std::move(handle);
  } catch (const WiFiError& error) {
    hasEnded(instance, error.is(PeerlinkError::insufficientResources));
  }
}

/// The client never learns that a datapath has failed or ended, and would not ask again.
void SonarResolves::hasEnded(const PTR& instance, bool isLinkFull) {
  const auto ended = resolvers_.extract(instance);
  if (!ended) return;  // It has been stopped on purpose.
  const auto& publisher = ended.mapped().discoveryResult->publisherAddress;
  if (auto* browser = owner_.browserOf(instance)) browser->preferOthers(instance, publisher);
  const bool hasMadeRoom = isLinkFull && makeRoom();
  if (!questions_.contains(instance) || (retryTimer_ && !hasMadeRoom)) return;
  resolveLater(hasMadeRoom ? roomDelay : retryDelay);
}

void SonarResolves::resolveLater(TimeInterval delay) {
  retryTimer_ = {delay, currentMainQueue(), [this] {
                   retryTimer_ = {};
                   for (const auto& [question, ways] : std::map{questions_}) resolve(question);
                 }};
}

/// Ends the oldest datapath to a service that has gone, and tells whether there was one. The client never says when it
/// no longer needs a datapath, and the link has room for a few dozen. Only a browse can tell that a service has gone.
bool SonarResolves::makeRoom() {
  auto oldest = resolvers_.end();
  for (auto entry = resolvers_.begin(); entry != resolvers_.end(); ++entry) {
    const auto& instance = entry->first;
    const auto* browser = owner_.browserOf(instance);
    if (questions_.contains(instance) || browser == nullptr || browser->hasFound(instance)) continue;
    if (oldest == resolvers_.end() || entry->second.createdAt < oldest->second.createdAt) oldest = entry;
  }
  if (oldest == resolvers_.end()) return false;
  end(oldest);
  return true;
}

void SonarResolves::end(Table::iterator entry) {
  const auto ended = resolvers_.extract(entry);
  ended.mapped().adapter->withdrawRecords();
  ended.mapped().handle->stop();
}

void SonarResolves::withdrawAll() {
  while (!resolvers_.empty()) end(resolvers_.begin());
}

void SonarResolves::stopAll() {
  for (const auto& [instance, resolver] : std::exchange(resolvers_, {})) {
    resolver.adapter->delegate = {};
    resolver.handle->stop();
  }
}

void SonarResolves::forgetQuestions() {
  questions_.clear();
  retryTimer_ = {};
}

}  // namespace peerlink
