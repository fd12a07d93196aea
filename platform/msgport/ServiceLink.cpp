/*
 * Keeps a client connected to a service, using the service's start notice and a one-second timer
 * as triggers. `connection` opens a connection only in the closed state. `ended` returns the link
 * to that state and picks the trigger for the next attempt. Callbacks hold the link weakly, so a
 * pending one does not keep it alive. No lock guards the state, so calls after `open` belong on
 * the link's queue.
 */
#include "platform/msgport/ServiceLink.h"

#include "platform/log/LogHandle.h"

namespace platform::msgport {
namespace {

constexpr LogHandle linkLogger{"morvanesys.msgport", "link"};
constexpr TimeInterval reconnectionDelay = 1s;

}  // namespace

std::shared_ptr<ServiceLink> ServiceLink::open(const Service& service, const SerialQueue& queue,
                                               ExportedObject delegate, Handlers handlers) {
  std::shared_ptr<ServiceLink> link{new ServiceLink{service, queue, std::move(delegate), std::move(handlers)}};
  if (!service.startedNotice.empty()) queue.async(weakly(link->weak_from_this(), &ServiceLink::connection));
  return link;
}

ServiceLink::ServiceLink(const Service& service, SerialQueue queue, ExportedObject delegate, Handlers handlers)
    : endpoint_{std::string{service.name}},
      startedNotice_{service.startedNotice},
      queue_{std::move(queue)},
      delegate_{std::move(delegate)},
      handlers_{std::move(handlers)} {}

ServiceLink::~ServiceLink() { hangUp(); }

Connection& ServiceLink::connection() {
  if (state_ == State::closed) {
    state_ = State::open;
    nextAttempt_ = {};
    // Subscribing before connecting leaves no gap in which a start could go unnoticed.
    awaitStarts();
    connection_ = Connection::open(endpoint_, queue_, delegate_);
    connection_->setInvalidationHandler(weakly(weak_from_this(), &ServiceLink::ended));
    if (handlers_.opened) handlers_.opened(*connection_);
    connection_->resume();
  }
  return *connection_;
}

void ServiceLink::hangUp() {
  if (connection_) connection_->invalidate();
}

void ServiceLink::awaitStarts() {
  if (startedNotice_.empty() || starts_.isValid()) return;
  starts_ = {startedNotice_, queue_, weakly(weak_from_this(), &ServiceLink::serviceStarted)};
  if (starts_.isValid()) return;
  linkLogger.logError("Looking for {} each second, because its notice cannot be awaited: {}", endpoint_.name,
                      notificationStatusDescription(starts_.status()));
}

void ServiceLink::serviceStarted() {
  // While the old connection stands, the call below opens nothing. The mark makes `ended` use the
  // timer, because the notice it would wait for has already come.
  if (state_ == State::open) state_ = State::outdated;
  connection();
}

void ServiceLink::ended(Failure reason) {
  using enum Failure;
  const bool needsNewStart = reason == noSuchService || reason == refused || reason == malformed;
  const bool awaitsNotice = needsNewStart && starts_.isValid() && state_ != State::outdated;
  // The state is closed before `lost` runs, so that handler can already get a new connection from
  // `connection`.
  state_ = State::closed;
  if (handlers_.lost) handlers_.lost(reason);
  if (awaitsNotice || startedNotice_.empty()) return;
  // A service that still runs posts no notice when it has room again, or after either side has hung up.
  nextAttempt_ = {reconnectionDelay, queue_, weakly(weak_from_this(), &ServiceLink::connection)};
}

}  // namespace platform::msgport
