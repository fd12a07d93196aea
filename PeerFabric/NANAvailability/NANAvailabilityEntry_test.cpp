#include "PeerFabric/NANAvailability/NANAvailabilityEntry.h"

#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using Entry = NANAvailabilityEntry;
using Entries = Entry::BandChannelEntries;

TEST(NANAvailabilityEntry, ReadsEachFormOfListAndSkipsWhatIsLeftOfAnEntry) {
  const auto bytes = R"(0600 0100 12 04 eeee
                        0f00 f91a 1800 01 ff 21 73010000 80020004
                        0900 0200 13 82 0100 02 2000)"_hex;
  const auto entries = decodeValue<std::vector<Entry>>(bytes);
  ASSERT_EQ(entries.size(), 3);

  EXPECT_EQ(entries[0].timeBitmap, std::nullopt);
  EXPECT_EQ(entries[0].bandChannelEntries.entries, Entries::withBands({NANBitmap::BandFlag::band2_4GHz})->entries);

  EXPECT_EQ(entries[1].control.usagePreference(), Entry::UsagePreference::high);
  EXPECT_EQ(entries[1].control.utilization(), 0.6);
  EXPECT_EQ(entries[1].control.receiveSpatialStreams(), 10);
  EXPECT_EQ(entries[1].timeBitmap, (NANBitmap::Time{{0x0018}, {0xFF}}));
  EXPECT_EQ(entries[1].bandChannelEntries, Entries::withChannels({{115, 0x0001, 0}, {128, 0x0002, 0x04}}));

  EXPECT_EQ(entries[2].bandChannelEntries, Entries::withChannelsWithAuxillary({{{130, 0x0001, 0x02}, 0x0020}}));
}

TEST(NANAvailabilityEntry, RefusesContradictoryTypesAndNeverReadsPastItsLength) {
  const auto reading = [](ByteString bytes) { return [bytes] { decodeValue<Entry>(bytes); }; };
  for (const std::uint8_t type : {0, 5, 7}) {
    EXPECT_THAT(reading({3, 0, type, 0, 0}), failsWith(ParsingError::incorrectType));
  }
  for (const std::uint8_t type : {1, 2, 3, 4, 6}) EXPECT_NO_THROW(reading({3, 0, type, 0, 0})());
  EXPECT_THAT(reading("0300 0100 10 04"_hex), failsWith(ParsingError::lengthOutOfBounds));
}

TEST(NANAvailabilityEntry, BuildsControlsForUpToFifteenEntries) {
  EXPECT_EQ(Entry::Control::withUsagePreference(Entry::Control::committed, Entry::UsagePreference::high).rawValue,
            0x19);
  EXPECT_EQ(Entries::withChannels(Entries::Channels(15))->control.rawValue, 0xF1);
  EXPECT_EQ(Entries::withChannels(Entries::Channels(16)), std::nullopt);
}

}  // namespace
}  // namespace peerlink
