/*
 * Builds Bloom filters over MAC addresses and tests addresses against them. Both paths share one
 * bit computation, which depends on the filter's index and size, so these two must be settled
 * before the first bit is set and must not change afterwards. A generator therefore fixes the
 * size, then the index, and only then sets the bits of each address.
 */
#include "PeerFabric/Addresses/NANBloomFilter.h"

#include <boost/crc.hpp>

#include "PeerFabric/Errors/WiFiError.h"
#include "platform/queue/Random.h"

namespace peerlink {
namespace {

constexpr std::size_t bitsPerAddress = 5;
constexpr std::size_t smallestFilter = 7;
constexpr std::size_t largestFilter = 63;
constexpr unsigned hashFunctionsPerIndex = 4;

/// The low half of the CRC-32 register. Peers compute it without the usual final complement.
std::uint16_t crcHash(std::uint8_t hashFunction, const WiFiAddress& peer) {
  boost::crc_optimal<32, 0x04C11DB7, 0xFFFFFFFF, 0, true, true> crc;
  crc.process_byte(hashFunction);
  crc.process_bytes(peer.address.data(), peer.address.size());
  return static_cast<std::uint16_t>(crc.checksum());
}

std::array<std::size_t, hashFunctionsPerIndex> bitsOf(const WiFiAddress& peer, const NANBloomFilter& filter) {
  std::array<std::size_t, hashFunctionsPerIndex> bits{};
  // Index two, for example, uses the hash functions 8 to 11.
  auto function = hashFunctionsPerIndex * rawValue(filter.index);
  // With no data this would be a modulo by zero, so contains() tests for that first and
  // filterSize() refuses 0.
  for (auto& bit : bits) bit = crcHash(function++, peer) % (8 * filter.data.size());
  return bits;
}

NANBloomFilter::Index randomIndex() {
  const auto indices = allCases<NANBloomFilter::Index>();
  // 256 is a multiple of the four indices, so the modulo favours none of them.
  return indices[platform::randomInFullRange<std::uint8_t>() % indices.size()].value;
}

}  // namespace

bool NANBloomFilter::contains(const WiFiAddress& address) const {
  const auto isSet = [this](std::size_t bit) { return platform::isBitSetInBytes(data, bit); };
  return !data.empty() && std::ranges::all_of(bitsOf(address, *this), isSet);
}

std::string NANBloomFilter::description() const {
  return fmt::format("Bloom Filter<({} : {}, index: {}>", include ? "In" : "Not In", data, index);
}

std::size_t NANBloomFilter::Generator::filterSize() const {
  // An unset override does not equal 0 and passes this check.
  if (filterSizeOverride == 0) throw WiFiError{Morvane80211Status::invalidParameters};
  if (filterSizeOverride) return *filterSizeOverride;
  // For 12 addresses this gives (60 + 7) / 8 = 8 bytes, which becomes 9 below. The upper limit is
  // odd, so setting the low bit cannot exceed it.
  const auto size = std::clamp((bitsPerAddress * macAddressList.size() + 7) / 8, smallestFilter, largestFilter);
  // A CRC is linear. With an even size, addresses that collide under one hash function often do so under the others.
  return size | 1;
}

NANBloomFilter NANBloomFilter::Generator::generate() const {
  NANBloomFilter filter{ByteString(filterSize()), filterIndexOverride ? *filterIndexOverride : randomIndex()};
  for (const auto& peer : macAddressList) {
    for (const auto bit : bitsOf(peer, filter)) platform::setBitInBytes(filter.data, bit);
  }
  return filter;
}

std::string NANBloomFilter::Generator::description() const {
  std::string text = "<BloomFilterGenerator:";
  for (const auto& peer : macAddressList) text += " " + peer.description();
  return text + ">";
}

}  // namespace peerlink
