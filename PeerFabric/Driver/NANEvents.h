#pragma once

#include "PeerFabric/Channels/RSSI.h"
#include "PeerFabric/Driver/NANEventMetricsMetrics.h"
#include "PeerFabric/NAN/NANRole.h"
#include "PeerFabric/NANAttribute/Attribute.h"
#include "PeerFabric/NANFrames/NANActionFrame.h"
#include "PeerFabric/NANFrames/NANBeacon.h"
#include "PeerFabric/NANService/NANDatapathTypes.h"
#include "frameworks/hopkit/WiFiAwareTerminationReason.h"

namespace peerlink {

// What the driver reports about the NAN link. A management address is that of a device's NAN management interface
// (NMI), and a data address that of its NAN data interface (NDI). A `datapathID` is the ID that the initiator chose for
// the NAN data path (NDP).

BOOST_DEFINE_ENUM_CLASS(NANTransferCompleteStatus, success, timedOut, dropped, retriesExceeded)

struct NANClusterChangeEvent {
  WiFiAddress clusterID;

  bool operator==(const NANClusterChangeEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANClusterChangeEvent, (), (clusterID))

struct NANRoleChangeEvent {
  NANRole role{};
  std::int64_t hopCountToAnchorMaster = 0;

  bool operator==(const NANRoleChangeEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANRoleChangeEvent, (), (role, hopCountToAnchorMaster))

/// A peer's publish matched a subscribe of ours.
struct NANDiscoveryResultEvent {
  std::uint8_t subscribeID = 0;
  std::uint8_t publishID = 0;
  WiFiAddress publisherAddress;
  RSSI rssi;
  NANAttribute::List attributes;

  bool operator==(const NANDiscoveryResultEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDiscoveryResultEvent, (), (subscribeID, publishID, publisherAddress, rssi, attributes))

/// A publish of ours answered a peer's subscribe.
struct NANPublishRepliedEvent {
  std::uint8_t publishID = 0;
  std::uint8_t subscribeID = 0;
  WiFiAddress subscriberAddress;
  RSSI rssi;
  NANAttribute::List attributes;

  bool operator==(const NANPublishRepliedEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANPublishRepliedEvent, (), (publishID, subscribeID, subscriberAddress, rssi, attributes))

struct NANDataManagementFrameTransferCompleteEvent {
  std::uint8_t datapathID = 0;
  WiFiAddress initiatorDataAddress;
  NANManagementFrameType frameType;
  NANTransferCompleteStatus status{};

  bool operator==(const NANDataManagementFrameTransferCompleteEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDataManagementFrameTransferCompleteEvent, (),
                      (datapathID, initiatorDataAddress, frameType, status))

struct NANDataRequestReceivedEvent {
  std::uint8_t datapathID = 0;
  std::uint8_t publishID = 0;
  WiFiAddress initiatorManagementAddress;
  WiFiAddress initiatorDataAddress;
  NANAttribute::List attributes;

  bool operator==(const NANDataRequestReceivedEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDataRequestReceivedEvent, (),
                      (datapathID, publishID, initiatorManagementAddress, initiatorDataAddress, attributes))

struct NANDataResponseReceivedEvent {
  std::uint8_t datapathID = 0;
  std::uint8_t publishID = 0;
  WiFiAddress initiatorDataAddress;
  WiFiAddress responderDataAddress;
  WiFiAddress responderManagementAddress;
  NANAttribute::List attributes;

  bool operator==(const NANDataResponseReceivedEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDataResponseReceivedEvent, (),
                      (datapathID, publishID, initiatorDataAddress, responderDataAddress, responderManagementAddress,
                       attributes))

struct NANDataConfirmReceivedEvent {
  std::uint8_t datapathID = 0;
  NANDatapath::Status status{};
  WiFiAddress initiatorDataAddress;
  WiFiAddress initiatorManagementAddress;
  NANAttribute::List attributes;

  bool operator==(const NANDataConfirmReceivedEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDataConfirmReceivedEvent, (),
                      (datapathID, status, initiatorDataAddress, initiatorManagementAddress, attributes))

struct NANDataEstablishedEvent {
  std::uint8_t datapathID = 0;
  WiFiAddress initiatorDataAddress;
  NANDatapath::DatapathType type{};
  WiFiAddress responderDataAddress;

  bool operator==(const NANDataEstablishedEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDataEstablishedEvent, (), (datapathID, initiatorDataAddress, type, responderDataAddress))

struct NANDataTerminationEvent {
  std::uint8_t datapathID = 0;
  WiFiAddress initiatorDataAddress;
  NANDatapath::DatapathType type{};
  hopkit::WiFiAwareTerminationReason reason{};

  bool operator==(const NANDataTerminationEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDataTerminationEvent, (), (datapathID, initiatorDataAddress, type, reason))

/// The driver needs the daemon's help, such as a key or an NDI, for the next step of a datapath's handshake.
struct NANDataHostAssistRequest {
  enum class Reason {
    noCRB,
    ndcAvailabilityMismatch,
    immutableAvailabilityMismatch,
    rangingAvailabilityMismatch,
    qosNotSatisfied,
    ndiMissing,
    peerCacheFull,
    pmkMissing,
    ndiAndPMKMissing,
    unknown
  };
  BOOST_DESCRIBE_NESTED_ENUM(Reason, noCRB, ndcAvailabilityMismatch, immutableAvailabilityMismatch,
                             rangingAvailabilityMismatch, qosNotSatisfied, ndiMissing, peerCacheFull, pmkMissing,
                             ndiAndPMKMissing, unknown)

