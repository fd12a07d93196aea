#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

/// This record carries the peers to the driver and brings their results back. Its entries have a different layout in
/// each direction.
namespace wlanctl::ranging {

inline constexpr std::uint32_t version = 1;  ///< The version is the record's first word.
inline constexpr std::size_t countOffset = 4;
inline constexpr std::size_t peersOffset = 8;
inline constexpr std::uint32_t peerSize = 448;
inline constexpr std::uint32_t mostPeers = 4;
inline constexpr std::uint32_t recordSize = peersOffset + mostPeers * peerSize;

// These offsets within an entry hold in both directions.
inline constexpr std::size_t tokenOffset = 20;
inline constexpr std::size_t tokenSize = 6;
inline constexpr std::size_t addressOffset = 26;

/// Fills a zeroed record from an array or from null. A peer whose address text is invalid is left out. Returns false
/// for more than `mostPeers`, or for a setting that does not fit its field. The record may hold keys afterwards, so
/// wipe it after use.
[[nodiscard]] bool writePeers(RecordWriter record, const Value& peers);

}  // namespace wlanctl::ranging
