#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

#include <gtest/gtest.h>

#include "WlanCtl/WlanCtlAPI/Fields/Member.h"

namespace wlanctl {
namespace {

using namespace fields;
using platform::ByteString;

constexpr Field sample[] = {
    {0, i8, "CHANNEL"},
    {1, bit(2), "FLAG", mayBeAbsent | unlessZero},
    {1, bits(6, 4, i8), "BITS"},
    {4, mac, "BSSID", mayBeAbsent | unlessZero},
    {11, data(3).countedAt(10, 1), "DATA"},
    {14, text(4), "NAME"},
    {20, channelEntry.times(2).countedAt(18, 2), "LIST"},
};
static_assert(fitsRecord(sample, 44) && !fitsRecord(sample, 43));

const Dictionary sampleValues{
    {"CHANNEL", -107},
    {"FLAG", true},
    {"BITS", 9},
    {"BSSID", "2:0:5e:a:45:e6"},
    {"DATA", ByteString{7, 8}},
    {"NAME", "abc"},
    {"LIST", Array{Dictionary{{"CHANNEL", 36}, {"CHANNEL_FLAGS", 18}}}},
};

ByteString sampleRecord() {
  ByteString record{149, 0x44, 2, 0, 2, 0, 0x5E, 0xA, 0x45, 0xE6, 2, 7, 8, 0, 'a', 'b', 'c', 0, 1, 0};
  record.resize(44);
  record[24] = 36;
  record[28] = 18;
  return record;
}

TEST(Fields, OneTableReadsAndWrites) {
  EXPECT_EQ(readFields(sampleRecord(), sample), sampleValues);
  ByteString record(44);
  ASSERT_TRUE(writeFields(record, sample, sampleValues));
  EXPECT_EQ(record, sampleRecord());
}

TEST(Fields, CountsAreCutToTheRoomAndToTheBytes) {
  auto record = sampleRecord();
  record[10] = record[18] = record[19] = 0xFF;
  EXPECT_EQ(readFields(record, sample)["DATA"], (ByteString{7, 8, 0}));
  EXPECT_EQ(readFields(record, sample)["LIST"].get<Array>()->size(), 2U);
  record.resize(43);
  EXPECT_EQ(readFields(record, sample)["LIST"].get<Array>()->size(), 1U);
  record.resize(17);
  EXPECT_FALSE(readFields(record, sample).contains("NAME"));
}

TEST(Fields, WritingRefusesWhatDoesNotFit) {
  const auto entry = sampleValues["LIST"].get<Array>()->front();
  const std::pair<const char*, Value> faults[] = {
      {"CHANNEL", 256},
      {"CHANNEL", true},
      {"FLAG", 1},
      {"BITS", 16},
      {"NAME", "abcd"},
      {"BSSID", "2:0:5e:a:45"},
      {"DATA", ByteString(4)},
      {"LIST", entry},
      {"LIST", Array{entry, entry, entry}},
      {"LIST", Array{Dictionary{}}},
  };
  for (const auto& [key, value] : faults) {
    auto values = sampleValues;
    values.set(key, value);
    ByteString record(44);
    EXPECT_FALSE(writeFields(record, sample, values)) << key << " = " << value.description();
  }
}

TEST(Fields, NumbersFitSignedOrUnsigned) {
  EXPECT_EQ(fieldBits(-128, 1), 0x80U);
  EXPECT_EQ(fieldBits(255, 1), 0xFFU);
  EXPECT_EQ(fieldBits(-3.0, 2), 0xFFFDU);
  EXPECT_EQ(fieldBits(-1, 8), ~std::uint64_t{0});
  for (const Value& value : Array{-129, 256, 1.5, ~std::uint64_t{0}, "1"}) EXPECT_FALSE(fieldBits(value, 1));
}

TEST(Texts, AddressesAndNames) {
  EXPECT_EQ(paddedMACText(MACAddress{2, 0, 0x5E, 0xA, 0x45, 0xE6}), "02:00:5e:0a:45:e6");
  EXPECT_EQ(ssidText(ByteString{0xC3, 0xA9}), "é");
  EXPECT_EQ(ssidText(ByteString{0x80, 0xE9}), "€é");
}

}  // namespace
}  // namespace wlanctl
