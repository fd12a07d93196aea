#include "frameworks/hopkit/LinkLocalAddress.h"

#include <gtest/gtest.h>

namespace hopkit {
namespace {

TEST(LinkLocalAddress, GivesItsMACAddressOnlyIfItWasDerivedFromOne) {
  const WiFiMACAddress::IPv6Bytes derived{0xFE, 0x80, 0, 0, 0, 0, 0, 0, 0x08, 0x1B, 0x2C, 0xFF, 0xFE, 0x3D, 0x4E, 0x5F};
  EXPECT_EQ(macAddressOfLinkLocal(derived).value().description(), "0a:1b:2c:3d:4e:5f");
  for (const std::size_t spoiled : {0, 7, 11, 12}) {
    auto address = derived;
    address[spoiled] ^= 1;
    EXPECT_EQ(macAddressOfLinkLocal(address), std::nullopt) << spoiled;
  }
}

}  // namespace
}  // namespace hopkit
