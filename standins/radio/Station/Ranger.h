#pragma once

#include "platform/drvbus/RangingRecords.h"
#include "standins/radio/Chip/Chip.h"
#include "standins/radio/Station/FetchedResults.h"

namespace standins::radio {

/// Measures the distance to the networks of the configuration that have one, with a single measurement each. One run
/// goes on at a time. The reader that has asked for it fetches its results after it has ended.
class Ranger final : public Subject {
 public:
  explicit Ranger(Chip& chip);

  void interfaceRemoved(Role role) override { results_.interfaceRemoved(role); }
  void clientRemoved(ClientID client) override { results_.remove(client); }

 private:
  std::int32_t startOrStop(const Call& call);
  void finish(drvbus::RangingStatus status);

  Chip& chip_;
  std::uint32_t peerCount_ = 0;
  FetchedResults results_;
};

}  // namespace standins::radio
