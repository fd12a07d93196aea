#pragma once

#include "standins/radio/Chip/Chip.h"
#include "standins/radio/Statistics/Catalogue.h"
#include "standins/radio/Statistics/TrafficModel.h"

namespace standins::radio {

class FennelDevice;
class Station;

/// Answers legend queries and samples for the channels of the catalogue. It has no timer: it catches up with the time
/// whenever a link changes or a sample is taken. The counters outlast a chip reset and start anew with the driver.
class Counters final : public Subject {
 public:
  Counters(Chip& chip, const Station& station, const FennelDevice& fennel);

  void linkChanged() override { catchUp(); }
  void conditionsChanged() override { catchUp(); }
  void resetBegan() override { ++readings_.resets; }
  void interfaceRemoved(Role role) override;

 private:
  /// A channel of the catalogue with what it has counted. A simple channel keeps nothing.
  struct Tally {
    const LegendItem& item;
    const StatisticsChannel& channel;
    struct Bin {
      double amount = 0;  ///< The microseconds in a state, or the hits of a bucket.
      std::uint64_t entries = 0;
    };
    std::vector<Bin> bins;
    std::optional<std::size_t> currentBin;
  };

  void startAnew();
  void catchUp();
  void readLinks();
  std::int32_t answerSample(Call& call);

  Chip& chip_;
  const Station& station_;
  const FennelDevice& fennel_;
  TrafficModel traffic_;
  Readings readings_;
  TimePoint readAt_;
  std::vector<Tally> tallies_;  ///< They are in the order of the channels' identifiers.
};

}  // namespace standins::radio
