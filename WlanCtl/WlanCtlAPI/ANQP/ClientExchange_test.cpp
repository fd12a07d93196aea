/*
 * Drives the exported builders and parsers with frames written out in hexadecimal, their numbers
 * in little-endian order. `parse` returns the status together with a dictionary that was empty
 * before the call, so a comparison with `Parsed` fails for an unexpected key as well as for a
 * missing one. `anqpElement` puts the header in front of the data of a single element.
 */
#include <gtest/gtest.h>

#include "WlanCtl/Morvane80211ANQP.h"
#include "platform/log/Log.h"
#include "testing/BoundLibrary.h"
#include "testing/ElementBytes.h"
#include "testing/RecordBytes.h"

namespace wlanctl {
namespace {

using namespace platform;

using Parsed = std::pair<std::int32_t, Value>;

Parsed parse(decltype(Deskware_Morvane80211ANQPParseANQPData)* parser, const ByteString& bytes) {
  Value result = Dictionary{};
  const auto status = parser(bytes.data(), bytes.size(), borrowedRef(result));
  return {status, result};
}

// The length is written as one byte and a zero, the little-endian form of 16 bits, so `data` must
// not be longer than 255 bytes.
ByteString anqpElement(std::uint16_t infoID, const ByteString& data) {
  return copyOf(bytesOf(infoID)) + ByteString{static_cast<std::uint8_t>(data.size()), 0} + data;
}

TEST(ANQPBuilders, AppendOneBehindTheOther) {
  BoundLibrary library;
  Value data = ByteString{}, infoIDs = Array{258, "no number", 263}, subtypes = Array{2, 3}, none = Array{};
  const auto out = borrowedRef(data);
  const auto appendHeader = Deskware_Morvane80211ANQPAppendMorvaneActionFrameHeader;

  EXPECT_EQ(appendHeader(library.handle, "2:0:5e:a:45", 6, 7, 8, out), kM11GenericErr);
  EXPECT_EQ(appendHeader(library.handle, "2:0:5e:a:45:e6", 0, 7, 8, out), kM11ParamErr);
  EXPECT_EQ(Deskware_Morvane80211ANQPAppendIEEEQueryList(borrowedRef(none), out), kM11ParamErr);
  // 32768 entries of 2 bytes make 65536, one more than a 16-bit length can tell.
  Value tooMany = Array(32768, 258);
  EXPECT_EQ(Deskware_Morvane80211ANQPAppendIEEEQueryList(borrowedRef(tooMany), out), kM11ParamErr);

  EXPECT_EQ(appendHeader(library.handle, "2:0:5e:a:45:e6", 6, 7, 8, out), 0);
  EXPECT_EQ(Deskware_Morvane80211ANQPAppendGASInitialRequestHeader(5, 20, out), 0);
  EXPECT_EQ(Deskware_Morvane80211ANQPAppendIEEEQueryList(borrowedRef(infoIDs), out), 0);
  EXPECT_EQ(Deskware_Morvane80211ANQPAppendHS20QueryList(borrowedRef(subtypes), out), 0);
  EXPECT_EQ(Deskware_Morvane80211ANQPAppendGASComebackRequest(5, out), 0);
  const auto header = recordBytes(72, {{0, "02005e0a45e6"_hex}, {12, {1}}, {16, {6}}, {28, {7}}, {36, {8}}});
  // The refused calls above have left no bytes. "no number" sits in the list as 0000, and 0600
  // counts three IDs of 2 bytes. In the Hotspot 2.0 element, 0800 counts the OUI, the type, the
  // subtype, the zero after it and two entries: 3 + 1 + 1 + 1 + 2.
  EXPECT_EQ(data, Value{header + "040a05 6c020000 1400  0001 0600 0201 0000 0701"_hex +
                        "dddd 0800 506f9a11 0100 0203  040c05"_hex});
}

TEST(GASResponses, GiveTheirFieldsAndKeepThemWhenTheDataIsCut) {
  const auto initial = Deskware_Morvane80211ANQPParseGASInitialResponse;
  Dictionary expected{{"GAS_DIALOG_TOKEN", 5}, {"GAS_STATUS", 0x3B}, {"GAS_COMEBACK_DELAY", 1}};
  // The length says 3 where 2 bytes follow. The call fails, but the fields in front of the data
  // stay.
  EXPECT_EQ(parse(initial, "040b05 3b00 0100 6c025500 0300 aabb"_hex), Parsed(kM11FormatErr, expected));
  expected.set("GAS_RESPONSE_DATA", "aabb"_hex);
  EXPECT_EQ(parse(initial, "040b05 3b00 0100 6c025500 0200 aabb cc"_hex), Parsed(0, expected));
  // In turn: a length cut to one byte, a protocol other than ANQP, the action of a comeback
  // response, and category 5. None of them gets as far as setting a key.
  for (const auto& frame : {"040b05 3b00 0100 6c025500 00"_hex, "040b05 3b00 0100 6c025501 0000"_hex,
                            "040d05 3b00 0100 6c025500 0000"_hex, "050b05 3b00 0100 6c025500 0000"_hex}) {
    EXPECT_EQ(parse(initial, frame), Parsed(kM11FormatErr, Dictionary{}));
  }

  expected.set("GAS_FRAGMENT_ID", 1);
  expected.set("GAS_MORE_FRAGMENTS", true);
  // The fragment byte 81 has the number in its low seven bits and the flag for more fragments in
  // the top one, hence 1 and true.
  EXPECT_EQ(parse(Deskware_Morvane80211ANQPParseGASComebackResponse, "040d05 3b00 81 0100 6c027f00 0200 aabb"_hex),
            Parsed(0, expected));
}

TEST(ActionFrameRecord, HandsGASResponsesOn) {
  const auto header = recordBytes(72, {{0, "02005e0a45e6"_hex}});
  const auto record = [&](const ByteString& frame) {
    return parse(Deskware_Morvane80211ANQPParseActionFrame, header + frame);
  };
  Dictionary expected{{"ACT_FRM_BSSID", "02:00:5e:0a:45:e6"}};
  // One byte is too short for a category and an action, yet the address from the record header is
  // kept.
  EXPECT_EQ(record("04"_hex), Parsed(kM11FormatErr, expected));
  expected.set("ACT_FRM_CATEGORY", 5);
  expected.set("ACT_FRM_ACTION_TYPE", 11);
  // Category 5 is not the public one, so 0b is not taken for a GAS response and two bytes are
  // enough. With category 4 the same length is an error.
  EXPECT_EQ(record("050b"_hex), Parsed(0, expected));
  EXPECT_EQ(record("040b"_hex).first, kM11FormatErr);
  EXPECT_EQ(record("040b05 0000 0000 6c027f00 0100 aa"_hex).second["GAS_RESPONSE_DATA"], Value{"aa"_hex});
  EXPECT_EQ(record("040d05 0000 02 0000 6c027f00 0000"_hex).second["GAS_FRAGMENT_ID"], Value{2});
}

TEST(ANQPElements, EachKindGivesItsKeys) {
  using D = Dictionary;
  // Some values do not read straight off the bytes. As a signed 16-bit number, dddd is -0x2223.
  // The 08 before a venue name counts the language code too, and the byte order mark efbbbf is
  // dropped. In 0d the low two bits are for IPv6 (1), the next two for IPv4 (3). Cellular digits
  // are swapped within each byte: 136054 gives 310456, its 6 moved to the end, while the f of
  // 13f054 keeps its place in 310F45.
  const std::tuple<std::uint16_t, ByteString, D> cases[] = {
      {257, "0101 0201 dddd"_hex, {{"ANQP_CAPABILITY_LIST", Array{257, 258, -0x2223}}}},
      {258, "0208"_hex, {{"ANQP_VENUE_NAME_INFO", D{{"ANQP_VENUE_GROUP", 2}, {"ANQP_VENUE_TYPE", 8}}}}},
      {258,
       "0208 08 656e67 efbbbf 6869"_hex,
       {{"ANQP_VENUE_NAME_INFO",
         D{{"ANQP_VENUE_GROUP", 2},
           {"ANQP_VENUE_TYPE", 8},
           {"ANQP_VENUE_NAMES", Array{D{{"ANQP_LANG_CODE", "eng"}, {"ANQP_VENUE_OPERATOR_NAME", "hi"}}}}}}}},
      {260,
       "00 0000 02 0100 75"_hex,
       {{"ANQP_NET_AUTH_TYPE",
         Array{D{{"ANQP_NET_AUTH_TYPE_INDICATOR", 0}},
               D{{"ANQP_NET_AUTH_TYPE_INDICATOR", 2}, {"ANQP_NET_AUTH_TYPE_REDIRECT_URL", "u"}}}}}},
      {261,
       "04 5a03ba17 03 5a03ba 06 baa2d06f0000"_hex,
       {{"ANQP_ROAMING_CONSORTIUM_OI_LIST", Array{"5A03BA17", "5A03BA"}},
        {"ANQP_OPENROAMING_RCOI_TYPE", Array{1, 0}},
        {"ANQP_OPENROAMING_RCOI_ID_TYPE", Array{7, 10}},
        {"ANQP_OPENROAMING_RCOI_PID", Array{1, 0}},
        {"ANQP_OPENROAMING_RCOI_QOS", Array{0, 3}}}},
      {262,
       "0d"_hex,
       {{"IEEE_IP_ADDR_TYPE_AVAILABILITY_ELMT",
         D{{"IP_TYPE_AVAILABILITY_IPV4", 3}, {"IP_TYPE_AVAILABILITY_IPV6", 1}}}}},
      {263,
       "0200 0500 00 01 61 ffff 0300 01 01 62"_hex,
       {{"ANQP_NAI_REALM_LIST", Array{D{{"ANQP_NAI_REALM_ENCODING_TYPE", 0}, {"ANQP_NAI_REALM_NAME", "a"}},
                                      D{{"ANQP_NAI_REALM_ENCODING_TYPE", 1}, {"ANQP_NAI_REALM_NAME", "b"}}}}}},
      {264, "00090007 02 13f054 136054"_hex, {{"ANQP_CELL_NETWORK_INFO", Array{"310F45", "310456"}}}},
      {264, "00030001 00"_hex, {{"ANQP_CELL_NETWORK_INFO", Array{}}}},
      {268, "01 61 02 6263"_hex, {{"ANQP_DOMAIN_NAME_LIST", Array{"a", "bc"}}}},
      {0xDDDD, "506f9a11 0200 02030405"_hex, {{"HS_CAP_LIST_ELMT", Array{2, 3, 4, 5}}}},
      {0xDDDD,
       "506f9a11 0300 04 656e67 6f  09 646575"_hex,
       {{"ANQP_OPERATOR_NAMES_LIST", Array{D{{"ANQP_LANG_CODE", "eng"}, {"ANQP_OPERATOR_NAME", "o"}}}}}},
      {0xDDDD,
       "506f9a11 0400 05 10270000 e8030000 20 30 0201"_hex,
       {{"HS_WAN_METRICS_ELMT", D{{"LINK_STATUS", 1},
                                  {"SYMMETRIC_LINK", true},
                                  {"AT_CAPACITY", false},
                                  {"DOWNLINK_SPEED", 10000},
                                  {"UPLINK_SPEED", 1000},
                                  {"DOWNLINK_LOAD", 0x20},
                                  {"LOAD_MEASUREMENT_DURATION", 258}}}}},
      {0xDDDD,
       "506f9a11 0500 06 bb01 01"_hex,
       {{"HS_CONNECTION_CAP_ELMT",
         D{{"CONNECTION_CAP_LIST", Array{D{{"IP_PROTOCOL", 6}, {"PORT_NUMBER", 443}, {"PROTO_PORT_STATUS", 1}}}}}}}},
  };
  for (const auto& [infoID, data, expected] : cases) {
    EXPECT_EQ(parse(Deskware_Morvane80211ANQPParseANQPData, anqpElement(infoID, data)), Parsed(0, expected));
  }
}

TEST(ANQPElements, AMalformedOneCostsOnlyItself) {
  const Simulation simulation;
  const LogCapture log;
  // An example of a broken length: the second realm list allows 3 bytes for its realm, but 00 02
  // 61 62 takes 4. The last two entries are unknown rather than malformed: another type after the
  // OUI, and a subtype that has no reader.
  const std::pair<std::uint16_t, ByteString> malformed[] = {
      {258, "02"_hex},
      {258, "0208 02 656e"_hex},
      {258, "0208 05 656e67"_hex},
      {260, "02 0200 75"_hex},
      {261, "03 5a03ba 04 5a03ba"_hex},
      {262, "0d00"_hex},
      {263, "0200 0300 00 01 61"_hex},
      {263, "0100 0300 00 02 61 62"_hex},
      {263, "0100 0300 00 01 ff"_hex},
      {264, "00090007 02 13f054"_hex},
      {264, "00090007"_hex},
      {268, "01 61 02 62"_hex},
      {268, "01 ff"_hex},
      {0xDDDD, "506f9a11 0300 02 656e 00"_hex},
      {0xDDDD, "506f9a11 0400 05 10270000 e8030000 20 30 02"_hex},
      {0xDDDD, "506f9a11 0500 06 bb01 01 06"_hex},
      {0xDDDD, "506f9a12 0200 02030405"_hex},
      {0xDDDD, "506f9a11 0700 02030405"_hex},
  };
  // This one stands behind the bad element, so its key proves that reading went on at the right
  // place.
  const auto sound = anqpElement(257, "0101"_hex);
  const Dictionary expected{{"ANQP_CAPABILITY_LIST", Array{257}}};
  for (const auto& [infoID, data] : malformed) {
    EXPECT_EQ(parse(Deskware_Morvane80211ANQPParseANQPData, anqpElement(infoID, data) + sound), Parsed(0, expected))
        << hexString(data);
  }
  // The byte ff cannot occur in UTF-8. A name with it costs its element and leaves a line in the
  // log.
  EXPECT_TRUE(log.contains("_parseAnqpRealmList: error creating domainNameStr"));
  EXPECT_TRUE(log.contains("_parseDomainNameList: error creating domainNameStr"));
  EXPECT_EQ(log.count("HS20 subtype 7 is not implemented yet"), 1);

  // Here the list itself breaks off: 0a00 promises 10 bytes where 6 follow, and the second ends
  // inside the 4-byte header. The call fails but keeps the element before the cut.
  for (const auto& cut : {"0c01 0a00 05 6162636465"_hex, "0c01 00"_hex}) {
    EXPECT_EQ(parse(Deskware_Morvane80211ANQPParseANQPData, sound + cut), Parsed(kM11FormatErr, expected));
  }
}

}  // namespace
}  // namespace wlanctl
