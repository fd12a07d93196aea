#pragma once

#include "platform/drvbus/NANEventRecords.h"
#include "standins/radio/Air/Frame.h"

// The NAN frames and attributes that the host reads, laid out as they would be on a real air.
namespace standins::radio {

struct BeaconContent {
  MasterRank rank;
  MasterRank anchorMaster;
  MACAddress clusterID{};
  std::uint64_t timestamp = 0;
  ByteView countryCode;
  std::span<const ServiceID> services;
};

/// What fits into the one element of a beacon beside its other attributes.
inline constexpr std::size_t mostServicesInBeacon = 37;
ByteString beaconBytes(const BeaconContent& content);

/// A service descriptor and its extension, which holds the service information.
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

/// The datapath extension attribute, with the IPv6 interface identifier of the side that takes the step.
ByteString datapathAttribute(const DatapathStep& step);

/// An event header with a tail behind it, and the length of that filled in.
template <drvbus::HeaderWithTail Header>
ByteString withTail(const Header& header, ByteView tail) {
  const auto length = static_cast<std::uint16_t>(tail.size());
  auto payload = copyOf(bytesOf(header).first(Header::tailOffset - sizeof length));
  append(payload, bytesOf(length));
  append(payload, tail);
  return payload;
}

/// The bytes in a service-information field; none when its length is more than its room.
std::optional<ByteString> infoOf(const drvbus::morvane80211_nan_service_info& field);

}  // namespace standins::radio
