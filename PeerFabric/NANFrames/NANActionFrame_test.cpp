#include "PeerFabric/NANFrames/NANActionFrame.h"

#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using Header = NANActionFrame::Header;
using Message = NANManagementFrameType::ServiceDiscovery;

TEST(NANManagementFrameType, IsNamedByBothItsBytes) {
  const std::pair<ByteString, NANManagementFrameType> known[] = {
      {"1301"_hex, Message::subscribe},
      {"1303"_hex, Message::reserved},
      {"1801"_hex, NANActionFrameSubtype::rangingRequest},
      {"1807"_hex, NANActionFrameSubtype::datapathConfirm},
      {"18dd"_hex, NANActionFrameSubtype::vendorSpecificActionFrame},
  };
  for (const auto& [bytes, type] : known) {
    EXPECT_EQ(decodeValue<NANManagementFrameType>(bytes), type);
    EXPECT_EQ(encode(type), bytes);
  }
  for (const auto& bytes : {"1304"_hex, "1800"_hex, "180e"_hex, "1205"_hex}) {
    try {
      decodeValue<NANManagementFrameType>(bytes);
      ADD_FAILURE() << hexString(bytes);
    } catch (const WiFiError& error) {
      EXPECT_TRUE(error.is(ParsingError::incorrectType));
      EXPECT_EQ(error.description(), "Unable to deserialize the management frame type");
    }
  }
}

TEST(NANActionFrame, SendsOnlyItsProprietaryInformation) {
  const auto port = "00 0200 901f"_hex;
  const auto custom = "dd 0700 024d56 01 0100 01"_hex;
  const auto received = decodeValue<NANActionFrame>(encode("04 09 123456 1300"_hex, port, custom));
  EXPECT_EQ(received.oui, (OUI{{0x12, 0x34, 0x56}}));
  EXPECT_EQ(received.type, Message::publish);

  EXPECT_EQ(NANActionFrame::vendorSpecific(false, received.serviceSpecificInfo).encoded(),
            encode("04 09 506f9a 18dd"_hex, custom));
  EXPECT_EQ(NANActionFrame::vendorSpecific(true, received.serviceSpecificInfo).encoded(),
            encode("09 09 506f9a 18dd"_hex, custom));
  EXPECT_EQ(decodeValue<NANActionFrame>(encode("09 09 506f9a 18dd"_hex, port)).encoded(), std::nullopt);
  EXPECT_EQ(decodeValue<NANActionFrame>("04 09 506f9a 18dd"_hex), NANActionFrame::vendorSpecific(false, {}));
}

TEST(NANActionFrame, ReadsAsAHeaderOnlyWhenPublicAndOfTheAlliance) {
  EXPECT_EQ(decodeValue<Header>("04 09 506f9a 18ee  2a 0100 00  15 0300 02ffff"_hex),
            (Header{0x18, 0xEE, {NANAttribute::DeviceLinkQoS{2, 0xFFFF}}}));
  for (const auto& bytes : {"09 09 506f9a 1805"_hex, "04 0a 506f9a 1805"_hex, "04 09 123456 1805"_hex}) {
    EXPECT_THAT([&] { decodeValue<Header>(bytes); }, failsWith(ParsingError::incorrectType));
  }
}

}  // namespace
}  // namespace peerlink
