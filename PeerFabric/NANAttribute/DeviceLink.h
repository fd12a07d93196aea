#pragma once

#include "PeerFabric/NANAttribute/Datapath.h"
#include "PeerFabric/NANAvailability/NANScheduleEntry.h"

namespace peerlink::NANAttribute {

/// One step of the handshake in which two devices set up a NAN device link (NDL), the schedule that their datapaths
/// share.
struct DeviceLink {
  static constexpr auto attributeType = NANAttribute::AttributeType::deviceLink;

  using AttributeType = Datapath::AttributeType;
  using Status = Datapath::Status;

  enum class SetupReason : std::uint8_t { datapath, furtherServiceDiscoveryWithGAS };
  BOOST_DESCRIBE_NESTED_ENUM(SetupReason, datapath, furtherServiceDiscoveryWithGAS)

  enum class ControlFlag : std::uint8_t {
    peerIDPresent = 0x01,
    immutableSchedulePresent = 0x02,
    dataClusterPresent = 0x04,  ///< The frame also has an NDC attribute.
    qosPresent = 0x08,          ///< The frame also has an NDL QoS attribute.
    maximumIdlePeriodPresent = 0x10,
    pagingDeviceLink = 0x20,
  };

  struct Control : BitSet<ControlFlag> {
    using enum ControlFlag;

    std::optional<SetupReason> setupReason() const { return fromRaw<SetupReason>(bits<6, 2>(rawValue)); }
  };

  std::uint8_t dialogToken{};
  SplitBitEnum<AttributeType, Status> typeAndStatus;
  NANReasonCode reason{};
  Control control;
  std::optional<std::uint8_t> peerID;
  std::optional<NANTimeUnit> maximumIdlePeriod;
  std::vector<NANScheduleEntry> immutableScheduleEntries;

  static DeviceLink read(BinaryDecoder& in);
  bool operator==(const DeviceLink&) const = default;
};
BOOST_DESCRIBE_STRUCT(DeviceLink, (),
                      (dialogToken, typeAndStatus, reason, control, peerID, maximumIdlePeriod,
                       immutableScheduleEntries))

/// The NDL QoS attribute: the minimum that the sender requires of the link's schedule.
struct DeviceLinkQoS {
  static constexpr auto attributeType = AttributeType::deviceLinkQoS;

  std::uint8_t minimumTimeSlots{};
  std::uint16_t maximumLatency{};

  bool operator==(const DeviceLinkQoS&) const = default;
};
BOOST_DESCRIBE_STRUCT(DeviceLinkQoS, (), (minimumTimeSlots, maximumLatency))

}  // namespace peerlink::NANAttribute
