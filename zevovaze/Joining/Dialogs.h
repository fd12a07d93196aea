#pragma once

#include "frameworks/wavepanes/DialogWindow.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

class Join;
class PasswordSharing;
class Scanning;

/// Shows dialogs: those of a delegated join through the client that owns it, and all others in the agent's own window.
/// A join never waits for a dialog that is no longer there.
class Dialogs {
 public:
  using ActionHandler = wavepanes::DialogWindow::ActionHandler;

  Dialogs(Scanning& scanning, wavepanes::DialogWindow& window, PasswordSharing& sharing);

  /// Tells whether the user may be asked and somebody draws the dialogs. A join that the radio daemon has asked for
  /// needs nobody: it then ends as cancelled, or else the daemon would ask again and again.
  bool canAsk(const Join& join) const;
  /// Shows a dialog that the join waits for, which must be able to ask. An answer in the agent's window goes to
  /// `onAnswer`, while a client answers by a request.
  void ask(Join& join, const wavepanes::Dialog& dialog, ActionHandler onAnswer);
  /// Shows an error or information dialog, which outlasts the join.
  void tell(const Join& join, const wavepanes::Dialog& dialog);
  /// The dialog that the join waits for has been answered.
  void didAnswer();
  /// Takes back the dialog that the join waits for, if there is one.
  void withdraw();

  /// Shows a dialog that belongs to no join. If it replaces one that a join waits for, that join is cancelled.
  void show(wavepanes::Dialog dialog, ActionHandler onAction = {});
  /// Closes the agent's window. No join may be waiting for it.
  void close();
  bool isShowingAskToJoinUI() const;

 private:
  void display(wavepanes::Dialog dialog, ActionHandler onAction);
  void didReceiveSharedPassword(const Password& password) const;

  Scanning& scanning_;
  wavepanes::DialogWindow& window_;
  PasswordSharing& sharing_;
  std::shared_ptr<Join> waiting_;  ///< The join that waits for an answer.
};

}  // namespace zevovaze
