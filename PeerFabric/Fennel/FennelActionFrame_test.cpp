/*
 * Checks the decoding of frames, attributes, receive headers and election metrics against bytes
 * written out in hex. Most attribute tests wrap one element in a minimal frame and put a version
 * attribute behind it. That second attribute shows whether reading went on at the right place. The
 * tests separate two outcomes: content that is not understood costs only its attribute, while a
 * wrong length costs the whole frame.
 */
#include "PeerFabric/Fennel/FennelActionFrame.h"

#include <boost/container_hash/hash.hpp>
#include <gtest/gtest.h>

#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink::FennelActionFrame {
namespace {

using testing::ElementsAre;
using Metric = FennelElectionMetric;

constexpr WiFiAddress alice{{0x02, 0, 0, 0, 0, 0x0A}};
constexpr WiFiAddress bob{{0x02, 0, 0, 0, 0, 0x0B}};
constexpr WiFiAddress carol{{0x02, 0, 0, 0, 0, 0x0C}};

/// The attributes of a frame that has this element in front of a version attribute.
std::vector<FennelAttribute> attributesWith(std::uint8_t type, ByteView value) {
  // The length must go out as two bytes, so it is narrowed from `size_t` before it is encoded.
  const auto length = static_cast<std::uint16_t>(value.size());
  const auto frame = encode("7F 024D56 08 10 00 00 00000000 00000000"_hex, type, length, value, "15 0200 3401"_hex);
  return decodeValue<Frame>(frame).attributes;
}

// If the element was skipped, the version attribute is at the front and `std::get` throws, which
// fails the test.
template <class Payload>
Payload payloadOf(std::uint8_t type, ByteView value) {
  return std::get<Payload>(attributesWith(type, value).front().payload);
}

TEST(FennelActionFrame, ReadsAMasterIndication) {
  // Five elements give four attributes, because type 0x63 has no reader. In the service parameter,
  // the mask 5 has two bits set and two bytes follow it.
  const auto frame = decodeValue<Frame>(
      "80 024D56 08 34 03 01 B0040000 E8030000"
      "18 2800 02000000000A 02000000000B 01000000 02000000 F9010000 FA010000 03000000 04000000 05000000"
      "63 0200 EEEE"
      "06 0B00 40 1000 0700 05000000 AABB"
      "02 0C00 0300 C001 0C 0300 0000 02 5456"
      "10 0700 03 03 64656E C00C"_hex);
  // The metric F9010000 is 505, which has a name, while FA010000 is 506 and becomes a custom one.
  const Frame expected{ActionCategory::masterIndication,
                       OUI::deviceVendor,
                       8,
                       {0x34},
                       OUISubtype::masterIndication,
                       1,
                       1200,
                       1000,
                       {{ElectionParameter{alice, bob, 1, 2, Metric::Named::nonLoungeboxSoloAndPrivateElectionCapable,
                                           Metric::custom(506), 3, 4, 5}},
                        {ServiceParameter{ServiceParameter::Flag::wifiAwareMigration, 16, 7, {0x5, {0xAA, 0xBB}}}},
                        {ServiceResponse{DNSRecords::PTR{"TV", DNSRecords::Identifier::vidcast}}},
                        {Arpa{3, "den"}}}};
  // The texts are compared first because they make a mismatch easier to read.
  EXPECT_EQ(textOf(frame), textOf(expected));
  EXPECT_EQ(frame, expected);
  EXPECT_EQ(boost::hash<Frame>{}(frame), boost::hash<Frame>{}(expected));
}

TEST(FennelActionFrame, RefusesABadFixedPartOrALooseEnd) {
  // The first two rows have an unknown category and an unknown subtype. The others end too soon:
  // inside the last fixed field, inside an element's length, and inside a value. The last row
  // shows that even an element of unknown type must be complete.
  const std::pair<ByteString, ParsingError> rows[] = {
      {"7E 024D56 08 10 00 00 00000000 00000000"_hex, ParsingError::incorrectType},
      {"7F 024D56 08 10 01 00 00000000 00000000"_hex, ParsingError::incorrectType},
      {"7F 024D56 08 10 00 00 00000000 000000"_hex, ParsingError::lengthOutOfBounds},
      {"7F 024D56 08 10 00 00 00000000 00000000 15 02"_hex, ParsingError::lengthOutOfBounds},
      {"7F 024D56 08 10 00 00 00000000 00000000 63 0300 EEEE"_hex, ParsingError::lengthOutOfBounds},
  };
  for (const auto& row : rows) {
    EXPECT_THAT([&] { decodeValue<Frame>(row.first); }, failsWith(row.second)) << hexString(row.first);
  }
}

TEST(FennelActionFrame, ReadsEachAttributeAndGoesOnBehindIt) {
  using enum ChannelFlag;
  using Info = ChannelInformation;
  // The EE bytes stand where the reader ignores the content, as in type 23, where 0201 gives
  // 0x0102 and the next byte is dropped. In type 33, each entry is a channel, a class and a signed
  // preference, so 95 83 FB is channel 149 with preference -5.
  const std::tuple<std::uint8_t, ByteString, FennelAttribute> rows[] = {
      {0, "EEEE"_hex, {SSTHRequest{}}},
      {1, "0100 0200"_hex, {ServiceRequest{1, 2, {}}}},
      {1, "0100 0200 0304"_hex, {ServiceRequest{1, 2, {3, 4}}}},
      {4,
       "01 0200 03 04 0500 0600 0700 0800 0900 0A00 0B 0C 0D 0E 02000000000A 0F 10 1100 FFFF  00 00 EEEEEEEE 06"_hex,
       {SynchronizationParameter{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, alice, 15, 16, 17, -1, {{Info{6}}}}}},
      {5,
       "01 0200 03 04 02000000000A 3D000000 3E000000"_hex,
       {DeprecatedElectionParameter{1, 2, 3, 4, alice, Metric::Named::initial, Metric::custom(62)}}},
      {6, "00 0100 0200 00000000 EEEE"_hex, {ServiceParameter{{}, 1, 2, {}}}},
      {7, "0100 0200 03 FFFF"_hex, {EnhancedDataRateCapabilities{1, 2, 3, {0xFF, 0xFF}}}},
      {16, "FF 00"_hex, {Arpa{0xFF, ""}}},
      {17, "C0 00"_hex, {IEEE80211InformationElement{IEEE80211InformationElement::VeryHighThroughputOperation{}}}},
      {20, "02000000000A 02000000000B"_hex, {SyncTreePath{{alice, bob}}}},
      {22, "01 C8 AA"_hex, {PeerMACAddressListBloomFilter{1, 200, {0xAA}}}},
      {23, "0201 EE"_hex, {NANSynchronization{0x0102}}},
      {31,
       "81 02000000000A 95 C4 0600 24FF 3400 0000"_hex,
       {RealtimeGroup{0x81, alice, {149}, {-60}, {Info{6}, Info{36}, Info{52}, Info::none}}}},
      {33,
       "EEEEEEEE 06 51 03 25 83 05 95 83 FB 25 85 00"_hex,
       {PreferredChannels{Info{6, width20MHz},
                          {{Info{37, {band6GHz, width20MHz}}, 5},
                           {Info{149, {band6GHz, width20MHz}}, -5},
                           {Info{37, {band6GHz, width80MHz}}, 0}}}}},
  };
  // The unary plus prints the type as a number and not as a character.
  for (const auto& [type, value, attribute] : rows) {
    EXPECT_THAT(attributesWith(type, value), ElementsAre(attribute, FennelAttribute{Version{{0x34}, 1}})) << +type;
  }
}

using Element = std::pair<std::uint8_t, ByteString>;

TEST(FennelActionFrame, LeavesOutAnAttributeThatItDoesNotUnderstand) {
  // The lengths in these rows are consistent, and only the content is unknown or unusable. The
  // version attribute is then the one that remains.
  const Element elements[] = {
      {3, {}},
      {2, "0300 C001 1C 0100 0000 00"_hex},  // an address record
      {16, "00 02 C328"_hex},                // not UTF-8
      {17, "DD 00"_hex},
      {18, "00 04 00000000 06"_hex},           // a fifth encoding
      {33, "00000000 06 00 00"_hex},           // class 0
      {33, "00000000 06 51 01 24 73 00"_hex},  // prefers 5 GHz
  };
  for (const auto& [type, value] : elements) EXPECT_EQ(attributesWith(type, value).size(), 1) << hexString(value);
}

TEST(FennelActionFrame, IsLostWithAnAttributeOfTheWrongLength) {
  // Many of these rows miss by a single byte: an election parameter needs 40 bytes and gets 39,
  // and a realtime group needs 17 and gets 16. In others an inner count promises more than
  // follows, as in type 18, where 03 announces four channels and three are there.
  const Element elements[] = {
      {1, ByteString(3)},
      {4, ByteString(39)},
      {6, "00 0000 0000 05000000 AA"_hex},
      {6, "00 0000 0000 05000000 AABBCC"_hex},
      {12, "0100 02000000000A 06"_hex},
      {12, "0800 03 6162"_hex},
      {16, "00 02 61"_hex},
      {18, "03 00 00000000 060606"_hex},
      {20, ByteString(13)},
      {24, ByteString(39)},
      {31, ByteString(16)},
      {33, "00000000 06 51 02 25 83 05"_hex},
  };
  for (const auto& element : elements) {
    EXPECT_THAT([&] { attributesWith(element.first, element.second); }, failsWith(ParsingError::lengthOutOfBounds))
        << +element.first;
  }
}

TEST(FennelActionFrame, ReadsChannelSequencesInFourEncodings) {
  // The first byte is the number of channels less one, and the second picks the encoding. A 40 MHz
  // channel is given by its centre, so 6 with the extension above becomes 8. An entry that yields
  // no channel, such as 7334, stays in the list as 0[None] and keeps its place.
  const std::pair<ByteString, std::string_view> rows[] = {
      {"02 00 EEEEEEEE 06 34 00"_hex, "[6[2.4 GHz], 52[5 GHz, DFS], 0[None]]"},
      {"01 01 EEEEEEEE 2E06 1D28"_hex, "[8[2.4 GHz, 40 MHz, Extension Channel Above], 38[40 MHz]]"},
      {"03 01 EEEEEEEE 2824 0502 02DE 2E00"_hex, "[36[5 GHz, 20 MHz], 2[2.4 GHz, 10 MHz], 222[None], 0[None]]"},
      {"01 02 EEEEEEEE 0795 FF06"_hex, "[149[5 GHz], 6[2.4 GHz]]"},
      {"02 03 EEEEEEEE 5106 7334 8034"_hex, "[6[2.4 GHz, 20 MHz], 0[None], 52[5 GHz, 80 MHz, DFS]]"},
  };
  for (const auto& [value, text] : rows) {
    EXPECT_EQ(textOf(payloadOf<FennelChannelSequenceParameter>(18, value).channelSequence), text);
  }
  // A count byte of FF means 256 channels, which a plain 8-bit count could not express.
  const auto longest = encode("FF 00 00000000"_hex, ByteString(256, 6));
  EXPECT_EQ(payloadOf<FennelChannelSequenceParameter>(18, longest).channelSequence.size(), 256);
}

TEST(FennelActionFrame, ReadsThePartsOfADataPathStateThatItsFlagsName) {
  using enum UnicastMasterIndicationOptions;
  // The flags are little-endian, so 0F93 is 0x930F. The second row, 0x6CF0, sets exactly the bits
  // that the first leaves clear, and none of them brings a field. On the air the Fennel address
  // comes before the SSID, unlike in the struct. An SSID that is not UTF-8 is left out without
  // losing the attribute.
  const std::pair<ByteString, DataPathState> rows[] = {
      {"0F93 555300 0700 02000000000A 2C00 02000000000B 02000000000C 02 6162 0400 03000000"
       "7500 0100 02000000 DC050000 03000000 04000000"_hex,
       {CountryCode::unitedStates, Channel{7}, alice, Channel{44}, bob, "ab", carol, legacyVidcastStart, true, 1, 2,
        true, true, 1500ms, 3, 4}},
      {"F06C"_hex, {}},
      {"0800 02 FFFE"_hex, {}},
      {"0010 0000 00000003"_hex, {.unicastOptions = fastDiscovery}},
      {"0010 0000 07000000"_hex, {.unicastPeerCachingIndication = true}},
      {"0080 4400 02000000"_hex, {.rootLoopFreeCounter = 2, .supportsDFSProxy = true}},
  };
  for (const auto& [value, state] : rows) EXPECT_EQ(textOf(payloadOf<DataPathState>(12, value)), textOf(state));
}

TEST(FennelActionFrame, ReadsTheDriversReceiveHeader) {
  // The EEEEEEEE is padding that aligns the 64-bit TSF, whose low half comes first: 09000000
  // 01000000 is 0x100000009. C4 is -60 as a signed byte.
  const auto header = decodeValue<Header>(
      "02000000000A 02000000000B 01000000 34000000 02000000 05000000 64000000 D0070000 06000000 07000000 C4FFFFFF"
      "08000000 EEEEEEEE 0900000001000000 FFFFFFFF C4C50000"_hex);
  const ChannelInformation channel{52, ChannelFlag::width20MHz};
  EXPECT_EQ(header, (Header{alice, bob, channel, 5, 100ms, 2s, 6, 7, -60, 8, 0x1'0000'0009, 0xFFFFFFFF, {-60, -59}}));
}

TEST(FennelElectionMetric, OrdersByNumberButEqualsByKind) {
  const Metric initial{Metric::Named::initial};
  EXPECT_EQ(encode(initial), "3D000000"_hex);
  EXPECT_NE(initial, Metric::custom(61));
  // Equality also compares the name, but the ordering looks only at the number, so these two are
  // equivalent without being equal.
  EXPECT_TRUE(std::is_eq(initial <=> Metric::custom(61)));
  // Numbers compare as unsigned. As a signed value this one would be negative and sort below 61.
  EXPECT_LT(initial, Metric::custom(0x80000000));
}

}  // namespace
}  // namespace peerlink::FennelActionFrame
