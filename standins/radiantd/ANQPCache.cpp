#include "standins/radiantd/ANQPCache.h"

#include "WlanCtl/Morvane80211ANQP.h"
#include "WlanCtl/Morvane80211Status.h"
#include "platform/queue/Condition.h"
#include "platform/queue/WaitForResult.h"
#include "platform/text/Unicode.h"
#include "platform/value/ValueRef.h"

namespace standins::radiantd {
namespace {

constexpr std::size_t largestList = 1024;  ///< In bytes.
constexpr std::size_t costOfEntry = 32;
constexpr auto longestWaitForAnswer = 3s;

// These are info IDs of IEEE 802.11.
constexpr int roamingConsortiumID = 261;
constexpr int naiRealmID = 263;
constexpr int domainNameID = 268;

/// The elements of the list are texts, or dictionaries that have one under `key`.
std::vector<std::string> namesIn(const Value& list, const char* key = nullptr) {
  std::vector<std::string> names;
  std::size_t size = 0;
  for (const auto& element : entriesOf(list)) {
    const auto* name = (key != nullptr ? element[key] : element).get<std::string>();
    if (name == nullptr || name->empty() || !isValidUTF8(*name)) continue;
    size += costOfEntry + name->size();
    if (size <= largestList) names.push_back(*name);
  }
  return names;
}

}  // namespace

void ANQPCache::query(const RdNetwork& network, TimeInterval maxAge, Completion done, Client client) {
  if (!network.bssid) return done(outcomeOf(kM11ParamErr));
  const auto cached = entries_.find(*network.bssid);
  if (cached != entries_.end() && now() - cached->second.answeredAt <= maxAge) return done(std::nullopt);
  requests_.add({{.bssid = network.bssid, .channel = network.channel}, std::move(done), {client}});
}

void ANQPCache::start(const RdNetwork& network) {
  worker_.run([this, network] { return ask(network); },
              [this, network](const Value& answer) { finish(network, answer); });
}

void ANQPCache::finish(const RdNetwork& asked, const Value& answer) {
  if (!answer.isNull()) {
    store({.bssid = *asked.bssid,
           .channel = asked.channel,
           .domainNames = namesIn(answer["ANQP_DOMAIN_NAME_LIST"]),
           .naiRealms = namesIn(answer["ANQP_NAI_REALM_LIST"], "ANQP_NAI_REALM_NAME"),
           .roamingConsortia = namesIn(answer["ANQP_ROAMING_CONSORTIUM_OI_LIST"])});
  }
  requests_.finish([&](const RdNetwork& other) { return other == asked; },
                   [&](const auto& served) { served.done(outcomeOf(answer.isNull() ? kM11TimeoutErr : 0)); });
}

const RdANQPElements* ANQPCache::find(const RdNetwork& network) const {
  const auto found = network.bssid ? entries_.find(*network.bssid) : entries_.end();
  return found != entries_.end() ? &found->second.elements : nullptr;
}

void ANQPCache::store(RdANQPElements elements) {
  auto& entry = entries_[elements.bssid];
  entry.answeredAt = now();
  if (entry.elements == elements) return;
  entry.elements = std::move(elements);
  if (entries_.size() > mostAnswers) {
    entries_.erase(std::ranges::min_element(entries_, {}, [](const auto& one) { return one.second.answeredAt; }));
  }
  std::vector<RdANQPElements> all;
  for (const auto& [bssid, each] : entries_) all.push_back(each.elements);
  published_.publish({.anqpElements = std::move(all)});
}

/// Whoever monitors the answers takes them from the driver, so the daemon does that only during its own query.
Value ANQPCache::ask(const RdNetwork& network) {
  handle_.follow();
  const Dictionary accessPoint{{"BSSID", colonHexString(*network.bssid)}, {"CHANNEL", network.channel.number}};
  Value parameters = Dictionary{{"GAS_PROTOCOL", 0},
                                {"GAS_QUERY", Array{roamingConsortiumID, naiRealmID, domainNameID}},
                                {"GAS_NETWORKS", Array{Value{accessPoint}}}};
  const auto answers = waitForResult<Value>(longestWaitForAnswer, [&](auto done) {
    handle_.monitor(Morvane80211MonitorEventsWithBlock, eventQueue_, {drvbus::Event::gasDone},
                    [done](drvbus::Event, void* data) {
                      done(data != nullptr ? *valueOf(static_cast<MorvaneValueRef>(data)) : Value{});
                    });
    if (Morvane80211GasRequest(handle_.get(), borrowedRef(parameters)) != 0) done(Value{});
  });
  Morvane80211EventMonitoringHalt(handle_.get());
  return answers && !entriesOf(*answers).empty() ? entriesOf(*answers).front() : Value{};
}

}  // namespace standins::radiantd
