/*
 * Takes each scan request through a queue to a worker and back. The queue calls start, which has
 * perform make the blocking library calls on the worker; finish then runs on the daemon's queue,
 * where it updates the cache, publishes it and answers the clients. One finished scan answers
 * every queued request that it covers. The radio handle must be used only on the worker, and the
 * cache only outside it.
 */
#include "standins/radiantd/Scanner.h"

#include <set>

#include "WlanCtl/Morvane80211Scan.h"
#include "platform/value/ValueRef.h"
#include "standins/radiantd/ScanRecord.h"

namespace standins::radiantd {
namespace {

constexpr std::size_t namesInOnePass = 9;
// A request thus costs at most five passes: one without names and four with nine names each.
constexpr std::size_t mostNames = 4 * namesInOnePass;

/// Tells whether the scan `made` has looked for all that `wanted` asks for.
bool covers(const ScanRequest& made, const ScanRequest& wanted) {
  // A scan without a channel covers a wish for any channel, but a scan of one channel covers only
  // wishes for that one. A scan of all channels for A and B covers a wish for A on channel 5, but
  // none for C.
  return (!made.channel || made.channel == wanted.channel) &&
         std::ranges::all_of(wanted.ssids, [&](const SSID& ssid) { return std::ranges::count(made.ssids, ssid) > 0; });
}

}  // namespace

void Scanner::scan(ScanRequest request, Done done, JoinTicket ticket) {
  // Invalid names go first, so that they take no places among the 36 that are kept.
  std::erase_if(request.ssids, std::not_fn(isValidSSID));
  request.ssids.resize(std::min(request.ssids.size(), mostNames));
  requests_.add({std::move(request), std::move(done), ticket});
}

void Scanner::start(ScanRequest request) {
  // The library scans a chosen channel of 6 GHz only under a feature flag.
  if (request.channel && request.channel->band == Band::ghz6) request.channel.reset();
  // Both lambdas hold the request as changed above. A wish for a 6 GHz channel is therefore
  // finished as a scan of all channels, which still covers it.
  worker_.run([this, request] { return perform(request); },
              [this, request](Result result) { finish(request, std::move(result)); });
}

void Scanner::finish(const ScanRequest& made, Result result) {
  // The radio may have gone off during the scan. Its result must not refill the cache that
  // radioWentOff has cleared.
  if (!published_.interface().isPowerOn) result.status = errors::poweredOff;
  if (result.status == 0) {
    cache_.merge(made, std::move(result.heard));
    publish();
  }
  requests_.finish(std::bind_front(covers, made), [&](const auto& served) {
    if (result.status != 0) return served.done(outcomeOf(result.status), {});
    served.done(std::nullopt,
                networksMatching(cache_.networks(),
                                 {.channel = served.request.channel, .maxMissCount = 0, .isSinceLastWake = true}));
  });
}

void Scanner::radioWentOff() {
  cache_.clear();
  publish();
}

void Scanner::machineWoke() {
  cache_.markWake();
  publish();
}

/// A pass that asks for names finds no other network, so the first pass asks for none.
Scanner::Result Scanner::perform(const ScanRequest& request) {
  handle_.follow();
  if (!handle_.isBound()) return {errors::deviceNotConfigured};
  Dictionary parameters{{"SCAN_MERGE", false}};
  if (request.channel) parameters.set("SCAN_CHANNELS", Array{Value{channelRecord(*request.channel)}});
  Result result;
  makePass(parameters, result);

  Array names;
  for (const auto& ssid : request.ssids) {
    names.emplace_back(asText(ssid));
    // A pass is made after nine names or at the last one, so 20 names go out as 9, 9 and 2.
    // Comparing addresses finds the true end even if a name occurs twice.
    if (names.size() < namesInOnePass && &ssid != &request.ssids.back()) continue;
    parameters.set("SCAN_SSID_LIST", std::exchange(names, {}));
    if (result.status == 0) makePass(parameters, result);
  }
  return result;
}

void Scanner::makePass(Value parameters, Result& result) {
  MorvaneValueRef found = nullptr;
  result.status = Morvane80211Scan(handle_.get(), &found, borrowedRef(parameters));

  // This holds the BSSIDs of earlier passes only, so two records with the same BSSID within one
  // pass are both kept.
  std::set<std::optional<MACAddress>> heardBefore;
  for (const auto& entry : result.heard) heardBefore.insert(entry.network.bssid);
  const auto records = adoptRef(found);
  for (const auto& record : entriesOf(records)) {
    ScanCache::Entry entry{
        {networkOf(record)}, record.as<Dictionary>().value_or(Dictionary{}), !parameters["SCAN_SSID_LIST"].isNull()};
    if (isValidSSID(entry.network.ssidData) && !heardBefore.contains(entry.network.bssid)) {
      result.heard.push_back(std::move(entry));
    }
  }
}

}  // namespace standins::radiantd
