/*
 * Turns the change between two counter samples, together with the stall notifications, into the
 * named numbers that the stall model weighs. computeFeatures() picks the sub-records, and the
 * helpers add their entries to one shared map: counters come from tables that link a feature's
 * name to its counter, while histogram bins need arithmetic of their own. The names have to match
 * the model's weights, since WiFiStallDetect::predictionFromFeatures() gives no result when the
 * two sets differ.
 */
#include "radiostatd/Recovery/StallFeatures.h"

#include <algorithm>
#include <bitset>

#include <fmt/ranges.h>

#include "radiostatd/Recovery/Verdicts.h"

namespace radiostatd {
namespace {

/// A feature that is the growth of a counter.
struct CounterFeature {
  std::string_view name;
  NumberKey counter;
  std::string_view logName;
};

/// Each access category has these, as in "TxBE_expiredCompletions".
constexpr CounterFeature categoryFeatures[] = {
    {"expiredCompletions", "NWAPACTC_expiredComp", "ExpComp"},
    {"failedCompletions", "NWAPACTC_failedComp", "FailComp"},
    {"noAckCompletions", "NWAPACTC_noAckComp", "NoAckComp"},
    {"otherErrCompletions", "NWAPACTC_otherErrComp", "OErrComp"},
};

/// By the code in "NWAPACTC_ac".
constexpr std::pair<std::int32_t, std::string_view> categoryNames[] = {{3, "BE"}, {2, "BK"}, {5, "VI"}, {4, "VO"}};

constexpr CounterFeature completionFeatures[] = {
    {"completions_chipmodeerror", "NWATC_chipmodeerror", "chipModeError"},
    {"completions_expired", "NWATC_expired", "expired"},
    {"completions_internalerror", "NWATC_internalerror", "internalError"},
    {"completions_ioerror", "NWATC_ioerror", "ioError"},
    {"completions_noack", "NWATC_noack", "noAck"},
    {"completions_nobuf", "NWATC_nobuf", "noBuf"},
    {"completions_noremotepeer", "NWATC_noremotepeer", "noRemotePeer"},
    {"completions_noresources", "NWATC_noresources", "noResources"},
    {"completions_txfailure", "NWATC_txfailure", "txFailure"},
};

constexpr CounterFeature bluetoothFeatures[] = {
    {"bt_abort", "NWABC_btabort", "bt_abort"},
    {"bt_grant", "NWABC_grant", "bt_grant"},
    {"bt_request", "NWABC_request", "bt_request"},
    {"bt_uch_latency", "NWABC_ucodehighlatency", "bt_uch_latency"},
};

constexpr CounterFeature roamFeatures[] = {
    {"roam_count", "NWASA_roamCount", "roamCount"},
    {"roam_duration", "NWASA_roamDur", "roamDuration"},
};

void addGrowth(WiFiStallDetectInput& features, std::span<const CounterFeature> rows, SamplePair record) {
  for (const auto& [name, counter, logName] : rows) {
    features[std::string{name}] = record.growth(counter);
    logger.log("{}: {}", logName, record.growth(counter));
  }
}

/// Should a sample name a category twice, the last earlier entry is set against the first later one.
std::uint32_t growthInCategory(SamplePair peer, std::int32_t code, NumberKey counter) {
  const auto isCategory = [code](const Message& entry) { return entry.i32("NWAPACTC_ac") == code; };
  // The lists are held in locals because `before` and `after` point into them. A category that
  // either sample lacks gives 0, the same as one whose counter stood still.
  const auto earlier = peer.before.list("NWAPS_acCompletions"), later = peer.after.list("NWAPS_acCompletions");
  const auto before = std::find_if(earlier.rbegin(), earlier.rend(), isCategory);
  const auto after = std::ranges::find_if(later, isCategory);
  return before != earlier.rend() && after != later.end() ? SamplePair{*before, *after}.growth(counter) : 0;
}

void addCategories(WiFiStallDetectInput& features, SamplePair peer) {
  // The counter is the outer loop so that one log line sets the categories side by side, as in
  // "txBEExpComp: 0 txBKExpComp: 2".
  for (const auto& [name, counter, logName] : categoryFeatures) {
    std::vector<std::string> shown;
    for (const auto& [code, category] : categoryNames) {
      const auto growth = growthInCategory(peer, code, counter);
      features[fmt::format("Tx{}_{}", category, name)] = growth;
      shown.push_back(fmt::format("tx{}{}: {}", category, logName, growth));
    }
    logger.log("{}", fmt::to_string(fmt::join(shown, " ")));
  }
}

/// The model numbers bins in its own way: it ignores the last bin of the CCA and the first of RSSI and SNR.
void addBins(WiFiStallDetectInput& features, SamplePair peer) {
  const auto add = [&](std::string_view name, MessagesKey histogram, std::size_t bin) {
    features[fmt::format("{}_bin", name)] = static_cast<double>(bin);
    logger.log("{0}BinCount:{1} {0}Bin:{2}.00", name, peer.before.list(histogram).size(), bin);
  };
  const auto cca = peer.firstChangedBin("NWAPS_ccas").value_or(0);
  // In a list of 5 bins, bin 3 stays 3, but bin 4 is the last and becomes 0. Adding 1 to `cca`,
  // rather than taking 1 from the size, keeps an empty list from wrapping below zero.
  add("cca", "NWAPS_ccas", cca + 1 < peer.before.list("NWAPS_ccas").size() ? cca : 0);
  // The search starts at bin 1 and the result moves down by one, so bin 4 becomes 3. No change
  // gives 1 - 1 = 0, the same as a change in bin 1.
  add("rssi", "NWAPS_rssis", peer.firstChangedBin("NWAPS_rssis", 1).value_or(1) - 1);
  add("snr", "NWAPS_snrs", peer.firstChangedBin("NWAPS_snrs", 1).value_or(1) - 1);
}

std::uint32_t stalledCategories(std::span<const Message> notifications) {
  // The first datapath stall in the list decides; later ones are not merged into it.
  for (const auto& notification : notifications) {
    if (isSymptom(notification, StallSymptom::datapathStall)) return notification.u32("DPSN_problemAC");
  }
  return 0;
}

}  // namespace

WiFiStallDetectInput computeFeatures(SamplePair samples, std::span<const Message> notifications) {
  logger.logDebug("Computing features for ML model...");
  const auto peer = samples.sub("DPSCS_peerStats");
  const auto controller = samples.sub("DPSCS_controllerStats");

  const auto stalled = stalledCategories(notifications);
  // Only the log uses the separate bits: 5 is binary 0101 and shows BE and VO as stalled. The
  // feature takes the number whole.
  const std::bitset<accessCategoryCount> isStalled{stalled};
  logger.log("problemAC: {} dpsBE:{:d} dpsBK:{:d} dpsVO:{:d} dpsVI:{:d}", stalled, isStalled[0], isStalled[1],
             isStalled[2], isStalled[3]);
  // The map ends up with 35 entries: this one, 3 bins, 4 x 4 category counters, 9 completions, 2
  // roam and 4 Bluetooth counters. A new table row needs a weight in the model's file too.
  WiFiStallDetectInput features{{"AC_problem_bitfield", stalled}};
  addBins(features, peer);
  addCategories(features, peer);
  addGrowth(features, completionFeatures, peer.sub("NWAPS_completions"));
  addGrowth(features, roamFeatures, controller.sub("NWACS_scanActivity"));
  addGrowth(features, bluetoothFeatures, controller.sub("NWACS_btCoex"));
  return features;
}

}  // namespace radiostatd
