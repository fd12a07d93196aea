/*
 * Opens a link to the radio's service, asks each new connection for the interface table and hands
 * that to the observer. A lost connection gives the observer an empty table instead. Both ways end
 * in `settle`, which also wakes `start` the first time. The link's callbacks are given `queue_`,
 * while other threads fetch the current connection through `attached`, under the mutex.
 */
#include "platform/radioport/RadioConnection.h"

#include "platform/log/LogHandle.h"
#include "platform/queue/WaitForResult.h"

namespace platform::radioport {

constexpr LogHandle logger{"morvanesys.radio", "port"};

void RadioConnection::start() {
  // `whenSettled_` is set before the link opens, because a callback may come at once. After a
  // timeout the link stays, so a late table still reaches the observer.
  const auto isSettled = waitForResult<bool>(answerLimit, [&](auto done) {
    whenSettled_ = [done] { done(true); };
    link_ = msgport::ServiceLink::open({radioServiceName, radioStartedNotice}, queue_,
                                       msgport::ExportedObject::as<RadioObserver>(observer_),
                                       {.opened = weakly(weak_from_this(), &RadioConnection::attach),
                                        .lost = weakly(weak_from_this(), &RadioConnection::lost)});
  });
  if (!isSettled) logger.logError("The radio does not answer");
}

// The caller shares ownership, so the connection outlives a `lost` that comes while it is in use.
std::shared_ptr<msgport::Connection> RadioConnection::attached() const {
  const std::lock_guard lock{mutex_};
  return attached_;
}

void RadioConnection::setAttached(std::shared_ptr<msgport::Connection> connection) {
  const std::lock_guard lock{mutex_};
  attached_ = std::move(connection);
}

void RadioConnection::attach(msgport::Connection& connection) {
  connection.call<&RadioProtocol::attach>(
      weakly(weak_from_this(), [connection = connection.shared_from_this()](
                                   RadioConnection& self, const msgport::Answer<InterfaceTable>& answer) {
        const auto* table = std::get_if<InterfaceTable>(&answer);
        if (table == nullptr) return connection->invalidate();
        self.setAttached(connection);  // Whoever learns of an interface may send it a request at once.
        self.renewHold(*connection);
        self.settle(*table);
      }));
}

/// The station may have joined a network since the former connection ended.
void RadioConnection::renewHold(msgport::Connection& connection) const {
  const auto ignoreAnswer = [](const msgport::Answer<std::int32_t>&) {};
  const auto hold = [&](bool isHeld) { connection.call<&RadioProtocol::holdStationOff>(isHeld, ignoreAnswer); };
  if (!isHoldingStationOff) return;
  // The hold goes before `leave`, so that the station cannot join again between the two.
  hold(true);
  connection.call<&RadioProtocol::leave>(ignoreAnswer);
  if (!isHoldingStationOff) hold(false);  // Another thread has given it up meanwhile.
}

void RadioConnection::lost(msgport::Failure reason) {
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
  // The connection is cleared before the observer hears of the loss, so nobody who reacts to the
  // empty table gets the old one.
  setAttached(nullptr);
  settle({});
}

void RadioConnection::settle(const InterfaceTable& table) {
  observer_->interfaces(table);
  // The observer has its table before `start` returns. The exchange empties the task, so later
  // tables wake nobody.
  if (const auto tell = std::exchange(whenSettled_, {})) tell();
}

}  // namespace platform::radioport
