#pragma once

#include "platform/drvbus/NANEventRecords.h"
#include "standins/radio/Air/Frame.h"

// These functions write the NAN frames and attributes that the host reads, laid out as a real radio would receive them.
namespace standins::radio {

class Chip;
class Station;

/// What the NAN side of every virtual radio can do.
namespace hardware {
inline constexpr std::uint8_t chains = 2;  ///< It is the same for sending and receiving.
inline constexpr std::uint8_t vhtMode = 0x01;
inline constexpr std::uint8_t bothBands = 0x14;  ///< 2.4 and 5 GHz.
inline constexpr std::uint8_t channelSwitchMilliseconds = 5;
}  // namespace hardware

DeviceProfile ownProfile(const Chip& chip, const Station& station);
QualityOfService qosOf(const drvbus::morvane80211_nan_qos_requirements& record);

struct BeaconContent {
  MasterRank rank;
  MasterRank anchorMaster;
  MACAddress clusterID{};
  std::uint64_t timestamp = 0;
  ByteView countryCode;
  std::span<const ServiceID> services;
  DeviceProfile sender;
};

/// That many service IDs fit into a beacon's one NAN element beside its other attributes.
inline constexpr std::size_t mostServicesInBeacon = 33;
ByteString beaconBytes(const BeaconContent& content);

/// Writes a service descriptor attribute (SDA) and its extension (SDEA), which holds the service information.
ByteString serviceAttributes(const ServiceMessage& message);
ByteString followUpAttributes(const FollowUp& followUp);

struct DatapathStep {
  enum class Type : std::uint8_t { request, response, confirm };

  Type type{};
  drvbus::morvane80211_nan_dp_status status{};
  std::uint8_t reason = 0;
  std::uint8_t dialogToken = 0;
  std::uint8_t datapathID = 0;
  std::uint8_t publishID = 0;
  MACAddress initiatorDataAddress{};
  MACAddress responderDataAddress{};
  bool isSecure = false;
  ByteView info;
};

/// Writes the NDP extension attribute (NDPE), with the IPv6 interface identifier of the side that sends it.
ByteString datapathAttribute(const DatapathStep& step);

/// Writes what a datapath request or response says about its sender: the device capability attribute, a committed
/// availability map for each band on which it can be at the same time, and its infrastructure network.
ByteString deviceAttributes(const DeviceProfile& sender);

/// Returns an event header followed by `tail`, with the tail's length filled in.
template <drvbus::HeaderWithTail Header>
ByteString withTail(const Header& header, ByteView tail) {
  const auto length = static_cast<std::uint16_t>(tail.size());
  auto payload = copyOf(bytesOf(header).first(Header::tailOffset - sizeof length));
  append(payload, bytesOf(length));
  append(payload, tail);
  return payload;
}

/// Returns the bytes of a service-information field, or none if its length exceeds its capacity.
std::optional<ByteString> infoOf(const drvbus::morvane80211_nan_service_info& field);

}  // namespace standins::radio
