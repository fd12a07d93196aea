#pragma once

#include "platform/drvbus/RangingRecords.h"
#include "standins/radio/Chip/Chip.h"

namespace standins::radio {

/// Measures the distance to the networks of the configuration that have one, with a single measurement each. One run
/// goes on at a time, and its results can be read until the next.
class Ranger final : public Subject {
 public:
  explicit Ranger(Chip& chip);

  void interfaceRemoved(Role role) override;

 private:
  std::int32_t startOrStop(const Call& call);
  void finish(drvbus::RangingStatus status);
  ByteString results() const;

  Chip& chip_;
  Chip::Job end_;  ///< It is set while a run goes on.
  std::vector<MACAddress> peers_;
};

}  // namespace standins::radio
