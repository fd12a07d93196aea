#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Channels/Channel.h"
#include "PeerFabric/Channels/CountryCode.h"
#include "PeerFabric/Fennel/UnicastMasterIndicationOptions.h"

namespace peerlink::FennelActionFrame {

/// The attribute in which the sender describes its own data path: its country, its infrastructure network, what it is
/// starting or stopping, and what it can do. Two flag words on the air say which parts are there.
struct DataPathState {
  std::optional<CountryCode> countryCode;
  std::optional<Channel> socialChannelMap;
  std::optional<WiFiAddress> infraBSSID;
  std::optional<Channel> infraChannel;
  std::optional<WiFiAddress> infraAddress;  ///< While Tandem runs, this is the SSID's hash.
  std::optional<std::string> infraSSID;     ///< Also absent when it is not UTF-8.
  std::optional<WiFiAddress> fennelAddress;
  std::optional<UnicastMasterIndicationOptions> unicastOptions;  ///< Also absent when it is unknown.
  bool unicastPeerCachingIndication = false;
  std::optional<std::uint16_t> portUniqueLogID;
  std::optional<std::uint32_t> rootLoopFreeCounter;
  bool supportsSimultaneousDualBand = false;
  bool supportsDFSProxy = false;
  std::optional<TimeInterval> fennelOnSince;
  std::optional<std::uint32_t> availabilityWindowSequenceNumber;
  std::optional<std::uint32_t> actionFrameUpdateCounter;

  static DataPathState read(BinaryDecoder& in);
  bool operator==(const DataPathState&) const = default;
};
BOOST_DESCRIBE_STRUCT(DataPathState, (),
                      (countryCode, socialChannelMap, infraBSSID, infraChannel, infraAddress, infraSSID, fennelAddress,
                       unicastOptions, unicastPeerCachingIndication, portUniqueLogID, rootLoopFreeCounter,
                       supportsSimultaneousDualBand, supportsDFSProxy, fennelOnSince, availabilityWindowSequenceNumber,
                       actionFrameUpdateCounter))

}  // namespace peerlink::FennelActionFrame
