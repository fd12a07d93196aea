#pragma once

#include "PeerFabric/Addresses/InterfaceIdentifier.h"
#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Bytes/BitSet.h"
#include "PeerFabric/NAN/NANReasonCode.h"
#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANService/NANDatapathTypes.h"
#include "PeerFabric/NANService/NANServiceInfo.h"

namespace peerlink::NANAttribute {

BOOST_DEFINE_FIXED_ENUM_CLASS(DatapathStep, std::uint8_t, request, response, confirm, securityInstall, terminate)

/// The NDP attribute: one step of the handshake that sets up or ends a NAN data path (NDP).
struct Datapath {
  static constexpr auto attributeType = NANAttribute::AttributeType::datapath;

  using AttributeType = DatapathStep;
  using Status = NANDatapath::Status;

  enum class Control : std::uint8_t {
    confirmRequired = 0x01,
    securityPresent = 0x04,
    publishIDPresent = 0x08,
    responderInterfaceAddressPresent = 0x10,
    serviceInfoPresent = 0x20,  ///< Means nothing in a `DatapathExtension`.
  };

  std::uint8_t dialogToken{};
  SplitBitEnum<AttributeType, Status> typeAndStatus;
  NANReasonCode reason{};
  WiFiAddress initiatorDatapathInterfaceAddress;
  std::uint8_t datapathID{};
  BitSet<Control> control;
  std::optional<std::uint8_t> publishID;
  std::optional<WiFiAddress> responderDatapathInterfaceAddress;
  std::optional<NANServiceInfo> serviceInfo;

  static Datapath read(BinaryDecoder& in);
  bool operator==(const Datapath&) const = default;
};
BOOST_DESCRIBE_STRUCT(Datapath, (),
                      (dialogToken, typeAndStatus, reason, initiatorDatapathInterfaceAddress, datapathID, control,
                       publishID, responderDatapathInterfaceAddress, serviceInfo))

/// The NDP extension (NDPE) attribute: the newer form, which can also carry the sender's IPv6 link-local address.
struct DatapathExtension : Datapath {
  static constexpr auto attributeType = NANAttribute::AttributeType::datapathExtension;

  /// The types of the TLVs that follow the fixed fields. If a type occurs twice, the last one counts.
  enum class ServiceInfoType : std::uint8_t { ipv6LinkLocal = 0, serviceInfo = 1 };

  std::optional<InterfaceIdentifier> interfaceIdentifier;

  static DatapathExtension read(BinaryDecoder& in);
  bool operator==(const DatapathExtension&) const = default;
};
BOOST_DESCRIBE_STRUCT(DatapathExtension, (Datapath), (interfaceIdentifier))

}  // namespace peerlink::NANAttribute
