#include "PeerFabric/Identifiers/IDPool.h"

#include <gtest/gtest.h>

namespace peerlink {
namespace {

TEST(IDPool, GivesTheLowestFreeIdentifierUntilNoneIsLeft) {
  IDPool<std::uint8_t> pool{{0}};
  for (int id = 1; id <= 255; ++id) EXPECT_EQ(pool.allocate(), id);
  EXPECT_EQ(pool.allocate(), std::nullopt);
  for (const std::uint8_t id : {9, 0, 2, 2}) pool.release(id);
  EXPECT_EQ(pool.description(), "2 available IDs");
  EXPECT_EQ(pool.allocate(), 2);
  EXPECT_EQ(IDPool<std::uint64_t>{}.allocate(), 0);
}

}  // namespace
}  // namespace peerlink
