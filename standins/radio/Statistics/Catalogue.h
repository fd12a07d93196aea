#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/drvbus/CountertapRecords.h"

namespace standins::radio {

struct Readings;

/// Gives a channel's value. It is a member of `Readings` or a function of them.
using Source = std::function<double(const Readings&)>;

struct StatisticsChannel {
  /// A channel without a source measures what the virtual chip lacks, such as Bluetooth, and stays 0.
  StatisticsChannel(const char* name) : name{name} {}
  StatisticsChannel(std::string name, Source source, Source events = {})
      : name{std::move(name)}, source{std::move(source)}, events{std::move(events)} {}

  std::string name;
  Source source;  ///< It is the value of a simple channel, and selects the state or the bucket of the others.
  Source events;  ///< A histogram counts the growth of this counter.
};

/// A state or a bucket. It holds the values from `from` up to the next step's, and the first one also those below.
struct Step {
  double from = 0;
  std::string name;  ///< A bucket has none.
};

/// One item of the legend.
struct LegendItem {
  std::string group;
  std::string subgroup;
  std::vector<StatisticsChannel> channels;
  platform::drvbus::statistics::Format format = platform::drvbus::statistics::Format::simple;
  std::vector<Step> steps;
};

/// The one group that the log pipe publishes in place of the radio.
inline constexpr std::string_view logPipeGroup = "Logsnare";

/// All statistics channels of the radio. The names are those that readers expect, with their misspellings and blanks.
const std::vector<LegendItem>& statisticsCatalogue();

}  // namespace standins::radio
