#include "PeerFabric/Bytes/Hex.h"

#include <charconv>

namespace peerlink {
namespace {

std::optional<ByteString> parseColonGroups(std::string_view text, std::size_t groupSize) {
  ByteString bytes;
  for (;;) {
    const auto colon = text.find(':');
    const auto group = parseHexDigits(text.substr(0, colon));
    if (!group || group->size() != groupSize) return std::nullopt;
    append(bytes, *group);
    if (colon == std::string_view::npos) return bytes;
    text.remove_prefix(colon + 1);
  }
}

}  // namespace

std::optional<ByteString> parseHexString(std::string_view text) {
  while (text.starts_with("0x")) text.remove_prefix(2);
  if (text.empty()) return ByteString{};
  return text.find(':') != std::string_view::npos ? parseColonHexBytes(text) : parseHexDigits(text);
}

std::optional<ByteString> parseHexDigits(std::string_view text) {
  if (text.size() != 1 && (text.empty() || text.size() % 2 != 0)) return std::nullopt;
  ByteString bytes;
  for (std::size_t at = 0; at < text.size(); at += 2) {
    const auto digits = text.substr(at, 2);
    const auto* end = digits.data() + digits.size();
    if (std::from_chars(digits.data(), end, bytes.emplace_back(), 16).ptr != end) return std::nullopt;
  }
  return bytes;
}

std::optional<ByteString> parseColonHexBytes(std::string_view text) { return parseColonGroups(text, 1); }

std::optional<ByteString> parseColonHexPairs(std::string_view text) { return parseColonGroups(text, 2); }

}  // namespace peerlink
