#include "radiostatd/Population/RescanBudget.h"

#include <cmath>

#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

constexpr auto knownPHYModes = "Phy Types Found after signal API";
constexpr auto lastRescanCount = "Rescan Permitted: Last Rescan Count";
constexpr auto lastRescanDate = "Rescan Permitted: Last Rescan Date";

std::string reasonKey(RescanBudget::Reason reason, std::string_view ending) {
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
    logger.log("Rescan not performed: {}", reason ? "Rescan Budget Denied" : "No reason to rescan");
    usage_.count("Rescan Denied");
    return std::nullopt;
  }
  logger.log("Rescan Budget OK: {}", reasonKey(*reason, "- granted"));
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
  if (modes.add(phyMode, Dictionary{{lastRescanCount, 1}, {lastRescanDate, Date{referenceTime()}}})) {
    usage_.set(knownPHYModes, std::move(modes));
    return Reason::newPHY;
  }
  if (areChannelsMissing) return Reason::missingChannels;
  const auto interval = RecommendationPreferences::sharedObject().ctp_rescan_budget_exploratory_seconds();
  if (std::trunc(secondsSince(lastRescanDate).value_or(0)) > static_cast<double>(interval)) return Reason::exploration;
  return std::nullopt;
}

bool RescanBudget::isWithinBudget(Reason reason) const {
  const auto& preferences = RecommendationPreferences::sharedObject();
  const auto elapsed = secondsSince(reasonKey(reason, "Date"));
  return reason == Reason::newPHY || !elapsed ||
         *elapsed >= static_cast<double>(preferences.ctp_rescan_budget_less_than_previous_max_channels_seconds());
}

std::optional<double> RescanBudget::secondsSince(std::string_view dateKey) const {
  const auto* date = usage_[dateKey].get<Date>();
  return date ? std::optional{std::abs(referenceTime() - date->referenceTime)} : std::nullopt;
}

}  // namespace radiostatd
