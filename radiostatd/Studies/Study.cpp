/*
 * Runs a fixed number of samples as a chain of one-shot timers, then waits until the report is due
 * and concludes. `start` sets the due time and queues the first link; each link takes its sample
 * and schedules the next, and after the last sample `endSampling` takes over. Submitting the
 * report is a separate step, left to the caller.
 */
#include "radiostatd/Studies/Study.h"

#include "frameworks/radiostat/Templates.h"
#include "radiostatd/Probes/TracewiseTests.h"
#include "radiostatd/Submission/DiagnosticsSubmitter.h"

namespace radiostatd {

Study::Study(StudyContext& context, RecordKey report, std::uint64_t sampleCount, std::uint64_t reportDelayInSeconds)
    : reportDelay{std::chrono::duration<std::uint64_t>{reportDelayInSeconds}},
      context_{context},
      sampleCount_{sampleCount},
      report_{makeMessage(report)} {}

void Study::start(Message notice, Handlers handlers) {
  handlers_ = std::move(handlers);
  reportTime_ = now() + reportDelay;
  take(std::move(notice));
  later(0s, [this] {
    begin();
    schedule(0);
  });
}

void Study::schedule(std::uint64_t sample) {
  // With a count of 3, samples 0, 1 and 2 run and `schedule(3)` ends the series. A count of 0 ends
  // it at once.
  if (sample == sampleCount_) return endSampling();
  later(delayBefore(sample), [this, sample] {
    logger.log("{} Study: Instance {} : start", report_.key(), sample);
    takeSample(sample);
    schedule(sample + 1);
  });
}

void Study::endSampling() {
  logger.log("{} hit", report_.is("DPSR") ? "kDatapathInterrogationCountMax" : "slow_wifi_interrogation_sample_count");
  state_ = State::collecting;
  context_.engineQueue.async([didSample = handlers_.didSample, error = samplingError()] { didSample(error); });
  // A report due at 60 s waits 20 s more when sampling ends at 40 s, and no longer when it ends at
  // 75 s.
  later(std::max(reportTime_, now()) - now(), [this] {
    conclude();
    // The state changes before `didConclude` is queued, so that handler finds the study concluded.
    state_ = State::concluded;
    context_.engineQueue.async(handlers_.didConclude);
  });
}

/// The study has a submitter of its own, so the report neither needs nor disturbs a client's registration.
void Study::submit() {
  completeReport();
  if (const auto error = RSDatapathDiagnosticsMessageSubmitter{}.submitMessage(report_)) {
    logger.logFault("Not sending incomplete {} to Telem {}", report_.key(), *error);
  } else {
    sendEvent();
  }
  logger.log("_{}StudyInProgress False", report_.is("DPSR") ? "dps" : "slowWiFi");
}

void Study::later(TimeInterval delay, std::function<void()> work) {
  Timer::scheduleOneShot(delay, context_.studyQueue,
                         weakly(weak_from_this(), [work = std::move(work)](Study&) { work(); }));
}

void Study::startPeerDiagnostics(PeerDiagnosticsType type) {
  // The work holds the context and not the study, so it can still run after the study has gone.
  context_.probeQueue.async(
      [type, &context = context_] { triggerPeerDiagnosticsStudy(type, context.quickRecovery, context.persist); });
}

}  // namespace radiostatd
