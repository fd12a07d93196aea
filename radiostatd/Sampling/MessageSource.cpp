/*
 * Makes messages by key and has the populator fill those that need it. The three public ways in
 * differ in how they make the message and how long they wait, and meet in `populated`. Rescans are
 * spaced by a single time that all askers share.
 */
#include "radiostatd/Sampling/MessageSource.h"

#include "frameworks/radiostat/Templates.h"

namespace radiostatd {

Outcome<Message> MessageSource::newMessage(RecordKey key) { return populated(makeMessage(key)); }

Outcome<Message> MessageSource::newSample(RecordKey key) { return populated(makeMessage(key), 20s); }

Outcome<Message> MessageSource::newMessage(GroupType group, std::string_view key) {
  if (auto message = makeMessage(group, key)) return populated(*std::move(message));
  logger.logError("No model class found for key: {}. This is a CRITICAL error", key);
  return {};
}

Outcome<Message> MessageSource::populated(Message message, TimeInterval patience) {
  if (!Populator::doesMessageNeedPrepopulation(message)) return {.result = std::move(message)};
  logger.logDebug("Message with key: {} requires Countertaper population", message.key());
  return populator.populate(std::move(message), patience);
}

bool MessageSource::rescanChannels(Populator::Asker asker) {
  constexpr TimeInterval shortestPause = 30s;

  logger.log("Attempting Rescan");
  std::unique_lock lock{mutex_};
  // A pause of exactly 30 s is still too short.
  if (lastRescan_ && now() - *lastRescan_ <= shortestPause) {
    logger.logError("Rescanned too recently, waiting for 30s to elapse since last check {}", *lastRescan_);
    return false;
  }
  // The time is noted now to keep other callers out during the rescan, and again afterwards, when the pause begins.
  lastRescan_ = now();
  // Without the lock, other callers are refused at once instead of waiting until the rescan ends.
  lock.unlock();
  logger.log("Attempting determineChannelsPerCTPPopulatable");
  populator.determineChannels(asker);
  lock.lock();
  lastRescan_ = now();
  return true;
}

bool MessageSource::takeForcedStudyError() {
  // `exchange` reads and clears the flag in one step, so two simultaneous callers cannot both take
  // the same forced error.
  if (!isStudyErrorForced_.exchange(false)) return false;
  logger.log("Attempting a rescan due to debug command kRSCTPCommandForceStudyErrorFromMsg");
  return true;
}

}  // namespace radiostatd
