#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/drvbus/CountertapRecords.h"

/// Countertap reads the statistics that drivers publish. `Legend.h` finds the channels, a `Subscription` samples them,
/// and `platform/drvbus/CountertapRecords.h` says what the driver's side is.
namespace platform::countertap {

using drvbus::statistics::Format;
using drvbus::statistics::Unit;

/// One run of a driver. A driver that has been restarted has the same name and another identifier.
struct DriverIdentity {
  std::uint64_t entryID = 0;
  std::string name;

  bool operator==(const DriverIdentity&) const = default;
};

/// A statistics channel as its driver's legend describes it.
struct Channel {
  struct Bucket {
    std::int64_t lower = 0;
    std::int64_t upper = 0;

    bool operator==(const Bucket&) const = default;
  };

  DriverIdentity driver;
  std::uint64_t id = 0;  ///< Unique within the driver.
  std::string group;     ///< Empty when the legend names none, as is the subgroup.
  std::string subgroup;
  std::string name;
  Format format = Format::simple;
  Unit unit = Unit::none;
  std::string unitLabel;
  std::vector<std::string> states;  ///< Only a state channel has these.
  std::vector<Bucket> buckets;      ///< Only a histogram has these.

  /// How many words the channel has in a sample.
  std::size_t wordCount() const { return format == Format::simple ? 1 : 2 * states.size() + buckets.size(); }

  bool operator==(const Channel&) const = default;
};

}  // namespace platform::countertap
