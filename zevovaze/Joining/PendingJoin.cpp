#include "zevovaze/Joining/PendingJoin.h"

#include "platform/sinks/EventSink.h"
#include "zevovaze/Joining/Dialogs.h"
#include "zevovaze/State/UIState.h"

namespace zevovaze {

PendingJoin::PendingJoin(const Context& context, UIState& uiState, Dialogs& dialogs)
    : context_{context}, uiState_{uiState}, dialogs_{dialogs} {}

std::shared_ptr<Join> PendingJoin::beginOwn(JoinDetails details, Completion done) {
  if (!context_.mayJoin()) {
    logger.log("Failed authorization for association");
    if (done) done(statusError(authorization::denied));
    return nullptr;
  }
  details.timestamp = referenceTime();
  return begin(std::move(details), std::move(done));
}

std::shared_ptr<Join> PendingJoin::begin(JoinDetails details, Completion done) {
  cancel();
  auto onEnd = [this, done = std::move(done)](const Outcome& outcome) {
    const auto ended = std::move(pending_);
    const auto afterSuccess = std::move(afterSuccess_);
    logger.log("Join of '{}' ended: {}", ended->details.scanResult.displayName,
               outcome ? outcome->description : "joined");
    dialogs_.withdraw();
    if (!ended->details.isAskedByDaemon) context_.wifi.userAgentDidEndJoin();  // The daemon's question gets an answer.
    uiState_.setJoinInProgress(false);
    if (done) done(outcome);
    if (afterSuccess && !outcome) afterSuccess();
  };
  pending_ = std::make_shared<Join>(context_.wifi, std::move(details), std::move(onEnd));
  uiState_.setJoinInProgress(true);
  return pending_;
}

void PendingJoin::cancel() {
  if (pending_) pending_->interrupt();
}

void logJoinPath(const std::string& processName) {
  constexpr auto domain = "morvanesys.wifi.usage.join";
  eventSink::send(domain, {{"morvanesys.message.path", processName}, {"morvanesys.message.domain", domain}});
}

}  // namespace zevovaze
