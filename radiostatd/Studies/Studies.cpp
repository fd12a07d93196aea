#include "radiostatd/Studies/Studies.h"

#include "radiostatd/Driver/RSMorvane80211.h"
#include "radiostatd/Studies/DNSStudy.h"
#include "radiostatd/Studies/SlowWiFiStudy.h"
#include "radiostatd/Studies/StallStudy.h"

namespace radiostatd {

Studies::Studies(SerialQueue engineQueue, MessageSource& messages, InfrastructureRadio& radio, Owner owner)
    : owner_{std::move(owner)},
      context_{.engineQueue = std::move(engineQueue), .messages = messages, .radio = radio, .persist = [this] {
                 context_.engineQueue.runAndWait(owner_.persist);
               }} {}

Studies::Saved Studies::saved() const {
  return {.slowRecoveryBudget = context_.slowRecovery.budget.entries(),
          .quickRecoveryBudget = context_.quickRecovery.budget.entries(),
          .quickRecoveryStatistics = context_.quickRecovery.dpsStats.entries(),
          .captiveServer = context_.captiveServer.address()};
}

void Studies::restore(Saved saved) {
  context_.slowRecovery.budget.restore(std::move(saved.slowRecoveryBudget));
  context_.quickRecovery.budget.restore(std::move(saved.quickRecoveryBudget));
  context_.quickRecovery.dpsStats.restore(std::move(saved.quickRecoveryStatistics));
  context_.captiveServer.restore(std::move(saved.captiveServer));
}

Dictionary Studies::dpsStats() const {
  return context_.quickRecovery.updateDpsStats(context_.slowRecovery.budget.entries());
}

void Studies::triggerDatapathDiagnostics(Message notice, ReplyStyle style, Completion completion) {
  constexpr auto grace = 5s;
  ActivityTransaction transaction{"morvanesys.radiostat.triggerDatapathDiagnosticsAndCollectUpdates"};
  logger.log("Got RSMessage {}, study in progress: {}", notice.key(), running_ != nullptr);
  resolveCaptiveServer();
  if (running_) {
    running_->take(std::move(notice));
    return completion(std::nullopt);
  }

  running_ = makeStudy(notice);
  if (!running_) {
    logger.log("Dropping incoming key {} because no study is in progress", notice.key());
    return completion(std::nullopt);
  }
  owner_.setStudyInProgress(true);
  running_->start(std::move(notice), {.didSample = [this](auto error) { answerWaitingClient(error); },
                                      .didConclude = [this] { finishStudy(); }});
  if (style != ReplyStyle::whenDone) return completion(std::nullopt);
  waitingClient_ = WaitingClient{
      std::move(completion), std::move(transaction),
      Timer{running_->reportDelay + grace, context_.engineQueue, [this] { answerWaitingClient(std::nullopt); }}};
}

std::shared_ptr<Study> Studies::makeStudy(const Message& notice) {
  if (notice.is("RSTTELEMSWFN")) return std::make_shared<SlowWiFiStudy>(context_);
  if (!notice.is("DPSN")) return nullptr;
  if (isSymptom(notice, StallSymptom::datapathStall)) return std::make_shared<StallStudy>(context_, notice);
  if (isSymptom(notice, StallSymptom::dnsSymptoms)) return std::make_shared<DNSStudy>(context_, notice);
  logger.logDebug("Got Stall Notification for symptom:{} when not currently in study, so ignore..",
                  notice.i32("DPSN_symptom"));
  return nullptr;
}

void Studies::answerWaitingClient(std::optional<RSError> error) {
  if (auto client = std::exchange(waitingClient_, std::nullopt)) client->completion(error);
}

void Studies::finishStudy() {
  std::exchange(running_, nullptr)->submit();
  owner_.setStudyInProgress(false);
}

void Studies::trigger11AXPerfStudy(PerformanceStudy::Submit submit, Completion completion) {
  if (performanceStudyCount_ == mostPerformanceStudies) {
    logger.logError("{} 11ax perf studies are running already", performanceStudyCount_);
    return completion(ErrorCode::internalError);
  }
  const auto interface = context_.radio.wrapper();
  if (!interface) {
    logger.logError("No Morvane80211 wrapper to determine current phy mode with");
    return completion(ErrorCode::internalError);
  }

  ++performanceStudyCount_;
  PerformanceStudy study{context_.messages, interface->currentPHYMode()};
  Timer::scheduleOneShot(
      PerformanceStudy::duration, context_.engineQueue,
      [this, study = std::move(study), submit = std::move(submit), completion = std::move(completion)]() mutable {
        --performanceStudyCount_;
        completion(study.finish(submit));
      });
}

}  // namespace radiostatd
