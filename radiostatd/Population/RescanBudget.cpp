/*
 * Turns a link change into a granted or denied rescan. `request()` counts the signal, looks for a
 * reason, checks when that reason last applied, and only then stamps the grant. Later requests
 * measure their waiting times from these stamps, so stamping must come after the checks.
 */
#include "radiostatd/Population/RescanBudget.h"

#include <cmath>

#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

constexpr auto knownPHYModes = "Phy Types Found after signal API";
// This key and the next are used twice: at the top of the ledger for the latest grant, and inside
// the entry of each PHY mode.
constexpr auto lastRescanCount = "Rescan Permitted: Last Rescan Count";
constexpr auto lastRescanDate = "Rescan Permitted: Last Rescan Date";

std::string reasonKey(RescanBudget::Reason reason, std::string_view ending) {
  // The names stand in the order of `Reason`, which serves as index: `missingChannels` with
  // "Count" gives "Rescan Reason: Low Channel Count".
  constexpr std::string_view names[] = {"New Phy", "Low Channel", "Explore"};
  return fmt::format("Rescan Reason: {} {}", names[static_cast<int>(reason)], ending);
}

}  // namespace

std::optional<RescanBudget::Reason> RescanBudget::request(std::optional<std::uint32_t> phyMode,
                                                          bool areChannelsMissing) {
  usage_.count("Rescan Signal Count");
  usage_.stamp("Rescan Siganl Date");
  const auto reason = phyMode ? classify(*phyMode, areChannelsMissing) : std::nullopt;
  if (!reason || !isWithinBudget(*reason)) {
    logger.log("Rescan not performed");
    usage_.count("Rescan Denied");
    return std::nullopt;
  }
  count(*reason);
  usage_.count(lastRescanCount);
  usage_.stamp(lastRescanDate);
  return reason;
}

void RescanBudget::count(Reason reason) {
  usage_.count(reasonKey(reason, "Count"));
  usage_.stamp(reasonKey(reason, "Date"));
}

std::optional<RescanBudget::Reason> RescanBudget::classify(std::uint32_t phyMode, bool areChannelsMissing) {
  auto modes = usage_[knownPHYModes].as<Dictionary>().value_or(Dictionary{});
  // Adding succeeds only for a mode not yet listed. The mode is known from then on, before the
  // rescan has run, so its next signal needs another reason.
  if (modes.add(phyMode, Dictionary{{lastRescanCount, 1}, {lastRescanDate, Date{referenceTime()}}})) {
    usage_.set(knownPHYModes, std::move(modes));
    return Reason::newPHY;
  }
  logger.log("Already recscanned due to this phy {}", phyMode);
  if (areChannelsMissing) return Reason::missingChannels;
  const auto interval = RecommendationPreferences::sharedObject().ctp_rescan_budget_exploratory_seconds();
  const auto elapsed = secondsSince(lastRescanDate).value_or(0);
  // Whole seconds must exceed the interval: with 21,600 s, an elapsed time of 21,600.9 s is still
  // too short. A missing date counts as 0 s.
  if (std::trunc(elapsed) <= static_cast<double>(interval)) {
    logger.log("No reason to rescan");
    return std::nullopt;
  }
  logger.log("Considering Exploratory Rescan: Last rescan was {:f} s ago", elapsed);
  return Reason::exploration;
}

bool RescanBudget::isWithinBudget(Reason reason) const {
  if (reason == Reason::newPHY) {
    logger.log("Rescan Budget OK: New Phy - granted");
    return true;
  }
  const auto* name = reason == Reason::missingChannels ? "Missing Channels" : "Explore";
  const auto elapsed = secondsSince(reasonKey(reason, "Date"));
  if (!elapsed) {
    logger.log("Rescan Budget OK: {} - first rescan", name);
    return true;
  }
  const auto& preferences = RecommendationPreferences::sharedObject();
  // Both remaining reasons share this limit, but each measures from its own date.
  const bool isDue =
      *elapsed >= static_cast<double>(preferences.ctp_rescan_budget_less_than_previous_max_channels_seconds());
  logger.log("Rescan Budget {}: {} - previous rescans {} - last check was {:f} s ago", isDue ? "OK" : "Denied", name,
             usage_[reasonKey(reason, "Count")].integer<std::uint64_t>().value_or(0), *elapsed);
  return isDue;
}

std::optional<double> RescanBudget::secondsSince(std::string_view dateKey) const {
  const auto* date = usage_[dateKey].get<Date>();
  // The absolute value keeps the distance positive when the stored date lies ahead of the clock.
  return date ? std::optional{std::abs(referenceTime() - date->referenceTime)} : std::nullopt;
}

}  // namespace radiostatd
