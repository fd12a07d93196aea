/*
 * Value types for the attributes in which a device tells of its networks other than NAN. One is a
 * set of the supported kinds, and the rest come in pairs, an older and an extended struct for each
 * of four kinds. None has a `read` of its own: each gives its tag in `attributeType` and lists its
 * members with Boost.Describe for generic code. The extended WLAN and P2P structs borrow the role
 * enums of the older ones, which must therefore be declared before them.
 */
#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Bytes/BitSet.h"
#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANAvailability/DeprecatedNANAvailability.h"
#include "PeerFabric/NANAvailability/NonNANInformation.h"

namespace peerlink::NANAttribute {

/// The other kinds of network that the sender can take part in. The attributes below describe the networks that it is
/// in: the older ones give the time that is left for NAN, and the extended ones give channel and beacon timing.
struct ConnectionCapability {
  static constexpr auto attributeType = AttributeType::connectionCapability;

  // Each kind has its own bit, so they combine: infrastructure and mesh together are 0x0008 |
  // 0x0020 = 0x0028.
  enum class Network : std::uint16_t {
    directP2P = 0x0001,
    p2ps = 0x0002,
    tdls = 0x0004,
    wlanInfrastructure = 0x0008,
    ibss = 0x0010,
    mesh = 0x0020,
  };

  BitSet<Network> networks;

  bool operator==(const ConnectionCapability&) const = default;
};
// Code that walks the description sees just the members named here, in this order. A new field
// must be added here as well: the defaulted `==` picks it up by itself, but the description does
// not.
BOOST_DESCRIBE_STRUCT(ConnectionCapability, (), (networks))

struct WLANInfrastructure {
  static constexpr auto attributeType = AttributeType::wlanInfrastructure;

  // The roles are alternatives with the values 0 and 1, not bits, so the member is a plain enum. A
  // value-initialised role is `accessPoint`.
  enum class DeviceRole : std::uint8_t { accessPoint, station };
  BOOST_DESCRIBE_NESTED_ENUM(DeviceRole, accessPoint, station)

  WiFiAddress accessPointBSSID;
  WiFiAddress infrastructureMACAddress;
  DeprecatedNANAvailability availability;
  DeviceRole role{};

  bool operator==(const WLANInfrastructure&) const = default;
};
BOOST_DESCRIBE_STRUCT(WLANInfrastructure, (), (accessPointBSSID, infrastructureMACAddress, availability, role))

struct P2POperation {
  static constexpr auto attributeType = AttributeType::p2pOperation;

  // Unlike the WLAN roles these are bits, so a device can report several at once: `p2pDevice` with
  // `groupOwner` is 0x03. No role has the value 0, which is the empty set.
  enum class DeviceRole : std::uint8_t { p2pDevice = 0x01, groupOwner = 0x02, client = 0x04 };

  BitSet<DeviceRole> role;
  WiFiAddress macAddress;
  DeprecatedNANAvailability availability;

  bool operator==(const P2POperation&) const = default;
};
BOOST_DESCRIBE_STRUCT(P2POperation, (), (role, macAddress, availability))

struct IBSS {
  static constexpr auto attributeType = AttributeType::ibss;

  WiFiAddress ibssBSSID;
  WiFiAddress macAddress;
  DeprecatedNANAvailability availability;

  bool operator==(const IBSS&) const = default;
};
BOOST_DESCRIBE_STRUCT(IBSS, (), (ibssBSSID, macAddress, availability))

struct Mesh {
  static constexpr auto attributeType = AttributeType::mesh;

  WiFiAddress macAddress;
  DeprecatedNANAvailability availability;
  // The length varies and no member holds it apart from the string itself. The ID is the last
  // member, behind the availability.
  ByteString meshID;

  bool operator==(const Mesh&) const = default;
};
BOOST_DESCRIBE_STRUCT(Mesh, (), (macAddress, availability, meshID))

/// The sender's infrastructure network. The daemon also gives its own to the driver, as `encode(body)`.
struct ExtendedWLANInfrastructure {
  static constexpr auto attributeType = AttributeType::extendedWLANInfrastructure;

  WiFiAddress accessPointBSSID;
  WiFiAddress infrastructureMACAddress;
  // The role directly follows the addresses here, while `WLANInfrastructure` has its availability
  // in between. Positional initialisers for one struct do not fit the other.
  WLANInfrastructure::DeviceRole role{};
  NonNANOperatingChannelInformation operatingChannelInformation;
  NonNANBeaconInformation beaconInformation;

  bool operator==(const ExtendedWLANInfrastructure&) const = default;
};
BOOST_DESCRIBE_STRUCT(ExtendedWLANInfrastructure, (),
                      (accessPointBSSID, infrastructureMACAddress, role, operatingChannelInformation,
                       beaconInformation))

struct ExtendedP2POperation {
  static constexpr auto attributeType = AttributeType::extendedP2POperation;

  // The same bits as in the older attribute, so a role set can be compared between the two.
  BitSet<P2POperation::DeviceRole> role;
  WiFiAddress macAddress;
  NonNANOperatingChannelInformation operatingChannelInformation;
  NonNANBeaconInformation beaconInformation;

  bool operator==(const ExtendedP2POperation&) const = default;
};
BOOST_DESCRIBE_STRUCT(ExtendedP2POperation, (), (role, macAddress, operatingChannelInformation, beaconInformation))

struct ExtendedIBSS {
  static constexpr auto attributeType = AttributeType::extendedIBSS;

  WiFiAddress ibssBSSID;
  WiFiAddress macAddress;
  NonNANOperatingChannelInformation operatingChannelInformation;
  NonNANBeaconInformation beaconInformation;

  bool operator==(const ExtendedIBSS&) const = default;
};
BOOST_DESCRIBE_STRUCT(ExtendedIBSS, (), (ibssBSSID, macAddress, operatingChannelInformation, beaconInformation))

struct ExtendedMesh {
  static constexpr auto attributeType = AttributeType::extendedMesh;

  WiFiAddress macAddress;
  NonNANOperatingChannelInformation operatingChannelInformation;
  NonNANBeaconInformation beaconInformation;
  // As in `Mesh`, the ID of varying length stays last, after the channel and beacon information.
  ByteString meshID;

  bool operator==(const ExtendedMesh&) const = default;
};
BOOST_DESCRIBE_STRUCT(ExtendedMesh, (), (macAddress, operatingChannelInformation, beaconInformation, meshID))

}  // namespace peerlink::NANAttribute
