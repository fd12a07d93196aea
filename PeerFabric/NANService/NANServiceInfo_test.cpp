/*
 * Checks the envelope against literal bytes in both directions, then the generic attributes inside
 * it.
 */
#include "PeerFabric/NANService/NANServiceInfo.h"

#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using enum NANServiceInfo::ServiceProtocolType;
using Filter = NANGenericServiceProtocol::AttributeFilter;

TEST(NANServiceInfo, OpensOnlyAnEnvelopeThatItKnows) {
  // Type 00 is a known value, so its envelope is stripped, whereas 03 is unknown and keeps all its
  // bytes. The bare OUI is one byte short of an envelope.
  const std::pair<ByteString, NANServiceInfo> rows[] = {
      {"506f9a 02 0102"_hex, {generic, "0102"_hex}},        {"506f9a 01"_hex, {sonar, {}}},
      {"506f9a 00 aa"_hex, {reserved, "aa"_hex}},           {"506f9a 03 aa"_hex, {reserved, "506f9a 03 aa"_hex}},
      {"010203 02 aa"_hex, {reserved, "010203 02 aa"_hex}}, {"506f9a"_hex, {reserved, "506f9a"_hex}},
  };
  for (const auto& [bytes, info] : rows) EXPECT_EQ(decodeValue<NANServiceInfo>(bytes), info) << hexString(bytes);
  EXPECT_THAT([] { decodeValue<NANServiceInfo>({}); }, failsWith(ParsingError::lengthOutOfBounds));
}

TEST(NANServiceInfo, CarriesTheGenericServiceProtocol) {
  const NANGenericServiceProtocol attributes{.port = 8080};
  const auto info = NANServiceInfo::fromGenericServiceProtocol(attributes, Filter::all);
  // Both numbers are little-endian: length 2 as 0200, and port 8080 = 0x1F90 as 901f. The
  // attribute takes 1 + 2 + 2 = 5 bytes.
  EXPECT_EQ(info.encoded(), "506f9a 02 00 0200 901f"_hex);
  EXPECT_EQ(info.genericServiceProtocol(), attributes);
  EXPECT_EQ(textOf(info), "Generic Service 5 bytes");

  // The port is not a proprietary attribute, so nothing is left to send.
  EXPECT_EQ(NANServiceInfo::fromGenericServiceProtocol(attributes, Filter::proprietary).encoded(), std::nullopt);
  // The same bytes under another protocol type are not parsed.
  EXPECT_EQ((NANServiceInfo{sonar, info.data}.genericServiceProtocol()), std::nullopt);
}

}  // namespace
}  // namespace peerlink
