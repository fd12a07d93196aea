#pragma once

#include <array>
#include <compare>

#include "platform/base/Bytes.h"

namespace platform {

/// A universally unique identifier; its bytes are in the order of its text.
struct UUID {
  std::array<std::uint8_t, 16> bytes{};

  /// Returns a version 4 UUID made with `fillRandom`.
  static UUID random();
  /// Parses the format of `description()`, in upper or lower case.
  static std::optional<UUID> parse(std::string_view text);
  /// Returns none unless there are exactly 16 bytes.
  static std::optional<UUID> fromBytes(ByteView bytes);

  std::string description() const;  ///< "E621E1F8-C36C-495A-93FC-0C247A3E6E5F"

  auto operator<=>(const UUID&) const = default;
  friend std::size_t hash_value(const UUID& uuid) { return std::hash<std::string_view>{}(asText(uuid.bytes)); }
};

}  // namespace platform
