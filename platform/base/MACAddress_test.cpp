/*
 * Covers mixed digit counts and letter cases, then empty text, a missing last byte, a trailing
 * colon, a third digit and a sign.
 */
#include "platform/base/MACAddress.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(MACAddress, HasOneOrTwoDigitsForEachByte) {
  EXPECT_EQ(parseMAC("02:0:5E:a:45:e6"), (MACAddress{2, 0, 0x5E, 0xA, 0x45, 0xE6}));
  for (const auto* text : {"", "2:0:5e:a:45:", "2:0:5e:a:45:e6:", "002:0:5e:a:45:e6", "-2:0:5e:a:45:e6"}) {
    EXPECT_FALSE(parseMAC(text)) << text;
  }
}

}  // namespace
}  // namespace platform
