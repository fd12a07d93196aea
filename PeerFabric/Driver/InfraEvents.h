#pragma once

#include "PeerFabric/Addresses/IPAddress.h"
#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Channels/ChannelInformation.h"
#include "PeerFabric/IEEE80211/IEEE80211StatusAndReason.h"

namespace peerlink {

// What the driver reports about the infrastructure connection, with which the peer-to-peer links share the radio.

struct InfraScanStartEvent {
  std::vector<Channel> channelList2_4GHzRadio;
  std::vector<Channel> channelList5GHzRadio;

  bool operator==(const InfraScanStartEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(InfraScanStartEvent, (), (channelList2_4GHzRadio, channelList5GHzRadio))

struct InfraScanCompleteEvent {
  std::uint8_t scanStatus = 0;

  bool operator==(const InfraScanCompleteEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(InfraScanCompleteEvent, (), (scanStatus))

struct InfraAssociationStartEvent {
  ChannelInformation channelInformation;

  bool operator==(const InfraAssociationStartEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(InfraAssociationStartEvent, (), (channelInformation))

struct InfraAssociationJoinStatus {
  /// How far the join got with one access point. A stage that was not reported is absent.
  struct SubstateInformation {
    WiFiAddress bssid;
    std::optional<IEEE80211StatusAndReason> authorizationStatus;
    std::optional<IEEE80211StatusAndReason> associationStatus;
    std::optional<IEEE80211StatusAndReason> setSSIDStatus;
    std::optional<IEEE80211StatusAndReason> supplicantEventStatus;

    bool operator==(const SubstateInformation&) const = default;
  };

  WiFiAddress joinAddress;
  std::uint32_t returnValue = 0;
  std::uint32_t ieeeStatus = 0;
  std::vector<SubstateInformation> substateInformation;
  std::uint32_t extensionReturnValue = 0;

  bool operator==(const InfraAssociationJoinStatus&) const = default;
};
BOOST_DESCRIBE_STRUCT(InfraAssociationJoinStatus, (),
                      (joinAddress, returnValue, ieeeStatus, substateInformation, extensionReturnValue))
BOOST_DESCRIBE_STRUCT(InfraAssociationJoinStatus::SubstateInformation, (),
                      (bssid, authorizationStatus, associationStatus, setSSIDStatus, supplicantEventStatus))

/// The network has been joined and is ready for traffic.
struct InfraAssociationReadyEvent {
  std::uint16_t status = 0;
  std::optional<std::variant<IPv4Address, IPv6Address>> ipAddress;

  bool operator==(const InfraAssociationReadyEvent&) const = default;
};
BOOST_DESCRIBE_STRUCT(InfraAssociationReadyEvent, (), (status, ipAddress))

struct InfraAssociationStatusEvent {
  static constexpr std::string_view name = "Association Status";

  IEEE80211StatusAndReason outcome;

  bool operator==(const InfraAssociationStatusEvent&) const = default;
  std::string description() const { return fmt::format("{} {}", name, outcome); }
};

struct InfraAuthenticationStatusEvent {
  static constexpr std::string_view name = "Authentication Status";

  IEEE80211StatusAndReason outcome;

  bool operator==(const InfraAuthenticationStatusEvent&) const = default;
  std::string description() const { return fmt::format("{} {}", name, outcome); }
};

struct InfraUpdatedChannelEvent {
  static constexpr std::string_view name = "ChannelInformation";

  ChannelInformation channel;

  bool operator==(const InfraUpdatedChannelEvent&) const = default;
  std::string description() const { return channel.description(); }
};

using InfraEvent = std::variant<InfraScanStartEvent, InfraScanCompleteEvent, InfraAssociationStartEvent,
                                InfraAssociationJoinStatus, InfraAssociationReadyEvent, InfraAssociationStatusEvent,
                                InfraAuthenticationStatusEvent, InfraUpdatedChannelEvent>;

}  // namespace peerlink
