#pragma once

#include "platform/drvbus/InterfaceRecords.h"
#include "standins/radio/Chip/Chip.h"

namespace standins::radio {

/// Answers the requests about the radio as a whole: its versions and capabilities, its power, its virtual interfaces,
/// its debug console and its reset.
class Housekeeping final : public Subject {
 public:
  explicit Housekeeping(Chip& chip);

  void interfaceRemoved(Role role) override;

 private:
  std::int32_t createInterface(Call& call);
  std::int32_t deleteInterface(std::span<const char> name);
  std::int32_t changeCompanion(Call& call);

  Chip& chip_;
  drvbus::morvane80211_userspace_p2p_options_t options_{};
};

}  // namespace standins::radio
