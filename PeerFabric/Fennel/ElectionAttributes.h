/*
 * Plain values that hold the decoded payloads of four frame attributes. Two of them place the
 * sender in its election tree, one in a newer and one in a deprecated layout, while the others
 * carry a list of addresses and a Bloom filter. Each compares member by member and is listed for
 * Boost.Describe, which sees only the members named in that list.
 */
#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Fennel/FennelElectionMetric.h"

/// The attributes that tell where the sender stands in its election tree and whom it hears.
namespace peerlink::FennelActionFrame {

// Takes 40 bytes on the air, in member order: two addresses of 6 bytes, then seven little-endian
// numbers of 4.
struct ElectionParameter {
  WiFiAddress rootNode;
  WiFiAddress parentNode;
  std::uint32_t rootLoopFreeCounter = 0;
  std::uint32_t hopCount = 0;
  FennelElectionMetric rootMetric;
  FennelElectionMetric selfMetric;
  std::uint32_t electionID = 0;
  std::uint32_t electionFlags = 0;
  std::uint32_t selfLoopFreeCounter = 0;

  bool operator==(const ElectionParameter&) const = default;
};
BOOST_DESCRIBE_STRUCT(ElectionParameter, (),
                      (rootNode, parentNode, rootLoopFreeCounter, hopCount, rootMetric, selfMetric, electionID,
                       electionFlags, selfLoopFreeCounter))

struct DeprecatedElectionParameter {
  std::uint8_t flags = 0;
  std::uint16_t electionID = 0;
  std::uint8_t distanceFromTop = 0;
  std::uint8_t reservedField = 0;
  WiFiAddress address;  ///< The address of the top master.
  FennelElectionMetric topMasterMetric;
  FennelElectionMetric selfElectionMetric;

  bool operator==(const DeprecatedElectionParameter&) const = default;
};
BOOST_DESCRIBE_STRUCT(DeprecatedElectionParameter, (),
                      (flags, electionID, distanceFromTop, reservedField, address, topMasterMetric, selfElectionMetric))

struct SyncTreePath {
  // No count precedes the addresses, so 12 bytes give two and 13 fail.
  std::vector<WiFiAddress> path;

  bool operator==(const SyncTreePath&) const = default;
};
BOOST_DESCRIBE_STRUCT(SyncTreePath, (), (path))

struct PeerMACAddressListBloomFilter {
  std::uint8_t updateIndicatorIndex = 0;
  std::uint8_t count = 0;  ///< This is not the length of `bloom`.
  // Holds what is left after the two bytes above.
  ByteString bloom;

  bool operator==(const PeerMACAddressListBloomFilter&) const = default;
};
BOOST_DESCRIBE_STRUCT(PeerMACAddressListBloomFilter, (), (updateIndicatorIndex, count, bloom))

}  // namespace peerlink::FennelActionFrame
