#pragma once

#include "PeerFabric/NAN/NANTimeUnit.h"

namespace peerlink {

/// A reading of the timing synchronization function (TSF), the clock that a cluster shares.
struct NANTimeSynchronizationFunction {
  std::uint64_t value = 0;  ///< Microseconds.

  constexpr NANTimeSynchronizationFunction truncatedToDiscoveryWindow() const { return {value - value % window}; }
  constexpr NANTimeSynchronizationFunction schedulePeriodStart() const { return {value - value % period}; }
  /// The number of the discovery window within the schedule period, from 0 to 15.
  constexpr std::uint64_t discoveryWindowIndex() const { return value % period / window; }

  /// The low 32 bits, as beacons and the driver's log show a TSF.
  std::string description() const { return fmt::format("{:02x}", static_cast<std::uint32_t>(value)); }

  bool operator==(const NANTimeSynchronizationFunction&) const = default;

 private:
  static constexpr auto window = NANTimeUnit::discoveryWindowInterval.microseconds();
  static constexpr auto period = timeUnits(NANTimeUnit::defaultSchedulePeriod).microseconds();
};
BOOST_DESCRIBE_STRUCT(NANTimeSynchronizationFunction, (), (value))

}  // namespace peerlink
