#include "platform/text/Displayable.h"

#include <cstdint>

#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace platform {
namespace {

bool isHarmless(UChar32 character) {
  constexpr auto controlsAndSeparators = U_GC_CC_MASK | U_GC_ZL_MASK | U_GC_ZP_MASK;
  return character >= 0 && U_IS_UNICODE_CHAR(character) && (U_GET_GC_MASK(character) & controlsAndSeparators) == 0;
}

bool isInvisible(UChar32 character) { return u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT) != 0; }

/// Tells whether an invisible character may shape the one before it. Joiners, variation selectors and tags build emoji,
/// and many scripts need them, but not Latin, Greek and Cyrillic, which come first in Unicode.
bool mayShape(UChar32 before, UChar32 character) {
  constexpr UChar32 firstShapedScript = 0x0590;
  const auto is = [=](UProperty property) { return u_hasBinaryProperty(character, property) != 0; };
  return before >= firstShapedScript &&
         (is(UCHAR_JOIN_CONTROL) || is(UCHAR_VARIATION_SELECTOR) || is(UCHAR_EMOJI_COMPONENT));
}

}  // namespace

std::string displayable(std::string_view text) {
  std::string result;
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
  UChar32 before = 0;
  for (std::size_t next = 0; next < text.size();) {
    const auto start = next;
    UChar32 character = 0;
    U8_NEXT(bytes, next, text.size(), character);
    const bool isShown = isHarmless(character) && (!isInvisible(character) || mayShape(before, character));
    result += isShown ? text.substr(start, next - start) : "\uFFFD";
    before = character;
  }
  return result;
}

}  // namespace platform
