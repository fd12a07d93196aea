#pragma once

#include "PeerFabric/Bytes/BitSet.h"

namespace peerlink::NANBitmap {

/// Bit n stands for the NAN band identifier n.
enum class BandFlag : std::uint8_t {
  tvWhiteSpaces = 0x01,
  sub1GHz = 0x02,
  band2_4GHz = 0x04,
  band3_6GHz = 0x08,
  band5GHz = 0x10,  ///< Includes 4.9 GHz.
  band60GHz = 0x20,
};
BOOST_DESCRIBE_ENUM(BandFlag, tvWhiteSpaces, sub1GHz, band2_4GHz, band3_6GHz, band5GHz, band60GHz)

/// A set of bands as NAN attributes and the driver carry it.
using Band = BitSet<BandFlag>;

inline constexpr Band allBands{std::uint8_t{0x3F}};

/// The members of a set, lowest bit first, those without a name included.
inline std::vector<BandFlag> eachBand(Band bands) {
  std::vector<BandFlag> members;
  for (unsigned bit = 0; bit < 8; ++bit) {
    const auto band = static_cast<BandFlag>(1U << bit);
    if (bands.contains(band)) members.push_back(band);
  }
  return members;
}

}  // namespace peerlink::NANBitmap
