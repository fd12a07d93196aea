/*
 * Routes diagnostic notices to the one study in `running_`, and starts performance studies beside
 * it up to a limit. A notice joins the running study or picks the type of a new one, which calls
 * back when it has sampled and when it has concluded. A client that waits for the samples is kept
 * in `waitingClient_` with a time limit. The studies share the budgets, statistics and captive
 * server of `context_`, which are saved and restored here.
 */
#include "radiostatd/Studies/Studies.h"

#include "radiostatd/Persistence/PersistenceFile.h"
#include "radiostatd/Studies/DNSStudy.h"
#include "radiostatd/Studies/SlowWiFiStudy.h"
#include "radiostatd/Studies/StallStudy.h"

namespace radiostatd {

// The lambda keeps `this`, so the object must stay at its address. Whoever calls `persist` goes on
// once the owner's function has run on the engine's queue.
Studies::Studies(SerialQueue engineQueue, MessageSource& messages, InfrastructureRadio& radio, Owner owner)
    : owner_{std::move(owner)},
      context_{.engineQueue = std::move(engineQueue), .messages = messages, .radio = radio, .persist = [this] {
                 context_.engineQueue.runAndWait(owner_.persist);
               }} {}

void Studies::save(PersistedState& state) const {
  state.put(persisted::slowRecoveryBudget, context_.slowRecovery.budget.entries());
  state.put(persisted::quickRecoveryBudget, context_.quickRecovery.budget.entries());
  state.put(persisted::quickRecoveryStatistics, context_.quickRecovery.dpsStats.entries());
  if (const auto server = context_.captiveServer.address()) state.put(persisted::captiveServer, *server);
}

void Studies::restore(const PersistedState& state) {
  const auto restoreBook = [&](StampBook& book, const PersistedEntry& entry) {
    // An entry that is missing or is no dictionary restores the book from an empty one.
    book.restore(state.get(entry).as<Dictionary>().value_or(Dictionary{}));
  };
  restoreBook(context_.slowRecovery.budget, persisted::slowRecoveryBudget);
  restoreBook(context_.quickRecovery.budget, persisted::quickRecoveryBudget);
  restoreBook(context_.quickRecovery.dpsStats, persisted::quickRecoveryStatistics);
  context_.captiveServer.restore(state.get(persisted::captiveServer).as<std::string>());
  // Has to follow the restore, so that a saved address spares the lookup.
  context_.captiveServer.resolveIfUnknown();
}

Dictionary Studies::dpsStats() const {
  return context_.quickRecovery.updateDpsStats(context_.slowRecovery.budget.entries());
}

void Studies::triggerDatapathDiagnostics(Message notice, ReplyStyle style, Completion completion) {
  constexpr auto grace = 5s;
  ActivityTransaction transaction{"morvanesys.radiostat.triggerDatapathDiagnosticsAndCollectUpdates"};
  logger.log("Got RSMessage {}, study in progress: {}", notice.key(), running_ != nullptr);
  context_.captiveServer.resolveIfUnknown();
  // A notice that joins is answered at once even with `whenDone`, so it cannot displace a client
  // that is already waiting.
  if (running_) {
    running_->take(std::move(notice));
    return completion(std::nullopt);
  }

  running_ = makeStudy(notice);
  if (!running_) {
    logger.log("Dropping incoming key {} because no study is in progress", notice.key());
    return completion(std::nullopt);
  }
  // Neither callback may come before start() returns: the client is stored only below, and a study
  // that had concluded would leave `running_` null for `reportDelay`.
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

// The member is emptied before the call, so of the sample and the timer, whichever comes second
// finds no client to answer.
void Studies::answerWaitingClient(std::optional<RSError> error) {
  if (auto client = std::exchange(waitingClient_, std::nullopt)) client->completion(error);
}

// `running_` is null before submit() runs, so didFinish() sees no study. The temporary keeps the
// study alive until submit() has returned.
void Studies::finishStudy() {
  std::exchange(running_, nullptr)->submit();
  owner_.didFinish();
}

void Studies::trigger11AXPerfStudy(PerformanceStudy::Submit submit, Completion completion) {
  if (performanceStudyCount_ == mostPerformanceStudies) {
    logger.logError("{} 11ax perf studies are running already", performanceStudyCount_);
    return completion(ErrorCode::internalError);
  }
  const auto phyMode = context_.radio.phyMode();
  if (!phyMode) {
    logger.logError("No Morvane80211 wrapper to determine current phy mode with");
    return completion(ErrorCode::internalError);
  }

  ++performanceStudyCount_;
  PerformanceStudy study{context_.messages, *phyMode};
  Timer::scheduleOneShot(
      PerformanceStudy::duration, context_.engineQueue,
      [this, study = std::move(study), submit = std::move(submit), completion = std::move(completion)]() mutable {
        // Counting down first lets the completion start another study even if the limit had been
        // reached.
        --performanceStudyCount_;
        completion(study.finish(submit));
      });
}

}  // namespace radiostatd
