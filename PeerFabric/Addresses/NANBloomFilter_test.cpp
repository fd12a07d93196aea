/*
 * Holds the filters to exact known bytes, to their size limits and to a low rate of false
 * positives. Pinned indices make the output repeatable, and only the last test lets the generator
 * draw one.
 */
#include "PeerFabric/Addresses/NANBloomFilter.h"

#include <gtest/gtest.h>

#include "platform/queue/Simulation.h"
#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using Generator = NANBloomFilter::Generator;
using Index = NANBloomFilter::Index;

constexpr WiFiAddress first{{0x02, 0x11, 0x22, 0x33, 0x44, 0x55}};
constexpr WiFiAddress second{{0x0A, 0x1B, 0x2C, 0x3D, 0x4E, 0x5F}};

TEST(NANBloomFilter, SetsTheBitsThatPeersCompute) {
  // Modulo 48, the four hashes listed below give the bits 30, 10, 23 and 35. Bits count from the
  // lowest of each byte, so 35 is 08 in byte 4.
  EXPECT_EQ(textOf(Generator{{first}, 6, Index::zero}.generate()), "Bloom Filter<(Not In : 000480400800, index: zero>");
  EXPECT_EQ((Generator{{first}, 6, Index::two}.generate().data), "002211000000"_hex);
  EXPECT_EQ((Generator{{first, second}, 6, Index::one}.generate().data), "133100022000"_hex);
  // The hashes 0x2CBE, 0x270A, 0x3D97 and 0x3623, modulo 64.
  EXPECT_EQ((Generator{{first}, 8, Index::zero}.generate().data), "0004800008000040"_hex);
}

TEST(NANBloomFilter, GrowsWithTheSetWithinLimits) {
  // 100 addresses reach 63 bytes by the formula, (500 + 7) / 8, and 200 only by the limit.
  const std::pair<std::uint8_t, std::size_t> sizes[] = {{0, 7}, {11, 7}, {12, 9}, {15, 11}, {100, 63}, {200, 63}};
  for (const auto& [count, size] : sizes) {
    Generator generator;
    for (std::uint8_t last = 0; last < count; ++last) generator.macAddressList.insert({{2, 0, 0, 0, 0, last}});
    EXPECT_EQ(generator.filterSize(), size) << +count;
  }
  const Generator withoutRoom{{first}, 0};
  EXPECT_THAT([&] { withoutRoom.generate(); }, failsWith(Morvane80211Status::invalidParameters));
}

TEST(NANBloomFilter, SilencesFewStrangersUnderEveryIndex) {
  for (std::uint8_t count = 1; count < 120; ++count) {
    Generator generator;
    for (std::uint8_t last = 0; last < count; ++last) generator.macAddressList.insert({{2, 0, 0, last, 7, last}});
    std::vector<NANBloomFilter> filters;
    for (const auto& index : allCases<Index>()) {
      generator.filterIndexOverride = index.value;
      filters.push_back(generator.generate());
    }
    int silenced = 0;
    for (std::uint8_t number = 0; number < 200; ++number) {
      // The first byte, 6 instead of 2, keeps strangers out of the set, so each hit is a false
      // positive.
      const WiFiAddress stranger{{6, number, 0, 1, 2, number}};
      // A stranger counts only when the filters of all four indices contain it, since otherwise
      // another index would let it answer.
      silenced += std::ranges::all_of(filters, [&](const auto& filter) { return filter.contains(stranger); });
    }
    EXPECT_LT(silenced, 6) << +count;
  }
}

TEST(NANBloomFilter, NamesTheIndexThatItDrew) {
  platform::Simulation simulation;
  std::set<Index> drawn;
  for (int draw = 0; draw < 64; ++draw) {
    const auto filter = Generator{{first, second}}.generate();
    EXPECT_EQ(filter, (Generator{{first, second}, {}, filter.index}.generate()));
    drawn.insert(filter.index);
  }
  // The chance that a given index is missing after 64 even draws is 0.75^64, about 1 in 100
  // million.
  EXPECT_EQ(drawn.size(), 4);
}

}  // namespace
}  // namespace peerlink
