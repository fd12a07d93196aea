#pragma once

#include <string>
#include <string_view>

#include "platform/base/Bytes.h"

/// Texts are UTF-8 and may hold zero bytes. Nothing here depends on a locale, and a sequence that is not UTF-8 counts
/// as U+FFFD.
namespace platform {

/// Strict: no overlong forms, no surrogates, nothing above U+10FFFF.
bool isValidUTF8(std::string_view text);
/// `text` with U+FFFD in place of every bad sequence.
std::string repairedUTF8(std::string_view text);

/// The full lower-case mapping of each code point by itself: "İ" becomes two, and a final "Σ" is "σ" like any other.
std::string lowercased(std::string_view text);

/// Normalization form C. Canonically equivalent texts have the same one, so hash this.
std::string normalizedNFC(std::string_view text);
bool areCanonicallyEquivalent(std::string_view first, std::string_view second);

std::size_t utf16Length(std::string_view text);

/// The five bytes that the code page leaves open become the control characters of the same number.
std::string fromCodePage1252(ByteView bytes);

/// An SSID is any bytes: it is read as UTF-8 where it is that, and else as code page 1252.
inline std::string ssidText(ByteView ssid) {
  return isValidUTF8(asText(ssid)) ? std::string{asText(ssid)} : fromCodePage1252(ssid);
}

}  // namespace platform
