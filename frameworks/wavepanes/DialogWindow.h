#pragma once

#include <functional>

#include "frameworks/wavepanes/Dialog.h"
#include "platform/base/UniqueFunction.h"
#include "platform/queue/SerialQueue.h"

namespace wavepanes {

/// The one window of the user's agent. A presenter draws it: a program of the same user that has connected to the
/// window's own socket. A dialog or question goes to the newest presenter. Without one, or when that one goes, it
/// counts as cancelled. Use the window on its queue; handlers run there too, and never inside one of these calls. A
/// handler gets only the actions that its dialog has, with the values that belong to them.
class DialogWindow {
 public:
  using ActionHandler = std::function<void(const Action&)>;
  /// Releasing it withdraws the question, whose handler then never runs.
  using PendingQuestion = std::shared_ptr<void>;

  /// `presenterArrived` runs when a presenter comes and there was none, and when one is left that can show what another
  /// had open as it went. Throws `std::system_error` if another agent of this user is running.
  explicit DialogWindow(const platform::SerialQueue& queue, std::function<void()> presenterArrived = [] {});

  bool hasPresenter() const;
  /// Replaces the displayed dialog, whose handler hears no more. After an action that closes the dialog, it is already
  /// closed when the handler runs.
  void show(Dialog dialog, ActionHandler onAction);
  /// The dialog's handler is not told.
  void close();
  /// Returns null if there is none.
  const Dialog* displayedDialog() const;

  // These do nothing unless the list of networks is displayed.
  void updateScanUI(bool isScanning);
  void updateWithScanResults(wavekit::DisplayedScanResults results);
  /// If the join dialog is displayed, it is accepted as if the user had typed the password. The presenter never sees
  /// it.
  void enterPasswordAndJoin(wavekit::Password password);

  /// Only so many questions can wait. One more is cancelled.
  [[nodiscard]] PendingQuestion ask(Question question, platform::UniqueFunction<void(const Action&)> onAnswer);

 private:
  class State;
  std::shared_ptr<State> state_;
};

}  // namespace wavepanes
