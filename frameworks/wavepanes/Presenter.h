#pragma once

#include "frameworks/wavepanes/PresenterMsgport.h"
#include "platform/queue/SerialQueue.h"

namespace platform::msgport {
class Connection;
}

namespace wavepanes {

/// Makes a program the one that draws the dialogs of its user's agent, for as long as this object exists. What is still
/// open at its end counts as cancelled. The events and both handlers run on the given queue, on which the object must
/// also be destroyed; none is called after that.
///
///     Presenter presenter{queue, screen, {.ended = [](Failure) { ... }}};  // `screen` implements `PresenterEvents`
///     presenter.perform(pane, {.kind = Action::Kind::accept});
class Presenter {
 public:
  /// Each handler may be left out.
  struct Handlers {
    platform::UniqueFunction<void()> started;
    /// The agent is not running, or has gone.
    platform::UniqueFunction<void(platform::msgport::Failure)> ended;
  };

  Presenter(const platform::SerialQueue& queue, std::shared_ptr<PresenterEvents> events, Handlers handlers = {});
  Presenter(const Presenter&) = delete;
  ~Presenter();

  /// Tells the agent what the user has done. It ignores an action that comes too late, or that the dialog lacks.
  void perform(PaneID pane, Action action);

 private:
  const std::shared_ptr<Handlers> handlers_;
  const std::shared_ptr<platform::msgport::Connection> connection_;
};

}  // namespace wavepanes
