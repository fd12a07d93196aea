/*
 * Converts, repairs, lower-cases and normalizes text by decoding UTF-8 into ICU's UTF-16 strings,
 * working there and encoding the result. The decoder puts U+FFFD in place of bad sequences, so
 * text that passes through it comes back repaired. Pure ASCII is lower-cased without ICU.
 */
#include "platform/text/Unicode.h"

#include <algorithm>

#include <unicode/locid.h>
#include <unicode/normalizer2.h>
#include <unicode/unistr.h>

#include "platform/base/Fatal.h"

namespace platform {
namespace {

icu::UnicodeString decoded(std::string_view text) { return icu::UnicodeString::fromUTF8(text); }

std::string encoded(const icu::UnicodeString& text) {
  std::string result;
  text.toUTF8String(result);
  return result;
}

}  // namespace

// Repair leaves good text unchanged, so a text is valid exactly when it equals its repaired form.
// A U+FFFD that was already there still passes.
bool isValidUTF8(std::string_view text) { return repairedUTF8(text) == text; }

std::string repairedUTF8(std::string_view text) { return encoded(decoded(text)); }

std::string lowercased(std::string_view text) {
  // Tables of DNS names call this for every comparison, and nearly all such names are ASCII.
  if (std::ranges::all_of(text, [](unsigned char byte) { return byte < 0x80; })) {
    std::string result{text};
    for (auto& letter : result)
      letter = letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
    return result;
  }
  const auto source = decoded(text);
  icu::UnicodeString result;
  // Indexes count UTF-16 units, so a plain increment would land between the halves of a surrogate
  // pair such as U+10400.
  for (std::int32_t at = 0; at < source.length(); at = source.moveIndex32(at, 1)) {
    // Each code point is mapped in a string of its own, out of sight of its neighbours; in one
    // string the last letter of ΟΔΟΣ would become ς.
    result += icu::UnicodeString{source.char32At(at)}.toLower(icu::Locale::getRoot());
  }
  return encoded(result);
}

std::string normalizedNFC(std::string_view text) {
  auto status = U_ZERO_ERROR;
  const auto* normalizer = icu::Normalizer2::getNFCInstance(status);
  if (U_FAILURE(status)) fatal(u_errorName(status));
  return encoded(normalizer->normalize(decoded(text), status));
}

std::size_t utf16Length(std::string_view text) { return decoded(text).length(); }

std::string fromCodePage1252(ByteView bytes) {
  return encoded({asText(bytes).data(), static_cast<std::int32_t>(bytes.size()), "windows-1252"});
}

}  // namespace platform
