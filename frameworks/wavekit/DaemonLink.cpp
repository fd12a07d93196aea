/*
 * Keeps one connection to a daemon service and replaces it when it ends. A start notice, a timer
 * or a call of connection() opens it if the state is closed; ended() closes the state, tells the
 * owner, and picks when to try again. The state is changed without a lock, so all of this relies
 * on running on the queue.
 */
#include "frameworks/wavekit/DaemonLink.h"

#include "frameworks/wavekit/DaemonMsgport.h"

namespace wavekit {

using platform::msgport::Connection, platform::msgport::ExportedObject, platform::msgport::Failure;

constexpr std::chrono::seconds reconnectionDelay{1};

std::shared_ptr<DaemonLink> DaemonLink::open(std::string_view serviceName, const platform::SerialQueue& queue,
                                             ExportedObject delegate, platform::Task lost) {
  std::shared_ptr<DaemonLink> link{new DaemonLink{serviceName, queue, std::move(delegate), std::move(lost)}};
  // The weak pointer exists only once a shared pointer owns the link, so this cannot move into the
  // constructor.
  link->starts_ = {daemonStartedNotice, queue, platform::weakly(link->weak_from_this(), &DaemonLink::daemonStarted)};
  queue.async(platform::weakly(link->weak_from_this(), &DaemonLink::connection));
  return link;
}

DaemonLink::DaemonLink(std::string_view serviceName, platform::SerialQueue queue, ExportedObject delegate,
                       platform::Task lost)
    : endpoint_{std::string{serviceName}},
      queue_{std::move(queue)},
      delegate_{std::move(delegate)},
      lost_{std::move(lost)} {}

DaemonLink::~DaemonLink() {
  if (connection_) connection_->invalidate();
}

Connection& DaemonLink::connection() {
  if (state_ == State::closed) {
    state_ = State::open;
    nextAttempt_ = {};
    connection_ = Connection::open(endpoint_, queue_, delegate_);
    connection_->setInvalidationHandler(platform::weakly(weak_from_this(), &DaemonLink::ended));
    connection_->resume();
  }
  return *connection_;
}

void DaemonLink::invalidate() {
  // Opens a connection first if there is none, so that later calls of connection() still have an
  // object to return, though an invalidated one.
  connection().invalidate();
  state_ = State::invalidated;
  starts_ = {};
  nextAttempt_ = {};
  delegate_ = {};
}

void DaemonLink::daemonStarted() {
  // The old connection may not have reported its end yet. The mark makes ended() try at once,
  // whatever the reason.
  if (state_ == State::open) state_ = State::outdated;
  connection();
}

void DaemonLink::ended(Failure reason) {
  if (state_ == State::invalidated) return;
  // A daemon that still runs posts no notice after either side has hung up, or when it has room again. A program that
  // lacks the descriptors for an observer hears of no start at all.
  const bool triesAtOnce = state_ == State::outdated || reason == Failure::peerGone || reason == Failure::overrun ||
                           reason == Failure::invalidated;
  const bool triesLater = reason == Failure::busy || reason == Failure::unresponsive || !starts_.isValid();
  // Closed before lost_ runs, so that a call of connection() from there opens a new one rather
  // than returning the dead one.
  state_ = State::closed;
  lost_();
  if (triesAtOnce) connection();
  if (triesLater) nextAttempt_ = {reconnectionDelay, queue_, [this] { connection(); }};
}

}  // namespace wavekit
