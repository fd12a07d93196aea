/*
 * Subscribes to channels and takes samples, turning Countertap errors into a false result, a log
 * line and a counter. `prepare()` must succeed before `refresh()`; a failed refresh leaves the old
 * subscription in place until `reset()`.
 */
#include "radiostatd/Population/Sampler.h"

namespace radiostatd {

bool Sampler::prepare(const std::vector<countertap::Channel>& channels) {
  if (prepared_) return true;

  logger.log("cachedCountertapSubbedChannels nil - running and caching CountertapCreateSubscription");
  std::optional<countertap::Subscription> subscription;
  usage_.count("CreateSubscription Calls");
  if (attempt("CreateSubscription", [&] { subscription.emplace(channels); })) {
    usage_.count("CreateSamples Calls");
    attempt("CreateSamples", [&] {
      throwInjectedError("CreateSamples");
      auto samples = subscription->createSamples();
      logger.log("Stored new sampleValues");
      logger.log("Making createStructuredCountertapDictionary");
      usage_.count("Build Structured Dict Calls");
      // This is the last step, so a failure before it leaves nothing half prepared. The index is
      // built from the samples after they have moved into the new object.
      prepared_.reset(new Prepared{std::move(*subscription), std::move(samples)});
    });
  }
  if (prepared_) return true;
  usage_.count("CTP Unprepared For Sample Count");
  usage_.stamp("CTP Unprepared For Sample Date");
  return false;
}

bool Sampler::refresh() {
  return attempt("UpdateSamples", [this] {
    throwInjectedError("UpdateSamples");
    prepared_->subscription.updateSamples(prepared_->samples);
  });
}

bool Sampler::attempt(std::string_view name, const std::function<void()>& call) {
  try {
    call();
    return true;
  } catch (const countertap::Error& error) {
    logger.logError("Error returned from Countertap{}(): {}", name, error.what());
    usage_.count(fmt::format("{} Failed Calls", name));
    return false;
  }
}

void Sampler::throwInjectedError(std::string_view name) {
  // The flag is cleared before the throw, so one injection fails one call and the repeat can
  // succeed.
  if (!std::exchange(failsNextSample_, false)) return;
  logger.log("Injecting Error to Countertap{} due to _failNextCreateOrUpdateSample", name);
  usage_.count("Fault Injection: Create or Update Sample Error");
  throw countertap::Error{"Operation not permitted"};
}

}  // namespace radiostatd
