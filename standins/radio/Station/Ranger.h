#pragma once

#include "platform/drvbus/RangingRecords.h"
#include "standins/radio/Station/Survey.h"

namespace standins::radio {

/// Measures the distance to the networks of the configuration that have one, with a single measurement each.
class Ranger final : public Survey {
 public:
  explicit Ranger(Chip& chip);

 private:
  std::int32_t startOrStop(const Call& call);
  void reportEnd() override;

  drvbus::morvane80211_ranging_done outcome_;
};

}  // namespace standins::radio
