#include "PeerFabric/NANService/NANCustomAttributes.h"

#include "testing/Failures.h"
#include "testing/P256BasePoint.h"

namespace peerlink {
namespace {

using Flags = BitSet<NANCustomAttributes::Flag>;
using Requester = NANInternetSharingStatistics::Requester;
using enum InternetSharingPolicyChannelState;

NANCustomAttributes read(const ByteString& bytes) { return decodeValue<NANCustomAttributes>(bytes); }

NANCustomAttributes fullRecord() {
  return {
      .flags = Flags{0x07},
      .datapathSubscribeID = 5,
      .publicKey = basePoint(),
      .publisherAuthenticationToken = ByteString{},
      .encryptedSignature = "5151"_hex,
      .encryptedExtraServiceSpecificInfo = "e5"_hex,
      .keepAliveUUID = platform::UUID::parse("00112233-4455-6677-8899-AABBCCDDEEFF"),
      .keepAliveDatapathIdentifiers = {{{3, {{2, 0, 0, 0, 0, 1}}}, {4, {{2, 0, 0, 0, 0, 2}}}}},
      .internetSharingStatistics = Requester{2s, dfsChannel},
  };
}

TEST(NANCustomAttributes, TravelsAsElementsInAscendingOrder) {
  const auto bytes = encode("00 0100 07  01 0100 05  02 4000"_hex, basePointBytes(),
                            "03 0000  04 0200 5151  05 0100 e5  06 1000 00112233445566778899aabbccddeeff"
                            "07 0e00 03 020000000001 04 020000000002  08 0500 02000000 04"_hex);
  EXPECT_EQ(fullRecord().encoded(), bytes);
  EXPECT_EQ(read(bytes), fullRecord());
}

TEST(NANCustomAttributes, LeavesOutWhatIsEmptyOrTooLong) {
  EXPECT_EQ(NANCustomAttributes{}.encoded(), std::nullopt);
  const NANCustomAttributes record{.datapathSubscribeID = 5, .encryptedSignature = ByteString(65'535)};
  EXPECT_EQ(record.encoded(), "01 0100 05"_hex);
}

TEST(NANCustomAttributes, ToleratesWhatANewerPeerMaySend) {
  const std::pair<ByteString, NANCustomAttributes> rows[] = {
      {"09 0100 aa  ff 0000  01 0100 05"_hex, {.datapathSubscribeID = 5}},
      {"00 0300 02ffff"_hex, {.flags = Flags{0x02}}},
      {"03 0100 aa  03 0100 bb"_hex, {.publisherAuthenticationToken = "bb"_hex}},
      {"06 1100 00112233445566778899aabbccddeeff 99"_hex, {.keepAliveUUID = fullRecord().keepAliveUUID}},
      {"07 0000"_hex, {.keepAliveDatapathIdentifiers = std::vector<NANPeerServiceIdentifier>{}}},
      {encode("08 0500 02000000 05  02 4000"_hex, basePointBytes()), {.publicKey = basePoint()}},
  };
  for (const auto& [bytes, record] : rows) EXPECT_EQ(read(bytes), record) << hexString(bytes);
}

TEST(NANCustomAttributes, ABadElementFailsTheRecord) {
  for (const auto& bytes : {"00 0000"_hex, "01 0000"_hex, "02 0000"_hex, "03 0200 aa"_hex, "08 0400 02000000"_hex,
                            encode("06 0f00"_hex, ByteString(15)), encode("07 0d00"_hex, ByteString(13))}) {
    EXPECT_THAT([&] { read(bytes); }, failsWith(ParsingError::lengthOutOfBounds)) << hexString(bytes);
  }
  EXPECT_THAT([] { read(encode("02 4000"_hex, ByteString(64, 1))); }, failsWith(ParsingError::incorrectType));
}

TEST(NANCustomAttributes, TextNamesTheSecurityFieldsWithoutTheirBytes) {
  EXPECT_EQ(textOf(NANCustomAttributes{}), "CustomAttributes(security: [])");
  EXPECT_EQ(textOf(fullRecord()),
            "CustomAttributes(flags: [Watchdog Reset Triggered, Further Service Discovery Request], "
            "datapathSubscribeID: 5, "
            "security: [Public OWE Key, Authentication Token, Encrypted Signature, Encrypted SSI], "
            "keepAliveUUID: 00112233-4455-6677-8899-AABBCCDDEEFF, "
            "keepAliveDatapathIdentifiers: [02:00:00:00:00:01[3], 02:00:00:00:00:02[4]], "
            "internetSharingStatistics: Requester(dhcpDelay: 2.00 seconds, policy: dfsChannel))");
}

TEST(NANInternetSharingStatistics, ARequestersDelayTravelsAsSaturatedWholeSeconds) {
  const std::pair<TimeInterval, ByteString> rows[] = {
      {2999ms, "02000000 01"_hex},
      {-1500ms, "ffffffff 01"_hex},
      {TimeInterval::never(), "ffffff7f 01"_hex},
      {-3'000'000'000s, "00000080 01"_hex},
  };
  for (const auto& [delay, bytes] : rows) EXPECT_EQ(encode(Requester{delay, on2_4GHz}), bytes) << textOf(delay);
  EXPECT_EQ(decodeValue<Requester>("ffffffff 01"_hex), (Requester{-1s, on2_4GHz}));
}

}  // namespace
}  // namespace peerlink
