#pragma once

#include <set>

#include "PeerFabric/Addresses/WiFiAddress.h"

namespace peerlink {

/// The Bloom filter form of the service response filter (SRF), by which a subscriber tells which publishers are to
/// answer.
struct NANBloomFilter {
  /// Which four of the sixteen hash functions set the bits.
  enum class Index : std::uint8_t { zero, one, two, three };
  BOOST_DESCRIBE_NESTED_ENUM(Index, zero, one, two, three)

  struct Generator;

  ByteString data;
  Index index = Index::zero;
  bool include = false;  ///< Whether the addresses in the filter are those that answer or those that keep silent.

  /// A Bloom filter has false positives: the answer is also true for a few addresses that were never added.
  bool contains(const WiFiAddress& address) const;

  bool operator==(const NANBloomFilter&) const = default;
  std::string description() const;
};
BOOST_DESCRIBE_STRUCT(NANBloomFilter, (), (data, index, include))

/// Builds the filter of a set of addresses.
struct NANBloomFilter::Generator {
  std::set<WiFiAddress> macAddressList;
  std::optional<std::uint16_t> filterSizeOverride{};  ///< In bytes; not 0.
  std::optional<Index> filterIndexOverride{};

  /// The size in bytes, which allows about five bits for each address within fixed limits.
  std::size_t filterSize() const;

  /// Builds a filter that silences the addresses. Each call draws a new index, so that a publisher which one filter
  /// silences by a false positive can answer the next.
  NANBloomFilter generate() const;

  std::string description() const;
};

}  // namespace peerlink
