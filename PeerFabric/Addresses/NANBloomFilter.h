#pragma once

#include <set>

#include "PeerFabric/Addresses/WiFiAddress.h"

namespace peerlink {

/// The service response filter by which a NAN subscriber tells, in little room, which publishers are to answer.
struct NANBloomFilter {
  /// Which four of the sixteen hash functions set the bits.
  enum class Index : std::uint8_t { zero, one, two, three };
  BOOST_DESCRIBE_NESTED_ENUM(Index, zero, one, two, three)

  struct Generator;

  ByteString data;
  Index index = Index::zero;
  bool include = false;  ///< Whether the addresses in the filter are those that answer or those that keep silent.

  /// Also true for a few addresses that were never put in.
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

  /// In bytes: about five bits for each address, within limits.
  std::size_t filterSize() const;

  /// A filter that excludes the addresses. Each call draws its index anew, so that a peer which one filter shuts out
  /// by accident gets past the next.
  NANBloomFilter generate() const;

  std::string description() const;
};

}  // namespace peerlink
