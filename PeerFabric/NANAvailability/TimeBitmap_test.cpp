#include "PeerFabric/NANAvailability/TimeBitmap.h"

#include "PeerFabric/NANAvailability/ChannelSchedule.h"
#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using Control = NANBitmap::Time::Control;
using Slot = TimeBitmap::Slot;
using enum NANTimeUnit::SchedulePeriod;

TEST(TimeBitmap, PacksItsControlWord) {
  EXPECT_EQ(Control::of(NANIntervalDuration::thirtyTwo, period512, 16).rawValue, 0x0059);
  EXPECT_EQ(Control::of(NANIntervalDuration::sixteen, none, 8191).rawValue, 0x7FC0);
  EXPECT_EQ(Control::of(NANIntervalDuration::sixteen, none, 8192).rawValue, 0x0000);
  EXPECT_EQ(Control{0xFFFF}.period(), period8192);
  EXPECT_EQ(Control{0xFFFF}.startOffset(), 8176);
}

TEST(TimeBitmap, WidensShiftsAndRepeatsAPeersBitmap) {
  const std::pair<NANBitmap::Time, ByteString> examples[] = {
      {{{0x0020}, "0102030405060708"_hex}, "0102030405060708"_hex},
      {{{0x0008}, "0f"_hex}, "0f0f0f0f0f0f0f0f"_hex},
      {{{0x0059}, "0100"_hex}, "0600000006000000"_hex},
      {{{0x0003}, "81"_hex}, "ff000000000000ff"_hex},
      {{{0x0218}, "010203"_hex}, "0001020300010203"_hex},
      {{{0x0050}, "81"_hex}, "0201020102010201"_hex},  // the last bit moves into a second byte
  };
  for (const auto& [time, groups] : examples) {
    const auto bitmap = TimeBitmap::fromNANBitmap(time);
    EXPECT_EQ(bitmap.nanBitmap(), (NANBitmap::Time{{0x0020}, groups})) << time.description();
  }
}

TEST(TimeBitmap, RefusesWhatDoesNotFillItExactly) {
  const NANBitmap::Time misfits[] = {
      {{0x0020}, ByteString(7)}, {{0x0028}, ByteString(16)},        {{0x0018}, ByteString(1)}, {{0x0000}, {}},
      {{0x0048}, "80"_hex},      {{0x7FFB}, ByteString(255, 0xFF)},
  };
  for (const auto& time : misfits) {
    EXPECT_THAT([&] { TimeBitmap::fromNANBitmap(time); }, failsWith(ParsingError::lengthOutOfBounds))
        << time.control.rawValue;
  }
  EXPECT_THAT([] { TimeBitmap::fromNANBitmap({{0x0024}, ByteString(8)}); }, failsWith(ParsingError::incorrectType));
}

TEST(TimeBitmap, CombinesWholeBitmapsAndAppliesAMaskToEveryGroup) {
  const TimeBitmap granted{Slot::none, Slot::all, Slot::secondHalf, Slot::none};
  EXPECT_EQ(granted.encoded(), "00fff00000fff000"_hex);
  EXPECT_EQ(TimeBitmap::full.removing(granted).encoded(), "ff000fffff000fff"_hex);
  EXPECT_EQ(granted.inserting(Slot::firstHalf).encoded(), "0fffff0f0fffff0f"_hex);
  EXPECT_EQ(granted.intersection(Slot::firstHalf).encoded(), "000f0000000f0000"_hex);
  EXPECT_EQ(granted.symmetricDifference(Slot::firstHalf).encoded(), "0ff0ff0f0ff0ff0f"_hex);
}

TEST(TimeBitmap, IsAddressedInTimeUnits) {
  auto bitmap = TimeBitmap::periodic(period256, std::array{Slot{0x01}, Slot::none});
  bitmap.set(256, false);
  bitmap.set(1023, true);
  bitmap.setGroup(400, Slot::firstHalf);
  EXPECT_EQ(bitmap.encoded(), "0100000f01000180"_hex);
  EXPECT_TRUE(bitmap.isSet(15));
  EXPECT_FALSE(bitmap.isSet(16));
  EXPECT_EQ(bitmap.encoded(128, 512), "00000f"_hex);
  EXPECT_EQ(bitmap.encoded(0, 100), ByteString{});
}

TEST(ChannelSchedule, ShowsTheBitmapsThatItHas) {
  EXPECT_EQ(ChannelSchedule::none.description(), "Schedule for 0[None]: ");
  EXPECT_EQ((ChannelSchedule{ChannelInformation{36}, TimeBitmap::full, Slot::firstHalf}.description()),
            "Schedule for 36[5 GHz]:  Available Slot Bitmap[0-1024 TU: FFFFFFFFFFFFFFFF]"
            " Inflexible Slot Bitmap[0-1024 TU: 0F0F0F0F0F0F0F0F]");
}

}  // namespace
}  // namespace peerlink