  std::uint8_t datapathID = 0;
  std::uint8_t publishID = 0;
  WiFiAddress initiatorManagementAddress;
  WiFiAddress initiatorDataAddress;
  std::optional<NANManagementFrameType> frameType;
  Reason reason = Reason::unknown;

  bool operator==(const NANDataHostAssistRequest&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDataHostAssistRequest, (),
                      (datapathID, publishID, initiatorManagementAddress, initiatorDataAddress, frameType, reason))

struct NANSubscribeTerminatedEvent {
  std::uint8_t subscribeID = 0;
  hopkit::WiFiAwareTerminationReason reason{};

  bool operator==(const NANSubscribeTerminatedEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANSubscribeTerminatedEvent, (), (subscribeID, reason))

struct NANPublishTerminatedEvent {
  std::uint8_t publishID = 0;
  hopkit::WiFiAwareTerminationReason reason{};

  bool operator==(const NANPublishTerminatedEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANPublishTerminatedEvent, (), (publishID, reason))

/// A follow-up arrived: a service discovery frame (SDF) that one instance sends to one instance of a peer.
struct NANFollowUpReceivedEvent {
  std::uint8_t localInstanceID = 0;
  std::uint8_t peerInstanceID = 0;
  WiFiAddress peerAddress;
  RSSI rssi;
  NANAttribute::List attributes;

  /// Decodes the message whatever protocol type it names. If the follow-up has a service descriptor extension attribute
  /// (SDEA), only the service info in that attribute counts.
  std::optional<NANGenericServiceProtocol> genericServiceProtocol() const;

  bool operator==(const NANFollowUpReceivedEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANFollowUpReceivedEvent, (), (localInstanceID, peerInstanceID, peerAddress, rssi, attributes))

struct NANFollowUpTransferCompleteEvent {
  std::uint8_t localInstanceID = 0;
  std::uint8_t peerInstanceID = 0;
  WiFiAddress peerAddress;
  NANTransferCompleteStatus status{};

  bool operator==(const NANFollowUpTransferCompleteEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANFollowUpTransferCompleteEvent, (), (localInstanceID, peerInstanceID, peerAddress, status))

/// The outcome of an out-of-band (OOB) action frame, which is sent outside the discovery windows.
struct NANOOBActionFrameTrasmitStatus {
  enum class Result { success, noAcknowledgement, expired, disabled, unknown };
  BOOST_DESCRIBE_NESTED_ENUM(Result, success, noAcknowledgement, expired, disabled, unknown)
  enum class Reason { bitmapSchedule, timeout, disabled, unknown };
  BOOST_DESCRIBE_NESTED_ENUM(Reason, bitmapSchedule, timeout, disabled, unknown)

  std::uint16_t token = 0;
  Result result = Result::unknown;
  Reason reason = Reason::unknown;

  bool operator==(const NANOOBActionFrameTrasmitStatus&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANOOBActionFrameTrasmitStatus, (), (token, result, reason))

struct NANOOBActionFrameReceivedEvent {
  WiFiAddress peerAddress;
  WiFiAddress localAddress;
  NANActionFrame actionFrame;

  bool operator==(const NANOOBActionFrameReceivedEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANOOBActionFrameReceivedEvent, (), (peerAddress, localAddress, actionFrame))

/// A discovery window (DW) begins: the short period in which the whole cluster is awake on the discovery channel.
struct NANDiscoveryWindowStartEvent {
  std::int64_t index = 0;

  bool operator==(const NANDiscoveryWindowStartEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDiscoveryWindowStartEvent, (), (index))

struct NANBeaconEvent {
  static constexpr std::string_view name = "NANBeacon";

  NANBeacon beacon;
  NANBeacon::Metadata metadata;

  bool operator==(const NANBeaconEvent&) const = default;
  std::string description() const;
};

struct NANPreferredChannelsEvent {
  static constexpr std::string_view name = "Array<Channel>";

  std::vector<Channel> channels;

  bool operator==(const NANPreferredChannelsEvent&) const = default;
  std::string description() const;
};

using NANEvent =
    std::variant<NANClusterChangeEvent, NANRoleChangeEvent, NANDiscoveryResultEvent, NANPublishRepliedEvent,
                 NANDataManagementFrameTransferCompleteEvent, NANDataRequestReceivedEvent, NANDataResponseReceivedEvent,
                 NANDataConfirmReceivedEvent, NANDataEstablishedEvent, NANDataTerminationEvent,
                 NANDataHostAssistRequest, NANSubscribeTerminatedEvent, NANPublishTerminatedEvent,
                 NANFollowUpReceivedEvent, NANFollowUpTransferCompleteEvent, NANOOBActionFrameTrasmitStatus,
                 NANOOBActionFrameReceivedEvent, NANDiscoveryWindowStartEvent, NANBeaconEvent, NANEventMetricsMetrics,
                 NANPreferredChannelsEvent>;

/// The attributes that a peer sent. The list is borrowed from the event.
struct NANPeerAttributes {
  WiFiAddress managementAddress;
  const NANAttribute::List& attributes;
};

/// None for an event that carries no attributes.
std::optional<NANPeerAttributes> peerAttributes(const NANEvent& event);

}  // namespace peerlink
