#include "radiostatd/Recovery/StallFeatures.h"

#include <algorithm>

#include <fmt/ranges.h>

#include "radiostatd/Recovery/Verdicts.h"

namespace radiostatd {
namespace {

/// A feature that is the growth of a counter.
struct CounterFeature {
  std::string_view name;
  NumberKey counter;
};

/// Each access category has these, with its prefix.
constexpr CounterFeature categoryFeatures[] = {
    {"expiredCompletions", "NWAPACTC_expiredComp"},
    {"failedCompletions", "NWAPACTC_failedComp"},
    {"noAckCompletions", "NWAPACTC_noAckComp"},
    {"otherErrCompletions", "NWAPACTC_otherErrComp"},
};

/// By the code in "NWAPACTC_ac".
constexpr std::pair<std::int32_t, std::string_view> categoryPrefixes[] = {
    {2, "TxBK_"}, {3, "TxBE_"}, {4, "TxVO_"}, {5, "TxVI_"}};

constexpr CounterFeature completionFeatures[] = {
    {"completions_chipmodeerror", "NWATC_chipmodeerror"},
    {"completions_expired", "NWATC_expired"},
    {"completions_internalerror", "NWATC_internalerror"},
    {"completions_ioerror", "NWATC_ioerror"},
    {"completions_noack", "NWATC_noack"},
    {"completions_nobuf", "NWATC_nobuf"},
    {"completions_noremotepeer", "NWATC_noremotepeer"},
    {"completions_noresources", "NWATC_noresources"},
    {"completions_txfailure", "NWATC_txfailure"},
};

constexpr CounterFeature bluetoothFeatures[] = {
    {"bt_abort", "NWABC_btabort"},
    {"bt_grant", "NWABC_grant"},
    {"bt_request", "NWABC_request"},
    {"bt_uch_latency", "NWABC_ucodehighlatency"},
};

constexpr CounterFeature roamFeatures[] = {{"roam_count", "NWASA_roamCount"}, {"roam_duration", "NWASA_roamDur"}};

void addGrowth(WiFiStallDetectInput& features, std::span<const CounterFeature> rows, SamplePair record,
               std::string_view prefix = {}) {
  for (const auto& [name, counter] : rows) features[fmt::format("{}{}", prefix, name)] = record.growth(counter);
}

void addCategories(WiFiStallDetectInput& features, SamplePair peer) {
  const Message none{"NWAPACTC"};
  const auto later = peer.after.list("NWAPS_acCompletions");
  for (const auto& [code, prefix] : categoryPrefixes) {
    addGrowth(features, categoryFeatures, {none, none}, prefix);
    const auto isCategory = [code](const Message& entry) { return entry.i32("NWAPACTC_ac") == code; };
    const auto after = std::ranges::find_if(later, isCategory);
    if (after == later.end()) continue;
    for (const auto& before : peer.before.list("NWAPS_acCompletions")) {
      if (isCategory(before)) addGrowth(features, categoryFeatures, {before, *after}, prefix);
    }
  }
}

/// The model numbers bins in its own way: it ignores the last bin of the CCA and the first of RSSI and SNR.
void addBins(WiFiStallDetectInput& features, SamplePair peer) {
  const auto cca = peer.firstChangedBin("NWAPS_ccas").value_or(0);
  features["cca_bin"] = cca + 1 < peer.before.list("NWAPS_ccas").size() ? static_cast<double>(cca) : 0;
  features["rssi_bin"] = static_cast<double>(peer.firstChangedBin("NWAPS_rssis", 1).value_or(1) - 1);
  features["snr_bin"] = static_cast<double>(peer.firstChangedBin("NWAPS_snrs", 1).value_or(1) - 1);
}

std::uint32_t stalledCategories(std::span<const Message> notifications) {
  for (const auto& notification : notifications) {
    if (isSymptom(notification, StallSymptom::datapathStall)) return notification.u32("DPSN_problemAC");
  }
  return 0;
}

}  // namespace

WiFiStallDetectInput computeFeatures(SamplePair samples, std::span<const Message> notifications) {
  const auto peer = samples.sub("DPSCS_peerStats");
  const auto controller = samples.sub("DPSCS_controllerStats");

  WiFiStallDetectInput features{{"AC_problem_bitfield", stalledCategories(notifications)}};
  addBins(features, peer);
  addCategories(features, peer);
  addGrowth(features, completionFeatures, peer.sub("NWAPS_completions"));
  addGrowth(features, roamFeatures, controller.sub("NWACS_scanActivity"));
  addGrowth(features, bluetoothFeatures, controller.sub("NWACS_btCoex"));
  logger.log("Features for ML model: {}", fmt::to_string(fmt::join(features, " ")));
  return features;
}

}  // namespace radiostatd
