/*
 * Checks which texts become names, which names count as equal and which IDs they get.
 */
#include "PeerFabric/NAN/NANServiceName.h"

#include <gtest/gtest.h>

namespace peerlink {
namespace {

NANServiceName name(std::string_view text) { return NANServiceName::validate(text).value(); }

TEST(NANServiceName, ChecksTheLengthAndOnlyALoneCharacter) {
  const std::string accepted[] = {"a", "Z", "7", "-", "_", ".", "my !", "\u00E9", std::string(254, 'a')};
  // The last text has only 254 characters, but its "é" takes two bytes in UTF-8, which makes 255.
  const std::string refused[] = {"", "*", " ", "/", "a\xFF", std::string(255, 'a'), std::string(253, 'a') + "\u00E9"};
  for (const auto& text : accepted) EXPECT_TRUE(NANServiceName::validate(text)) << text;
  for (const auto& text : refused) EXPECT_FALSE(NANServiceName::validate(text)) << text;
}

TEST(NANServiceName, IdentityIgnoresCaseAndComposition) {
  // Lower-casing turns "É" into "é", and NFC joins "e" and U+0301 into the same "é", so both names
  // fold to "café".
  const auto composed = name("CAF\u00C9");
  const auto decomposed = name("cafe\u0301");
  EXPECT_EQ(composed, decomposed);
  EXPECT_EQ(hash_value(composed), hash_value(decomposed));
  EXPECT_TRUE(std::is_eq(composed <=> decomposed));
  EXPECT_NE(composed, name("cafe"));
  EXPECT_EQ(textOf(composed), "'CAF\u00C9'");
}

TEST(NANServiceName, ServiceIDHashesTheLowerCasedBytes) {
  // The second and third names compare as equal yet have different IDs, because the hash sees
  // their different bytes.
  const std::pair<const char*, const char*> rows[] = {
      {"Chat", "31E06F7D89FE"},
      {"CAF\u00C9", "850F7DC43910"},
      {"cafe\u0301", "81EF060BCD98"},
      {"\u039F\u03A3", "DA516DC0AFB5"},  // a final sigma is lower-cased like any other
  };
  for (const auto& [text, id] : rows) EXPECT_EQ(textOf(name(text).serviceID()), id) << text;
}

}  // namespace
}  // namespace peerlink
