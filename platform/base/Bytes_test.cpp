/*
 * Checks that text in a fixed-size char array is cut to leave room for its closing zero, and that
 * an empty field reads as no text.
 */
#include "platform/base/Bytes.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(FixedField, NeverLosesItsClosingZero) {
  char field[4] = {'a', 'b', 'c', 'd'};
  EXPECT_EQ(fixedFieldText(field), "abc");
  EXPECT_EQ(setFixedFieldText(field, "wlan0"), 3);
  EXPECT_STREQ(field, "wla");
  EXPECT_EQ(setFixedFieldText(field, ""), 0);
  EXPECT_EQ(fixedFieldText(field), std::nullopt);
}

}  // namespace
}  // namespace platform
