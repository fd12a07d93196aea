#pragma once

#include "platform/desktop/PowerEvents.h"

namespace zevovaze {

struct Subjects;

/// Tells the subjects that the machine or its display goes to sleep or wakes.
class PowerChanges {
 public:
  explicit PowerChanges(Subjects& subjects);

 private:
  void capabilitiesChanged(platform::PowerCapabilities capabilities);
  void systemWillSleep();
  void displayWillSleep();

  Subjects& subjects_;
  const platform::PowerEvents events_;
};

}  // namespace zevovaze
