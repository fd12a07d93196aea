/*
 * Ties a connection to the lifetime of a Presenter: the constructor opens it, sets its handler,
 * asks to present and only then resumes it, and the destructor invalidates it.
 */
#include "frameworks/wavepanes/Presenter.h"

#include "platform/msgport/Connection.h"

namespace wavepanes {

namespace msgport = platform::msgport;

Presenter::Presenter(const platform::SerialQueue& queue, std::shared_ptr<PresenterEvents> events, Handlers handlers)
    : handlers_{std::make_shared<Handlers>(std::move(handlers))},
      connection_{msgport::Connection::open(msgport::Endpoint::ofThisUser(windowServiceName), queue,
                                            msgport::ExportedObject::as<PresenterEvents>(std::move(events)))} {
  const auto ended = [](Handlers& handlers, msgport::Failure failure) {
    if (handlers.ended) handlers.ended(failure);
  };
  const auto answered = [](Handlers& handlers, msgport::Answer<std::monostate> answer) {
    if (handlers.started && std::holds_alternative<std::monostate>(answer)) handlers.started();
  };
  // Both callbacks hold the handlers weakly. Once the Presenter has gone, and handlers_ with it, a
  // late answer or failure finds nothing to call.
  connection_->setInvalidationHandler(platform::weakly(std::weak_ptr{handlers_}, ended));
  connection_->call<&WindowRequests::startPresenting>(platform::weakly(std::weak_ptr{handlers_}, answered));
  connection_->resume();
}

Presenter::~Presenter() { connection_->invalidate(); }

void Presenter::perform(PaneID pane, Action action) {
  connection_->call<&WindowRequests::perform>(pane, std::move(action));
}

}  // namespace wavepanes
