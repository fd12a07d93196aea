/*
 * Runs a timer while the configuration asks for it, and turns each tick into a fetch, a line in
 * the spool and, if wanted, a call of the forwarder. The getter may answer on any thread, so its
 * answer is moved to the configuration's queue. Timer, last sample and driver are touched only
 * there and need no lock.
 */
#include "radiostatd/Stream/MetricStream.h"

#include "frameworks/radiostat/MessageForms.h"
#include "platform/sinks/Spool.h"
#include "radiostatd/Sampling/InfrastructureRadio.h"
#include "radiostatd/Stream/Fragment.h"
#include "radiostatd/Stream/ManagedConfiguration.h"
#include "radiostatd/Submission/MessageStore.h"

namespace radiostatd {

std::optional<ByteString> DatapathMetricStream::getCodableDataFromKeyedArchive(ByteView archive) {
  if (const auto message = messageFromArchive(archive)) return metricData(*message);
  logger.logError("Failed to unarchive RSMessageTelem: {} bytes", archive.size());
  return std::nullopt;
}

DatapathMetricStream::DatapathMetricStream(Getter getter, Forwarder forwarder)
    : configuration_{ManagedConfiguration::sharedInstance()},
      getter_{std::move(getter)},
      forwarder_{std::move(forwarder)} {
  // The observer holds a bare `this` and cannot be withdrawn, so the stream must not be destroyed
  // before the process ends.
  configuration_.observe([this] { updateTimerConfiguration(); });
}

void DatapathMetricStream::updateTimerConfiguration() {
  const std::chrono::milliseconds period{configuration_.deepwatch_diagnostic_metrics_period_ms()};
  const bool isEnabled = configuration_.deepwatch_diagnostic_metrics_enabled() && period != 0ms;
  logger.log(
      "deepwatch_diagnostic_metrics_enabled is {:d} deepwatch_diagnostic_metrics_period_ms is {} _timerRunning is {:d}",
      configuration_.deepwatch_diagnostic_metrics_enabled(), period.count(), static_cast<bool>(timer_));
  if (!isEnabled && timer_) {
    logger.log("Timer exists and is valid, Suspending: Enabled {:d} Period(ms) {}",
               configuration_.deepwatch_diagnostic_metrics_enabled(), period.count());
    // The last sample is kept, so the first line after a pause tells the growth over the whole
    // pause, unless the driver has changed.
    timer_ = {};
  } else if (isEnabled && !timer_) {  // A running stream keeps its period until it is started again.
    logger.log("Starting timer_set_deadline fire in {} ns", period / 1ns);
    timer_ = Timer{0s, configuration_.queue(), period, [this] { fetchMetrics(); }};
  }
  logger.log("Timer State : Enabled {:d} Period(ms) {}", isEnabled, period.count());
}

void DatapathMetricStream::fetchMetrics() {
  // A short period must not pile up requests in front of a busy driver.
  if (!fetchUnderWay_.expired()) return;
  // The handler holds the only lasting reference to this token. Once the handler is destroyed,
  // whether called or dropped, the weak pointer expires and the next tick may fetch. Ticks in
  // between are skipped, not made up for.
  const auto fetch = std::make_shared<std::monostate>();
  fetchUnderWay_ = fetch;
  getter_([this, fetch](Outcome<Message> sample) {
    configuration_.queue().async([this, sample = std::move(sample)] { takeSample(sample); });
  });
}

void DatapathMetricStream::takeSample(const Outcome<Message>& sample) {
  if (sample.error || !sample.result) {
    logger.logError("DatapathMetricGetter get message error: {}", sample.error);
    return;
  }
  const auto& message = *sample.result;
  // The counters of a driver that has restarted begin anew, so there is nothing to compare them with.
  const auto driver = InfrastructureRadio::driverEntryID();
  // The exchange notes the present driver in any case and yields the former one for the
  // comparison.
  if (std::exchange(driverEntryID_, driver) != driver) lastSample_.reset();
  // Without a fragment nothing is written, but the sample still becomes the next base below, so a
  // changed shape costs one line only.
  if (auto fragment = fragmentOf(message, lastSample_)) Spool{profileLog}.append(*std::move(fragment));

  const auto data = metricData(message);
  // After a larger sample the older base stays, and the next difference spans both periods.
  if (data.size() <= largestKeptSample) {
    lastSample_ = message;
  } else {
    logger.logError("Failed to cache lastPB - len {}", data.size());
  }
  const bool isForwarded = configuration_.objstore_diagnostic_metrics_enabled();
  logger.logInfo("Checking _objstore_diagnostic_metrics_enabled {:d}", isForwarded);
  if (!isForwarded) return;
  logger.logInfo("Sending to _analyticsProcessor");
  forwarder_(data, message);
}

}  // namespace radiostatd
