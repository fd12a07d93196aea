#pragma once

#include "PeerFabric/Bytes/OUI.h"
#include "PeerFabric/Fennel/DataPathState.h"
#include "PeerFabric/Fennel/ElectionAttributes.h"
#include "PeerFabric/Fennel/ServiceAttributes.h"
#include "PeerFabric/Fennel/ServiceResponse.h"
#include "PeerFabric/Fennel/SynchronizationAttributes.h"
#include "PeerFabric/Fennel/Version.h"
#include "PeerFabric/IEEE80211/IEEE80211InformationElement.h"

/// The management frame that Fennel peers send each other. The chip builds ours; the daemon only reads those of others.
namespace peerlink::FennelActionFrame {

enum class ActionCategory : std::uint8_t { periodicSyncFrame = 127, masterIndication = 128 };
BOOST_DESCRIBE_ENUM(ActionCategory, periodicSyncFrame, masterIndication)

enum class OUISubtype : std::uint8_t { periodicSyncFrame = 0, masterIndication = 3 };
BOOST_DESCRIBE_ENUM(OUISubtype, periodicSyncFrame, masterIndication)

using EnhancedDataRateCapabilities = IEEE80211InformationElement::HighThroughputCapability;

struct FennelAttribute {
  std::variant<SSTHRequest, ServiceRequest, ServiceResponse, SynchronizationParameter, DeprecatedElectionParameter,
               ServiceParameter, EnhancedDataRateCapabilities, DataPathState, Arpa, IEEE80211InformationElement,
               FennelChannelSequenceParameter, SyncTreePath, Version, PeerMACAddressListBloomFilter, NANSynchronization,
               ElectionParameter, RealtimeGroup, PreferredChannels>
      payload;

  /// Consumes the whole element even when it throws `incorrectType`. Bytes that follow the payload are ignored.
  static FennelAttribute read(BinaryDecoder& in);
  bool operator==(const FennelAttribute&) const = default;
};
BOOST_DESCRIBE_STRUCT(FennelAttribute, (), (payload))

struct Frame {
  ActionCategory category = ActionCategory::periodicSyncFrame;
  OUI oui;
  std::uint8_t ouiType = 0;
  FennelVersion version;
  OUISubtype ouiSubtype = OUISubtype::periodicSyncFrame;  ///< Need not agree with `category`.
  std::uint8_t flags = 0;
  std::uint32_t phyTransmissionTime = 0;
  std::uint32_t targetTransmissionTime = 0;
  std::vector<FennelAttribute> attributes;

  /// Reads to the end. An attribute with an unknown type or code is skipped, and a truncated one fails the frame.
  static Frame read(BinaryDecoder& in);
  bool operator==(const Frame&) const = default;
};
BOOST_DESCRIBE_STRUCT(Frame, (),
                      (category, oui, ouiType, version, ouiSubtype, flags, phyTransmissionTime, targetTransmissionTime,
                       attributes))

/// The receive header that the driver puts in front of a frame.
struct Header {
  WiFiAddress macAddress;  ///< The sender's address.
  WiFiAddress bssid;
  ChannelInformation channel;
  std::uint32_t flags = 0;
  TimeInterval dwellTime;
  TimeInterval lifetime;
  std::uint32_t token = 0;
  std::uint32_t rate = 0;
  std::int32_t rssi = 0;
  std::uint32_t mactime = 0;
  std::uint64_t tsf = 0;
  std::uint32_t chainRSSIPresent = 0;
  std::array<std::int8_t, 4> chainRSSI{};

  /// Reads the driver's `morvane80211_act_frm_hdr`.
  static Header read(BinaryDecoder& in);
  bool operator==(const Header&) const = default;
};
BOOST_DESCRIBE_STRUCT(Header, (),
                      (macAddress, bssid, channel, flags, dwellTime, lifetime, token, rate, rssi, mactime, tsf,
                       chainRSSIPresent, chainRSSI))

}  // namespace peerlink::FennelActionFrame
