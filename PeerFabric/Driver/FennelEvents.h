#pragma once

#include "PeerFabric/Channels/ChannelSequence.h"
#include "PeerFabric/DNSRecords/DNSRecords.h"
#include "PeerFabric/Fennel/FennelActionFrame.h"
#include "PeerFabric/FennelStatistics/LowLatencyStatistics.h"
#include "PeerFabric/FennelStatistics/TrafficRegistrationStatistics.h"
#include "PeerFabric/FennelStatistics/VidcastStatistics.h"

namespace peerlink {

// What the driver reports about the Fennel link.

struct FennelRealtimeModeEvent {
  static constexpr std::string_view name = "realtimeMode";

  bool hasStarted = false;

  bool operator==(const FennelRealtimeModeEvent&) const = default;
  std::string description() const;
};

struct FennelActionFrameEvent {
  static constexpr std::string_view name = "FennelActionFrame";

  FennelActionFrame::Frame frame;
  FennelActionFrame::Header header;

  bool operator==(const FennelActionFrameEvent&) const = default;
  std::string description() const;
};

struct FennelChannelSequenceEvent {
  static constexpr std::string_view name = "updatedChannelSequence";

  ChannelSequence sequence;

  bool operator==(const FennelChannelSequenceEvent&) const = default;
  std::string description() const;
};

struct FennelVidcastStatisticsEvent {
  static constexpr std::string_view name = "updatedVidcastStatistics";

  FennelStatistics::VidcastStatistics statistics;

  bool operator==(const FennelVidcastStatisticsEvent&) const = default;
};

struct FennelLowLatencyStatisticsEvent {
  static constexpr std::string_view name = "updatedLowLatencyStatistics";

  FennelStatistics::LowLatencyStatistics statistics;

  bool operator==(const FennelLowLatencyStatisticsEvent&) const = default;
};

/// Supports coexistence with a Thread radio in the 2.4 GHz band. Both bytes go to clients unchanged.
struct FennelThreadCoexistenceEvent {
  std::uint8_t channelSequenceWith2GHz = 0;
  std::uint8_t realTimeTrafficStarted = 0;

  bool operator==(const FennelThreadCoexistenceEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(FennelThreadCoexistenceEvent, (), (channelSequenceWith2GHz, realTimeTrafficStarted))

struct FennelSoftAPChannelChangedEvent {
  bool enabled = false;
  Channel channel;

  bool operator==(const FennelSoftAPChannelChangedEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(FennelSoftAPChannelChangedEvent, (), (enabled, channel))

/// The driver suspects that the registration of a service has leaked.
struct FennelSoftErrorReport {
  DNSRecords::Identifier service;
  std::uint32_t anomalyBitmap = 0;
  bool wantsProblemReport = false;  ///< The Fennel interface decides this.

  bool operator==(const FennelSoftErrorReport&) const = default;
};
BOOST_DESCRIBE_STRUCT(FennelSoftErrorReport, (), (service, anomalyBitmap, wantsProblemReport))

struct FennelLostPeerEvent {
  static constexpr std::string_view name = "lostPeer";

  WiFiAddress address;

  bool operator==(const FennelLostPeerEvent&) const = default;
  std::string description() const;
};

struct FennelFailureEvent {
  static constexpr std::string_view name = "Failure";

  FennelStatistics::Failure failure;

  bool operator==(const FennelFailureEvent&) const = default;
};

struct FennelUpdatedStateEvent {
  static constexpr std::string_view name = "updatedState";

  bool operator==(const FennelUpdatedStateEvent&) const = default;
};

struct FennelUpdatedStatisticsEvent {
  static constexpr std::string_view name = "updatedStatistics";

  bool operator==(const FennelUpdatedStatisticsEvent&) const = default;
};

using FennelEvent =
    std::variant<FennelRealtimeModeEvent, FennelActionFrameEvent, FennelChannelSequenceEvent,
                 FennelVidcastStatisticsEvent, FennelLowLatencyStatisticsEvent, FennelThreadCoexistenceEvent,
                 FennelSoftAPChannelChangedEvent, FennelSoftErrorReport, FennelLostPeerEvent, FennelFailureEvent,
                 FennelUpdatedStateEvent, FennelUpdatedStatisticsEvent>;

}  // namespace peerlink
