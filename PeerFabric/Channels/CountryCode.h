#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// The two letters of a regulatory country, from the driver or a peer. Nothing checks that they are letters.
struct CountryCode {
  std::uint8_t firstByte = 0;
  std::uint8_t secondByte = 0;

  static const CountryCode xz;  ///< No country is known.
  static const CountryCode unitedStates;

  static constexpr CountryCode fromString(const char (&letters)[3]) {
    return {static_cast<std::uint8_t>(letters[0]), static_cast<std::uint8_t>(letters[1])};
  }

  ByteString data() const { return {firstByte, secondByte}; }
  /// The two bytes as text, or the empty text when they are not UTF-8.
  std::string string() const;
  bool isInRegionList() const;

  auto operator<=>(const CountryCode&) const = default;
  /// The country's name where it is known, else `string()`.
  std::string description() const;
};
BOOST_DESCRIBE_STRUCT(CountryCode, (), (firstByte, secondByte))

inline constexpr CountryCode CountryCode::xz = fromString("XZ");
inline constexpr CountryCode CountryCode::unitedStates = fromString("US");

}  // namespace peerlink
