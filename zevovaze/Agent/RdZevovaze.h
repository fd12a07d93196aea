#pragma once

#include "zevovaze/Agent/PowerChanges.h"
#include "zevovaze/Agent/RadioEvents.h"
#include "zevovaze/Agent/Subjects.h"
#include "zevovaze/Agent/UIService.h"

namespace zevovaze {

/// The user's agent: its subjects, and the sources of requests and events that drive them. Make and use it on `queue`.
class RdZevovaze {
 public:
  /// Throws `std::system_error` if another agent of this user is running.
  RdZevovaze(const SerialQueue& queue, bool isRescueimage);

  void activate();
  /// Answers the pending join and withdraws the banners, which would outlive the program. `done` runs on another queue
  /// once the cloud's and the credential store have all that was meant for them, which takes long if the radio daemon
  /// hangs.
  void invalidate(Task done);

 private:
  void startCloudSync();

  Subjects subjects_;
  RadioEvents radioEvents_{subjects_};
  std::optional<PowerChanges> powerChanges_;
  UIService uiService_{subjects_};
};

}  // namespace zevovaze
