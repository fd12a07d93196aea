#pragma once

#include "PeerFabric/Addresses/Layer3Protocol.h"
#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/DNSRecords/CaselessName.h"
#include "PeerFabric/DNSRecords/RecordType.h"

/// DNS-SD records, all of the domain "local". Between the system's DNS-SD service, the daemon and the driver a record
/// travels as a key and a value. The key is its owner name, its type and a version byte; the value is its data, and a
/// question has none. Names in both are compressed against a fixed message prefix.
namespace peerlink::DNSRecords {

/// The key version of records that the daemon makes itself. A decoded record keeps the one that it came with.
inline constexpr std::uint8_t currentVersion = 1;

/// A service type; as a record, the question that browses for it.
struct Identifier {
  CaselessName serviceName;  ///< With its leading underscore.
  Layer3Protocol protocolType = Layer3Protocol::tcp;
  std::uint8_t version = currentVersion;

  static const Identifier vidcast;
  static const Identifier vidcastPeerToPeer;
  static const Identifier aurel;
  static const Identifier flingbox;
  static const Identifier skiffd;
  static const Identifier braidnet;
  static const Identifier panefeed;

  auto operator<=>(const Identifier&) const = default;
  std::string description() const;  ///< "_vidcast._tcp.local"
};
BOOST_DESCRIBE_STRUCT(Identifier, (), (serviceName, protocolType, version))

inline const Identifier Identifier::vidcast{"_vidcast"};
inline const Identifier Identifier::vidcastPeerToPeer{"_vidcast-p2p"};
inline const Identifier Identifier::aurel{"_aurel"};
inline const Identifier Identifier::flingbox{"_flingbox"};
inline const Identifier Identifier::skiffd{"_skiffd"};
inline const Identifier Identifier::braidnet{"_braidnet"};
inline const Identifier Identifier::panefeed{"_panefeed"};

/// A service instance; as a record, the pointer from its service type to it.
struct PTR {
  CaselessName instanceName;
  Identifier identifier;

  auto operator<=>(const PTR&) const = default;
  std::string description() const;  ///< "Living Room._vidcast._tcp.local"
};
BOOST_DESCRIBE_STRUCT(PTR, (), (instanceName, identifier))

struct TXT {
  PTR name;
  ByteString userInfo;

  bool operator==(const TXT&) const = default;
};
BOOST_DESCRIBE_STRUCT(TXT, (), (name, userInfo))

struct SRV {
  PTR name;
  std::uint16_t portNumber = 0;
  std::string hostname;  ///< One label, under "local".
  std::uint16_t weight = 0;
  std::uint16_t priority = 0;

  bool operator==(const SRV&) const = default;
};
BOOST_DESCRIBE_STRUCT(SRV, (), (name, portNumber, hostname, weight, priority))

/// The question for one record of an instance, as a resolve asks it.
struct Browse {
  RecordType type = RecordType::SRV;
  PTR name;

  bool operator==(const Browse&) const = default;
};
BOOST_DESCRIBE_STRUCT(Browse, (), (type, name))

/// The question for one record of a host.
struct BrowseHost {
  RecordType type = RecordType::AAAA;
  std::string hostname;
  std::uint8_t version = currentVersion;

  auto operator<=>(const BrowseHost&) const = default;
};
BOOST_DESCRIBE_STRUCT(BrowseHost, (), (type, hostname, version))

struct AAAA {
  std::string hostname;
  IPv6Address address;
  std::uint8_t version = currentVersion;

  static AAAA forPeer(std::string hostname, WiFiAddress peer) {
    return {std::move(hostname), peer.ipv6LinkLocalAddress()};
  }

  /// The question that this record answers.
  BrowseHost host() const { return {RecordType::AAAA, hostname, version}; }

  bool operator==(const AAAA&) const = default;
};
BOOST_DESCRIBE_STRUCT(AAAA, (), (hostname, address, version))

/// The pointer from an address, spelled backwards under "ip6.arpa", to its host.
struct ARPA {
  std::string hostname;
  IPv6Address ipv6Address;
  std::uint8_t version = currentVersion;

  bool operator==(const ARPA&) const = default;
};
BOOST_DESCRIBE_STRUCT(ARPA, (), (hostname, ipv6Address, version))

using DNSRecord = std::variant<Identifier, PTR, TXT, SRV, Browse, BrowseHost, AAAA, ARPA>;

RecordType recordType(const DNSRecord& record);

/// These throw `lengthOutOfBounds` for a name that is longer than a label can be.
ByteString keyData(const DNSRecord& record);
std::optional<ByteString> valueData(const DNSRecord& record);

/// Throws a `ParsingError`. An absent value makes a question; an empty one does not.
DNSRecord decode(ByteView key, std::optional<ByteView> value = std::nullopt);

}  // namespace peerlink::DNSRecords
