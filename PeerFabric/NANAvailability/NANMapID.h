#pragma once

#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "PeerFabric/Bytes/Bits.h"

namespace peerlink {

/// One of a device's 16 availability maps. A radio that can be on two channels at once has a map for each.
class NANMapID {
 public:
  static const NANMapID map0;
  static const NANMapID map1;

  constexpr NANMapID() = default;
  /// Keeps the low four bits.
  constexpr explicit NANMapID(unsigned raw) : rawValue_{static_cast<std::uint8_t>(bits<0, 4>(raw))} {}

  constexpr std::uint8_t rawValue() const { return rawValue_; }

  static NANMapID read(BinaryDecoder& in) { return NANMapID{in.u8()}; }
  std::string description() const { return std::to_string(rawValue_); }
  bool operator==(const NANMapID&) const = default;

 private:
  std::uint8_t rawValue_ = 0;
};

inline constexpr NANMapID NANMapID::map0{0};
inline constexpr NANMapID NANMapID::map1{1};

/// One availability map or all of them. In the encoded byte, bit 0 means "all" and bits 1 to 4 hold the map's ID.
struct NANMapIDs {
  std::optional<NANMapID> mapID;  ///< None for all maps.

  static const NANMapIDs allMaps;

  static constexpr NANMapIDs fromRaw(std::uint8_t raw) {
    return bits<0, 1>(raw) != 0 ? NANMapIDs{} : NANMapIDs{NANMapID{bits<1, 4>(raw)}};
  }
  constexpr std::uint8_t rawValue() const { return mapID ? setBits<1, 4, std::uint8_t>(mapID->rawValue()) : 1; }

  static NANMapIDs read(BinaryDecoder& in) { return fromRaw(in.u8()); }
  std::string description() const { return mapID ? mapID->description() : "allMaps"; }
  bool operator==(const NANMapIDs&) const = default;
};

inline constexpr NANMapIDs NANMapIDs::allMaps{};

}  // namespace peerlink
