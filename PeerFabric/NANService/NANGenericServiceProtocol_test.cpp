#include "PeerFabric/NANService/NANGenericServiceProtocol.h"

#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using Info = NANGenericServiceProtocol;
using Filter = Info::AttributeFilter;
using Flag = Info::CustomAttributeFlag;

const auto standardBytes =
    "00 0200 901f  01 0100 11  02 0400 486f7374  03 0200 5456  04 0200 0161"
    "05 1000 00112233445566778899aabbccddeeff  06 0000"_hex;
const auto customBytes = "dd 0700 024d56 01 0100 05"_hex;
const Info::VendorSpecific foreignData{{{1, 2, 3}}, "aa"_hex};

Info fullInfo() {
  return {
      .port = 8080,
      .transportProtocol = Layer3Protocol::udp,
      .serviceName = NANServiceName::validate("Host"),
      .instanceName = "TV",
      .textInfo = "0161"_hex,
      .uuid = "00112233445566778899aabbccddeeff"_hex,
      .blob = ByteString{},
      .vendorAttribute = NANCustomAttributes{.datapathSubscribeID = 5},
  };
}

TEST(NANGenericServiceProtocol, WritesWhatTheFilterSelects) {
  EXPECT_EQ(fullInfo().encodedAttributes(Filter::standard), standardBytes);
  EXPECT_EQ(fullInfo().encodedAttributes(Filter::proprietary), customBytes);
  EXPECT_EQ(fullInfo().encodedAttributes(Filter::all), encode(standardBytes, customBytes));
}

TEST(NANGenericServiceProtocol, LeavesOutWhatItMustNotSend) {
  const std::pair<Info, std::optional<ByteString>> rows[] = {
      {{}, std::nullopt},
      {{.vendorAttribute = NANCustomAttributes{}}, std::nullopt},
      {{.vendorAttribute = foreignData}, std::nullopt},
      {{.vendorAttribute = Info::VendorSpecific{OUI::deviceVendor, "aa"_hex}}, "dd 0400 024d56 aa"_hex},
      {{.transportProtocol = Layer3Protocol::tcp, .blob = ByteString(65'535)}, "01 0100 06"_hex},
      {{.blob = ByteString(65'534)}, encode("06 feff"_hex, ByteString(65'534))},
  };
  for (const auto& [info, bytes] : rows) EXPECT_EQ(info.encodedAttributes(Filter::all), bytes);
}

TEST(NANGenericServiceProtocol, ReadsInAnyOrderAndTheLastOfAKindCounts) {
  const std::pair<ByteString, Info> rows[] = {
      {{}, {}},
      {encode(customBytes, standardBytes), fullInfo()},
      {"00 0200 0100  00 0300 0200ff"_hex, {.port = 2}},
      {"01 0200 06ff  03 0000"_hex, {.transportProtocol = Layer3Protocol::tcp, .instanceName = ""}},
      {"dd 0300 024d56"_hex, {.vendorAttribute = NANCustomAttributes{}}},
      {encode(customBytes, "dd 0400 010203 aa"_hex), {.vendorAttribute = foreignData}},
  };
  for (const auto& [bytes, info] : rows) EXPECT_EQ(Info::fromTLVData(bytes), info) << hexString(bytes);
}

TEST(NANGenericServiceProtocol, ABadAttributeIsDroppedAndHarmsNoOther) {
  for (const auto& bad :
       {"07 0100 aa"_hex, "00 0100 01"_hex, "01 0000"_hex, "01 0100 07"_hex, "02 0000"_hex, "02 0100 2a"_hex,
        "02 0200 61ff"_hex, encode("02 ff00"_hex, ByteString(255, 'a')), "03 0100 ff"_hex,
        encode("05 0f00"_hex, ByteString(15)), encode("05 1100"_hex, ByteString(17)), "dd 0200 024d"_hex,
        "dd 0300 010203"_hex, "dd 0600 024d56 01 0100"_hex}) {
    EXPECT_EQ(Info::fromTLVData(encode(standardBytes, customBytes, bad)), fullInfo()) << hexString(bad);
    EXPECT_EQ(Info::fromTLVData(encode(bad, "00 0200 0100"_hex)), Info{.port = 1}) << hexString(bad);
  }
}

TEST(NANGenericServiceProtocol, AListThatIsCutShortFailsWhole) {
  for (const auto& tail : {"06"_hex, "06 0500 01020304"_hex}) {
    const auto bytes = encode(standardBytes, tail);
    EXPECT_EQ(Info::fromTLVData(bytes), std::nullopt);
    EXPECT_THAT([&] { decodeValue<Info>(bytes); }, failsWith(ParsingError::lengthOutOfBounds));
  }
}

TEST(NANGenericServiceProtocol, CustomAttributesTakeThePlaceOfForeignData) {
  Info info{.vendorAttribute = foreignData};
  EXPECT_FALSE(info.hasCustomFlag(Flag::watchdogResetTriggered));
  EXPECT_TRUE(info.keepAliveDatapathIdentifiers().empty());

  info.setCustomFlag(Flag::watchdogResetTriggered, true);
  info.setKeepAliveDatapathIdentifiers({{3, {{2, 0, 0, 0, 0, 1}}}});
  EXPECT_TRUE(info.hasCustomFlag(Flag::watchdogResetTriggered));
  EXPECT_EQ(info.encodedAttributes(Filter::all), "dd 1100 024d56  00 0100 02  07 0700 03 020000000001"_hex);

  info.setCustomFlag(Flag::watchdogResetTriggered, false);
  info.setKeepAliveDatapathIdentifiers({});
  EXPECT_EQ(info.encodedAttributes(Filter::all), std::nullopt);
  EXPECT_FALSE(info.isEmpty());
}

TEST(NANGenericServiceProtocol, TextListsWhatIsPresent) {
  const Info info{
      .port = 80, .transportProtocol = Layer3Protocol::tcp, .blob = "0a"_hex, .vendorAttribute = foreignData};
  EXPECT_EQ(textOf(info), "80, TCP, 0A, 010203 AA");
}

}  // namespace
}  // namespace peerlink
