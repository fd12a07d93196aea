#include "platform/text/Displayable.h"

#include <cstdint>

#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace platform {
namespace {

bool isHarmless(UChar32 character) {
  constexpr auto controlsAndSeparators = U_GC_CC_MASK | U_GC_ZL_MASK | U_GC_ZP_MASK;
  return character >= 0 && U_IS_UNICODE_CHAR(character) && (U_GET_GC_MASK(character) & controlsAndSeparators) == 0 &&
         !u_hasBinaryProperty(character, UCHAR_BIDI_CONTROL);
}

}  // namespace

std::string displayable(std::string_view text) {
  std::string result;
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
  for (std::size_t next = 0; next < text.size();) {
    const auto start = next;
    UChar32 character = 0;
    U8_NEXT(bytes, next, text.size(), character);
    result += isHarmless(character) ? text.substr(start, next - start) : "\uFFFD";
  }
  return result;
}

}  // namespace platform
