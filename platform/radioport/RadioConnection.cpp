#include "platform/radioport/RadioConnection.h"

#include "platform/log/LogHandle.h"
#include "platform/queue/WaitForResult.h"

namespace platform::radioport {
namespace {

constexpr LogHandle logger{"morvanesys.radio", "port"};
constexpr TimeInterval reconnectionDelay = 1s;

}  // namespace

void RadioConnection::start() {
  const auto isSettled = waitForResult<bool>(answerLimit, [&](auto done) {
    queue_.async(weakly(weak_from_this(), [done](RadioConnection& self) {
      self.whenSettled_ = [done] { done(true); };
      self.connect();
    }));
  });
  if (!isSettled) logger.logError("The radio does not answer");
}

void RadioConnection::awaitRadioStarts() {
  radioStarted_ = {radioStartedNotice, queue_, weakly(weak_from_this(), &RadioConnection::connect)};
  if (radioStarted_.isValid()) return;
  logger.logError("Asking for the radio each second, because its notice cannot be awaited: {}",
                  notificationStatusDescription(radioStarted_.status()));
}

std::shared_ptr<msgport::Connection> RadioConnection::attached() const {
  const std::lock_guard lock{mutex_};
  return state_ == State::attached ? connection_ : nullptr;
}

void RadioConnection::enter(State next, std::shared_ptr<msgport::Connection> connection) {
  nextAttempt_ = {};
  if (next == State::lost) {
    nextAttempt_ = {reconnectionDelay, queue_, weakly(weak_from_this(), &RadioConnection::connect)};
  }
  const std::lock_guard lock{mutex_};
  state_ = next;
  connection_ = std::move(connection);
}

void RadioConnection::connect() {
  if (state_ == State::attaching) enter(State::outdated, connection_);
  if (state_ == State::outdated || state_ == State::attached) return;
  if (!radioStarted_.isValid()) awaitRadioStarts();
  const auto connection = msgport::Connection::open({std::string{radioServiceName}}, queue_,
                                                    msgport::ExportedObject::as<RadioObserver>(observer_));
  enter(State::attaching, connection);
  connection->setInvalidationHandler(weakly(weak_from_this(), &RadioConnection::connectionEnded));
  connection->call<&RadioProtocol::attach>(weakly(weak_from_this(), &RadioConnection::attachAnswered));
  connection->resume();
}

void RadioConnection::attachAnswered(const msgport::Answer<InterfaceTable>& answer) {
  const auto* table = std::get_if<InterfaceTable>(&answer);
  if (table == nullptr) {
    if (connection_) connection_->invalidate();
    return;
  }
  enter(State::attached, connection_);  // Whoever learns of an interface may send it a request at once.
  renewHold();
  settle(*table);
}

/// The station may have joined a network since the former connection ended.
void RadioConnection::renewHold() const {
  const auto ignoreAnswer = [](const msgport::Answer<std::int32_t>&) {};
  const auto hold = [&](bool isHeld) { connection_->call<&RadioProtocol::holdStationOff>(isHeld, ignoreAnswer); };
  if (!isHoldingStationOff) return;
  hold(true);
  connection_->call<&RadioProtocol::leave>(ignoreAnswer);
  if (!isHoldingStationOff) hold(false);  // Another thread has given it up meanwhile.
}

void RadioConnection::connectionEnded(msgport::Failure reason) {
  using enum msgport::Failure;
  if (reason == noSuchService) {
    logger.log("The radio is not running");
  } else if (reason == refused) {
    logger.logError("The radio does not admit this program, which needs the entitlement {}, or {} for full control",
                    radioObservingEntitlement, radioEntitlement);
  } else {
    logger.logError("Lost the radio: {}",
                    reason == invalidated || reason == unresponsive ? "it does not answer" : textOf(reason));
  }
  const bool isAbsent = (reason == noSuchService || reason == refused) && state_ != State::outdated;
  enter(isAbsent && radioStarted_.isValid() ? State::absent : State::lost);
  settle({});
}

void RadioConnection::settle(const InterfaceTable& table) {
  observer_->interfaces(table);
  if (const auto tell = std::exchange(whenSettled_, {})) tell();
}

}  // namespace platform::radioport
