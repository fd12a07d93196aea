#pragma once

#include <cstdint>

namespace radiostat {

/// A family of messages and the sink that takes them. One client at a time holds a group. A client may send any
/// number, so a value need not be one of the cases.
enum class GroupType : std::int64_t {
  none = 0,
  metricsService = 1,
  locationReporter = 2,
  networkActivity = 3,
  datapathDiagnostics = 4,
  radiostat = 5,  ///< Metrics made of a name and values, which have no template.
};

/// The log shows a group as its number.
constexpr std::int64_t numberOf(GroupType group) { return static_cast<std::int64_t>(group); }

}  // namespace radiostat
