#pragma once

#include "PeerFabric/NAN/NANReasonCode.h"
#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANAvailability/NANScheduleEntry.h"

namespace peerlink::NANAttribute {

/// The new schedule of a multicast service group (NMSG) and when it takes effect.
struct MulticastScheduleChange {
  static constexpr auto attributeType = AttributeType::multicastScheduleChange;

  /// The daemon tests none of these bits, so none has a name.
  enum class Control : std::uint16_t {};

  std::uint64_t nmsgID{};
  std::uint64_t scheduleChangeTIme{};
  BitSet<Control> control;
  NANReasonCode reason{};
  std::vector<NANScheduleEntry> multicastScheduleChangeEntries;

  bool operator==(const MulticastScheduleChange&) const = default;
};
BOOST_DESCRIBE_STRUCT(MulticastScheduleChange, (),
                      (nmsgID, scheduleChangeTIme, control, reason, multicastScheduleChangeEntries))

}  // namespace peerlink::NANAttribute
