#pragma once

#include "PeerFabric/Bytes/BinaryDecoder.h"

namespace peerlink {

/// One of the four 802.11 elements in which a Fennel peer tells what its radio can do.
struct IEEE80211InformationElement {
  /// The fields lie two bytes later than in the HT Capabilities element of IEEE 802.11. They are only ever compared.
  struct HighThroughputCapability {
    std::uint16_t junk = 0;
    std::uint16_t info = 0;
    std::uint8_t ampduParameters = 0;
    ByteString mcs;

    static HighThroughputCapability read(BinaryDecoder& in);
    bool operator==(const HighThroughputCapability&) const = default;
    BOOST_DESCRIBE_CLASS(HighThroughputCapability, (), (junk, info, ampduParameters, mcs), (), ())
  };

  struct HighThroughputOperation {
    std::uint8_t primaryChannel = 0;
    std::array<std::uint8_t, 5> operation{};
    std::array<std::uint8_t, 16> mcs{};

    bool operator==(const HighThroughputOperation&) const = default;
    BOOST_DESCRIBE_CLASS(HighThroughputOperation, (), (primaryChannel, operation, mcs), (), ())
  };

  struct VeryHighThroughputCapability {
    std::uint32_t info = 0;
    std::uint16_t rxMCSMap = 0;
    std::uint16_t rxHighLGIRate = 0;
    std::uint16_t txMCSMap = 0;
    std::uint16_t txHighLGIRate = 0;

    bool operator==(const VeryHighThroughputCapability&) const = default;
    BOOST_DESCRIBE_CLASS(VeryHighThroughputCapability, (), (info, rxMCSMap, rxHighLGIRate, txMCSMap, txHighLGIRate), (),
                         ())
  };

  /// The body of this element is not read.
  struct VeryHighThroughputOperation {
    bool operator==(const VeryHighThroughputOperation&) const = default;
    BOOST_DESCRIBE_CLASS(VeryHighThroughputOperation, (), (), (), ())
  };

  std::variant<HighThroughputCapability, HighThroughputOperation, VeryHighThroughputCapability,
               VeryHighThroughputOperation>
      body;

  /// Consumes an element of any other kind whole and then throws `incorrectType`.
  static IEEE80211InformationElement read(BinaryDecoder& in);
  bool operator==(const IEEE80211InformationElement&) const = default;
};
BOOST_DESCRIBE_STRUCT(IEEE80211InformationElement, (), (body))

}  // namespace peerlink
