#pragma once

#include "zevovaze/Joining/Join.h"

namespace zevovaze {

class Dialogs;
class UIState;

/// Holds the one pending join. A newer join cancels the older one.
class PendingJoin {
 public:
  PendingJoin(const Context& context, UIState& uiState, Dialogs& dialogs);

  /// Returns null if no join is pending.
  std::shared_ptr<Join> get() const { return pending_; }

  /// Begins the join of a UI client or of the radio daemon, whose right to join has been checked.
  std::shared_ptr<Join> begin(JoinDetails details, Completion done);
  /// Begins a join from one of the agent's own dialogs or banners. If only an administrator may join and the user is
  /// none, `done` gets that status, the pending join goes on, and the result is null.
  std::shared_ptr<Join> beginOwn(JoinDetails details, Completion done = {});
  void cancel();

  /// Runs `task` when the pending join has succeeded and been answered. A later call replaces it.
  void afterSuccess(Task task) { afterSuccess_ = std::move(task); }

 private:
  const Context& context_;
  UIState& uiState_;
  Dialogs& dialogs_;
  std::shared_ptr<Join> pending_;
  Task afterSuccess_;
};

/// Records in the usage trace which program has asked for a join.
void logJoinPath(const std::string& processName);

}  // namespace zevovaze
