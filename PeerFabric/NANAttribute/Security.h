/*
 * Types for the attributes that set up datapath security: cipher suites, key identifiers and
 * handshake messages. Suites, identifiers and messages each carry a `publishID`, which ties them
 * to a publish. Only the key identifier needs a `read` of its own, because its length stands apart
 * from the bytes it measures.
 */
#pragma once

#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "PeerFabric/Bytes/Bits.h"
#include "PeerFabric/NAN/NANCipherSuite.h"
#include "PeerFabric/NANAttribute/AttributeType.h"

namespace peerlink::NANAttribute {

/// The cipher suites that the sender offers for its publishes, or has chosen for a datapath.
struct CipherSuiteInformation {
  static constexpr auto attributeType = AttributeType::cipherSuiteInformation;

  struct Capabilities {
    enum class ReplayCounters : std::uint8_t { four, sixteen };

    std::uint8_t rawValue{};

    // Only bit 0 is decoded: 0 gives `four` and 1 gives `sixteen`. The other bits remain in
    // `rawValue` and still count in `==`.
    ReplayCounters replayCounters() const { return ReplayCounters(bits<0, 1>(rawValue)); }

    bool operator==(const Capabilities&) const = default;
  };

  struct CipherSuite {
    NANCipherSuite cipherSuite = defaultCipherSuite;
    std::uint8_t publishID{};

    bool operator==(const CipherSuite&) const = default;
  };

  Capabilities capabilities;
  std::vector<CipherSuite> cipherSuites;

  bool operator==(const CipherSuiteInformation&) const = default;
};
BOOST_DESCRIBE_STRUCT(CipherSuiteInformation::Capabilities, (), (rawValue))
BOOST_DESCRIBE_STRUCT(CipherSuiteInformation::CipherSuite, (), (cipherSuite, publishID))
BOOST_DESCRIBE_STRUCT(CipherSuiteInformation, (), (capabilities, cipherSuites))

/// Names the keys that the sender holds for its publishes.
struct SecurityContextInformation {
  static constexpr auto attributeType = AttributeType::securityContextInformation;

  struct SecurityContextIdentifier {
    // The values start at 1, so a zeroed type would match no name. That is why the member below
    // has an explicit default.
    enum class IdentifierType : std::uint8_t { pmkID = 1 };
    BOOST_DESCRIBE_NESTED_ENUM(IdentifierType, pmkID)

    IdentifierType type = IdentifierType::pmkID;
    std::uint8_t publishID{};
    ByteString identifier;  ///< The length is the peer's and is not checked.

    static SecurityContextIdentifier read(BinaryDecoder& in) {
      // The length comes first but counts the identifier alone, not the type and publish ID in
      // between. With a length of 16 the whole record takes 2 + 1 + 1 + 16 = 20 bytes.
      const auto length = in.u16();
      // The braces fix the order of the reads. The copy lets the identifier outlive the input
      // buffer.
      return {in.read<IdentifierType>(), in.u8(), copyOf(in.readData(length))};
    }
    bool operator==(const SecurityContextIdentifier&) const = default;
  };

  std::vector<SecurityContextIdentifier> contextIdentifiers;

  bool operator==(const SecurityContextInformation&) const = default;
};
BOOST_DESCRIBE_STRUCT(SecurityContextInformation::SecurityContextIdentifier, (), (type, publishID, identifier))
BOOST_DESCRIBE_STRUCT(SecurityContextInformation, (), (contextIdentifiers))

/// One message of the four-way handshake, which the chip runs.
struct SharedKeyDescriptor {
  static constexpr auto attributeType = AttributeType::sharedKeyDescriptor;

  std::uint8_t publishID{};
  // Kept as raw bytes, with no field of the message decoded here.
  ByteString data;

  bool operator==(const SharedKeyDescriptor&) const = default;
};
BOOST_DESCRIBE_STRUCT(SharedKeyDescriptor, (), (publishID, data))

}  // namespace peerlink::NANAttribute
