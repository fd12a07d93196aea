#pragma once

#include "PeerFabric/NANService/NANGenericServiceProtocol.h"

namespace peerlink {

/// The block of service-specific information in a discovery or datapath frame: the Wi-Fi Alliance OUI, a protocol type
/// and a payload. The attribute or driver request around it gives its length.
struct NANServiceInfo {
  enum class ServiceProtocolType : std::uint8_t { reserved = 0, sonar = 1, generic = 2 };

  ServiceProtocolType type = ServiceProtocolType::reserved;
  ByteString data;

  static NANServiceInfo fromGenericServiceProtocol(const NANGenericServiceProtocol& info,
                                                   NANGenericServiceProtocol::AttributeFilter filter);

  /// Reads to the end and needs at least one byte. A block with another OUI or an unknown type is kept whole, as
  /// `reserved`.
  static NANServiceInfo read(BinaryDecoder& in);
  /// Gives none when there is no payload, in which case no block is sent.
  std::optional<ByteString> encoded() const;

  /// None when the payload is of another protocol or is cut short.
  std::optional<NANGenericServiceProtocol> genericServiceProtocol(bool withCustomAttributes = true) const;

  std::string description() const;  ///< "Generic Service 12 bytes"
  bool operator==(const NANServiceInfo&) const = default;
};

inline constexpr Case<NANServiceInfo::ServiceProtocolType> serviceProtocolTypeCases[] = {
    {NANServiceInfo::ServiceProtocolType::reserved, "Reserved"},
    {NANServiceInfo::ServiceProtocolType::sonar, "Sonar"},
    {NANServiceInfo::ServiceProtocolType::generic, "Generic Service"},
};
constexpr auto& cases(NANServiceInfo::ServiceProtocolType) { return serviceProtocolTypeCases; }

}  // namespace peerlink
