#pragma once

#include "PeerFabric/Bytes/BitSet.h"

/// The attributes of service discovery. `ServiceResponse` has a file of its own.
namespace peerlink::FennelActionFrame {

/// Asks for the summary of the receiver's services (SSTH). The attribute's value is ignored.
struct SSTHRequest {
  bool operator==(const SSTHRequest&) const = default;
};
BOOST_DESCRIBE_STRUCT(SSTHRequest, (), ())

struct ServiceRequest {
  std::uint16_t requestedOffset = 0;
  std::uint16_t requestedLength = 0;
  ByteString key;

  bool operator==(const ServiceRequest&) const = default;
};
BOOST_DESCRIBE_STRUCT(ServiceRequest, (), (requestedOffset, requestedLength, key))

struct ServiceParameter {
  /// The other bits are kept but not interpreted.
  enum class Flag : std::uint8_t { wifiAwareMigration = 0x40 };

  /// A 32-byte summary of the sender's services, of which only some bytes are sent.
  struct SSTH {
    std::uint32_t ssthByteMap = 0;  ///< Has a bit for each byte that is sent.
    ByteString compressedSSTH;

    /// The sender advertises nothing.
    bool isEmpty() const { return ssthByteMap == 0; }

    static SSTH read(BinaryDecoder& in);
    bool operator==(const SSTH&) const = default;
    BOOST_DESCRIBE_CLASS(SSTH, (), (ssthByteMap, compressedSSTH), (), ())
  };

  BitSet<Flag> flags;
  std::uint16_t dwellTime = 0;
  std::uint16_t serviceUpdateIndicator = 0;  ///< Changes when the sender's services do.
  SSTH ssth;

  bool operator==(const ServiceParameter&) const = default;
};
BOOST_DESCRIBE_STRUCT(ServiceParameter, (), (flags, dwellTime, serviceUpdateIndicator, ssth))

/// The sender's host name.
struct Arpa {
  std::uint8_t flags = 0;
  std::string hostname;

  static Arpa read(BinaryDecoder& in);
  bool operator==(const Arpa&) const = default;
};
BOOST_DESCRIBE_STRUCT(Arpa, (), (flags, hostname))

}  // namespace peerlink::FennelActionFrame
