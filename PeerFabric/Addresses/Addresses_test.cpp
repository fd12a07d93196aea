/*
 * Checks the address types through their public functions: parsing from bytes, ordering, text
 * forms and the addresses derived from a MAC address. Hex literals go in through fromData or the
 * decoder, and results are compared as text, bytes or values. The cases also fix which parsers
 * demand an exact length and which take the front of longer input.
 */
#include <set>

#include <gtest/gtest.h>

#include "PeerFabric/Addresses/InterfaceIdentifier.h"
#include "PeerFabric/Addresses/Layer3Protocol.h"
#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "platform/queue/Simulation.h"
#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

WiFiAddress mac(ByteView bytes) { return WiFiAddress::fromData(bytes).value(); }

TEST(WiFiAddress, TakesExactlySixBytesAndKeepsTheirOrder) {
  EXPECT_EQ(textOf(mac("0A1B2C3D4E5F"_hex)), "0a:1b:2c:3d:4e:5f");
  EXPECT_EQ(textOf(WiFiAddress::nanClusterIDBase), "50:6f:9a:01:00:00");
  EXPECT_FALSE(WiFiAddress::fromData("0102030405"_hex));
  EXPECT_FALSE(WiFiAddress::fromData("01020304050607"_hex));
  // The bytes compare as unsigned numbers from the first one on; signed bytes would put 80 before
  // 7F.
  EXPECT_LT(mac("7FFFFFFFFFFF"_hex), mac("800000000000"_hex));
}

TEST(WiFiAddress, DerivesAddressesForOurOwnInterfaces) {
  EXPECT_EQ(mac("0123456789AB"_hex).locallyAdministered(), mac("0223456789AB"_hex));
  EXPECT_EQ(WiFiAddress::broadcast.locallyAdministered(), mac("FEFFFFFFFFFF"_hex));
  EXPECT_EQ(mac("0200000000FF"_hex).incrementingLastByte(), mac("020000000000"_hex));

  platform::Simulation simulation;
  std::set<WiFiAddress> drawn;
  for (int draw = 0; draw < 32; ++draw) drawn.insert(WiFiAddress::randomLocallyAdministered());
  // Two of the 48 bits are forced, so 46 vary and a repeat within 32 draws is practically ruled
  // out.
  EXPECT_EQ(drawn.size(), 32);
  for (const auto& address : drawn) EXPECT_EQ(address.address[0] & 0x03, 0x02);
}

TEST(WiFiAddress, GivesClientsTheAnnouncedLinkLocalAddressOrElseTheDerivedOne) {
  const auto peer = mac("001122AABBCC"_hex);
  // EUI-64 flips bit 0x02 of the first byte, here from 00 to 02, and puts ff:fe in the middle.
  EXPECT_EQ(WiFiAddress::linkLocalAddressText(peer.macAddressObject()), "fe80::211:22ff:feaa:bbcc");
  EXPECT_EQ(peer.macAddressObject(), hopkit::WiFiMACAddress{peer.address});
  // Here the flip turns 02 into 00, and the text drops the leading zeros.
  EXPECT_EQ(textOf(mac("020000000000"_hex).ipv6LinkLocalAddress()), "fe80::ff:fe00:0");

  const auto announced = decodeValue<InterfaceIdentifier>("0000 0000 0000 0001"_hex);
  EXPECT_EQ(textOf(announced), "fe80::0000:0000:0000:0001");
  const auto object = peer.macAddressObject(announced.linkLocalAddress());
  EXPECT_EQ(WiFiAddress::linkLocalAddressText(object), "fe80::1");
  EXPECT_EQ(WiFiAddress::fromMacAddress(object), peer);
  EXPECT_FALSE(InterfaceIdentifier::fromData(ByteString(9)));
}

TEST(IPAddress, TakesTheFrontOfLongerInput) {
  EXPECT_EQ(textOf(IPv4Address::fromData("C0A80102 FF"_hex)), "192.168.1.2");
  EXPECT_FALSE(IPv4Address::fromData("C0A801"_hex));
  EXPECT_EQ(IPv6Address::fromData(ByteString(20)), IPv6Address::zero);
  EXPECT_FALSE(IPv6Address::fromData(ByteString(15)));
}

TEST(IPAddress, KnowsTheLinkLocalRanges) {
  EXPECT_TRUE((IPv4Address{{169, 254, 0, 1}}.isLinkLocal()));
  EXPECT_FALSE((IPv4Address{{169, 253, 255, 255}}.isLinkLocal()));
  // The prefix is ten bits long: BF & C0 is 80, but C0 & C0 is C0 and 7F & C0 is 40.
  EXPECT_TRUE((IPv6Address{{0xFE, 0xBF}}.isLinkLocal()));
  EXPECT_FALSE((IPv6Address{{0xFE, 0xC0}}.isLinkLocal()));
  EXPECT_FALSE((IPv6Address{{0xFE, 0x7F}}.isLinkLocal()));
}

TEST(IPAddress, ScopeCountsButStaysOffTheWire) {
  const auto bytes = "FE80 0000 0000 0000 0000 0000 0000 0001"_hex;
  const auto scoped = IPv6Address::fromData(bytes, "en0").value();
  EXPECT_EQ(textOf(scoped), "fe80::1%en0");
  EXPECT_EQ(encode(scoped), bytes);
  // The decoder leaves the optional scope absent, and equality compares it, so the same sixteen
  // bytes give a different value.
  EXPECT_NE(decodeValue<IPv6Address>(bytes), scoped);
}

TEST(Layer3Protocol, ParsesPlainAndDNSForms) {
  EXPECT_EQ(parseLayer3Protocol("_udp"), Layer3Protocol::udp);
  EXPECT_EQ(parseLayer3Protocol("tcp"), Layer3Protocol::tcp);
  // Only one underscore is removed, so "__tcp" is looked up as "_tcp" and "_" as an empty text.
  for (const auto* text : {"TCP", "__tcp", "_", ""}) EXPECT_FALSE(parseLayer3Protocol(text)) << text;
}

TEST(NANPeerServiceIdentifier, HasTheInstanceInFrontOfTheAddress) {
  const auto bytes = "07 021122334455"_hex;
  const auto identifier = decodeValue<NANPeerServiceIdentifier>(bytes);
  EXPECT_EQ(textOf(identifier), "02:11:22:33:44:55[7]");
  EXPECT_EQ(identifier.data(), bytes);
  // The instance takes one of the six bytes, which leaves five for an address that needs six.
  EXPECT_THAT([] { decodeValue<NANPeerServiceIdentifier>(ByteString(6)); }, failsWith(ParsingError::lengthOutOfBounds));
}

}  // namespace
}  // namespace peerlink
