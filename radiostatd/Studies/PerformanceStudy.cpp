/*
 * Turns two readings of the HE and link statistics into metrics of what changed between them. The
 * constructor takes the first reading and finish() the second, so the caller sets the time
 * between. A failed reading of one kind does not keep the other from being submitted. Errors of
 * readings and submissions alike go through noteError(), from construction on.
 */
#include "radiostatd/Studies/PerformanceStudy.h"

#include "frameworks/radiostat/Templates.h"
#include "radiostatd/Sampling/InfrastructureRadio.h"

namespace radiostatd {
namespace {

/// These are no counters, so the metric has their latest values.
constexpr NumberKey linkGauges[] = {
    "S_linkRateMbps",
    "S_effectiveLinkRateMpbs",
    "S_dataTransferRateMpbs",
    "S_effectiveDataTransferRateMpbs",
    "S_avgRssi",
    "S_averageCCA",
};

}  // namespace

// before_ is declared last and so initialized last: read() uses messages_ and may write
// firstError_, which must exist by then.
PerformanceStudy::PerformanceStudy(MessageSource& messages, std::uint32_t phyMode)
    : messages_{messages}, phyMode_{phyMode}, driverEntryID_{InfrastructureRadio::driverEntryID()}, before_{read()} {}

std::optional<RSError> PerformanceStudy::finish(const Submit& submit) {
  const auto after = read();
  // Asked after the second reading, while driverEntryID_ was taken before the first, so a change
  // during either reading is noticed too.
  if (InfrastructureRadio::driverEntryID() != driverEntryID_) {
    logger.logError("The driver has gone or restarted, so its counters cannot be compared");
    return firstError_.value_or(ErrorCode::internalError);
  }
  if (before_.highEfficiency && after.highEfficiency) {
    auto metric = makeMessage("M11S");
    metric.set("M11S_hestats", after.highEfficiency->subtracting(*before_.highEfficiency));
    noteError(submit(metric));
  } else {
    logger.logError("Didn't get any deltas for 11ax message");
  }
  if (before_.link && after.link) {
    auto metric = makeMessage("MWFS");
    metric.set("MWFS_wifiStats", linkDifference(*after.link));
    noteError(submit(metric));
  } else {
    logger.logError("Didn't get any deltas for WiFiStats message");
  }
  logger.logDebug("11ax perf study completed.");
  return firstError_;
}

PerformanceStudy::Readings PerformanceStudy::read() { return {.highEfficiency = read("TELEMHES"), .link = read("S")}; }

std::optional<Message> PerformanceStudy::read(RecordKey key) {
  auto [reading, error] = messages_.newMessage(key);
  noteError(error);
  return error ? std::nullopt : std::move(reading);
}

Message PerformanceStudy::linkDifference(const Message& after) const {
  auto difference = after.subtracting(*before_.link);
  difference.set("S_phyType", phyMode_);
  // Subtracting leaves only a gauge's change: a link rate of 400 and then 600 gives 200, and this
  // puts 600 back.
  for (const auto gauge : linkGauges) {
    if (after.has(gauge)) difference.set(gauge, after.u64(gauge));
  }
  return difference;
}

void PerformanceStudy::noteError(std::optional<RSError> error) {
  if (!firstError_) firstError_ = error;
}

}  // namespace radiostatd
