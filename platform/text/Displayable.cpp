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

/// Tells whether an invisible character changes how its neighbours look. It may be part of an emoji, choose the form of
/// an ideograph, or keep letters of a cursive or Indic script apart or together.
bool shapesNeighbours(UChar32 before, UChar32 character, UChar32 after) {
  constexpr UChar32 nonJoiner = 0x200C, joiner = 0x200D, keycap = 0x20E3, blackFlag = 0x1F3F4, firstTag = 0xE0020;
  constexpr int virama = 9;
  const auto has = [](UChar32 one, UProperty property) { return u_hasBinaryProperty(one, property) != 0; };
  const auto joining = [](UChar32 one) { return u_getIntPropertyValue(one, UCHAR_JOINING_TYPE); };
  const bool followsPictograph = has(before, UCHAR_EXTENDED_PICTOGRAPHIC);
  if (has(character, UCHAR_VARIATION_SELECTOR)) {
    return followsPictograph || has(before, UCHAR_IDEOGRAPHIC) || after == keycap;
  }
  if (has(character, UCHAR_JOIN_CONTROL) && u_getCombiningClass(before) == virama) return true;
  if (character == nonJoiner) {
    return joining(before) == U_JT_DUAL_JOINING &&
           (joining(after) == U_JT_DUAL_JOINING || joining(after) == U_JT_RIGHT_JOINING);
  }
  if (character == joiner) {
    return has(after, UCHAR_EXTENDED_PICTOGRAPHIC) &&
           (followsPictograph || has(before, UCHAR_VARIATION_SELECTOR) || has(before, UCHAR_EMOJI_MODIFIER));
  }
  return has(character, UCHAR_EMOJI_COMPONENT) && (before == blackFlag || before >= firstTag);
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
    bool isShown = isHarmless(character);
    if (isShown && isInvisible(character)) {
      UChar32 after = 0;
      if (auto end = next; end < text.size()) U8_NEXT(bytes, end, text.size(), after);
      isShown = shapesNeighbours(before, character, after);
    }
    result += isShown ? text.substr(start, next - start) : "\uFFFD";
    before = character;
  }
  return result;
}

}  // namespace platform
