#include "PeerFabric/Driver/WiFiDriverCapabilities.h"

#include <functional>

namespace peerlink {
namespace {

/// Applies `operation` to the first `length` bytes of both operands. Missing bytes count as zero.
template <class Operation>
WiFiDriverCapabilities combine(ByteString first, ByteView second, std::size_t length, Operation operation) {
  first.resize(length);
  for (std::size_t at = 0; at < length; ++at) first[at] = operation(first[at], at < second.size() ? second[at] : 0);
  return WiFiDriverCapabilities{std::move(first)};
}

}  // namespace

WiFiDriverCapabilities::WiFiDriverCapabilities(std::initializer_list<WiFiDriverCapability> capabilities) {
  for (const auto capability : capabilities) insert(capability);
}

WiFiDriverCapabilities WiFiDriverCapabilities::ofBit(std::size_t number) {
  WiFiDriverCapabilities set{ByteString(number / 8 + 1)};
  platform::setBitInBytes(set.rawValue, number);
  return set;
}

bool WiFiDriverCapabilities::intersects(const WiFiDriverCapabilities& other) const {
  return std::ranges::any_of((*this & other).rawValue, std::identity{});
}

WiFiDriverCapabilities WiFiDriverCapabilities::operator&(const WiFiDriverCapabilities& other) const {
  return combine(rawValue, other.rawValue, std::min(rawValue.size(), other.rawValue.size()), std::bit_and{});
}

WiFiDriverCapabilities WiFiDriverCapabilities::operator|(const WiFiDriverCapabilities& other) const {
  return combine(rawValue, other.rawValue, std::max(rawValue.size(), other.rawValue.size()), std::bit_or{});
}

WiFiDriverCapabilities WiFiDriverCapabilities::operator^(const WiFiDriverCapabilities& other) const {
  return combine(rawValue, other.rawValue, std::max(rawValue.size(), other.rawValue.size()), std::bit_xor{});
}

}  // namespace peerlink
