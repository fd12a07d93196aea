/*
 * Checks the text functions with short samples at the borders of their rules. Zero bytes inside
 * some samples show that the length, not a terminator, ends a text.
 */
#include "platform/text/Unicode.h"

#include <gtest/gtest.h>

#include "testing/Hex.h"

namespace platform {
namespace {

using namespace std::string_literals;

TEST(Unicode, TellsAndRepairsBadSequences) {
  for (const auto& good : {""s, "a\0b"s, "\uFFFD"s, "\U0010FFFF"s}) EXPECT_TRUE(isValidUTF8(good));
  // In turn: a lone continuation byte, an overlong zero, the surrogate U+D800, U+110000, and a
  // sequence cut short.
  for (const auto* bad : {"\x80", "\xC0\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xE2\x82"}) {
    EXPECT_FALSE(isValidUTF8(bad));
  }
  EXPECT_EQ(repairedUTF8("a\xE2\x82z\0"s), "a\uFFFDz\0"s);
}

TEST(Unicode, LowercasesEachCodePointByItself) {
  EXPECT_EQ(lowercased("_CHAT.I\0Ä"s), "_chat.i\0ä"s);
  EXPECT_EQ(lowercased("ΟΔΟΣ"), "οδοσ");
  EXPECT_EQ(lowercased("\u0130\U00010400"), "i\u0307\U00010428");
}

TEST(Unicode, EquivalenceIsCanonicalOnly) {
  EXPECT_EQ(normalizedNFC("e\u0301"), "\u00E9");
  EXPECT_EQ(normalizedNFC("\u212B"), normalizedNFC("A\u030A"));
  // The ligature is only compatible with "fi", not canonically equivalent to it, so form C keeps
  // the two apart.
  EXPECT_NE(normalizedNFC("\uFB01"), normalizedNFC("fi"));
}

TEST(Unicode, OtherEncodings) {
  EXPECT_EQ(utf16Length("a\u20AC\U0001F600"), 4);
  EXPECT_EQ(fromCodePage1252("41 80 00 81 E9"_hex), "A\u20AC\0\xC2\x81\u00E9"s);
  EXPECT_EQ(fromCodePage1252({}), "");
}

}  // namespace
}  // namespace platform
