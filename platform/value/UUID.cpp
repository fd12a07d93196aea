/*
 * Makes, parses and formats UUIDs, whose text has hyphens at four fixed positions that parsing
 * checks and formatting inserts.
 */
#include "platform/value/UUID.h"

#include <charconv>

#include "platform/queue/Random.h"

namespace platform {
namespace {

constexpr std::size_t hyphenPositions[] = {8, 13, 18, 23};
constexpr std::size_t textLength = 36;

}  // namespace

UUID UUID::random() {
  auto uuid = randomInFullRange<UUID>();
  uuid.bytes[6] = (uuid.bytes[6] & 0x0F) | 0x40;  // version
  uuid.bytes[8] = (uuid.bytes[8] & 0x3F) | 0x80;  // variant
  return uuid;
}

std::optional<UUID> UUID::parse(std::string_view text) {
  if (text.size() != textLength) return std::nullopt;
  UUID uuid;
  std::size_t position = 0;
  for (auto& byte : uuid.bytes) {
    if (std::ranges::count(hyphenPositions, position) != 0 && text[position++] != '-') return std::nullopt;
    const auto* digits = text.data() + position;
    // Both characters must be digits for `ptr` to reach the end; an unsigned parse stops at once
    // at a minus sign.
    if (std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2) return std::nullopt;
    position += 2;
  }
  return uuid;
}

std::optional<UUID> UUID::fromBytes(ByteView bytes) {
  return bytes.size() == sizeof(UUID) ? loadPrefix<UUID>(bytes) : std::nullopt;
}

std::string UUID::description() const {
  auto text = hexString(bytes);
  // The positions are those in the finished text, so they must be inserted in ascending order.
  for (const auto position : hyphenPositions) text.insert(position, 1, '-');
  return text;
}

}  // namespace platform
