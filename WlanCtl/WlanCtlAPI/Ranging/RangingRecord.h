#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

/// The record in which the peers go to the driver and, laid out differently within each entry, their results come back.
namespace wlanctl::ranging {

inline constexpr std::uint32_t version = 1;  ///< In the first word.
inline constexpr std::size_t countOffset = 4;
inline constexpr std::size_t peersOffset = 8;
inline constexpr std::uint32_t peerSize = 448;
inline constexpr std::uint32_t mostPeers = 4;
inline constexpr std::uint32_t recordSize = peersOffset + mostPeers * peerSize;

// Within an entry, both ways.
inline constexpr std::size_t tokenOffset = 20;
inline constexpr std::size_t tokenSize = 6;
inline constexpr std::size_t addressOffset = 26;

/// Fills a zeroed record from an array or from null. A peer whose address text is none is left out. False for more
/// than `mostPeers`, or for a setting that does not fit its field. The record may then hold keys: wipe it after use.
[[nodiscard]] bool writePeers(RecordWriter record, const Value& peers);

}  // namespace wlanctl::ranging
