#pragma once

#include <string>
#include <string_view>

#include "platform/base/Bytes.h"

/// Texts are UTF-8 and may hold zero bytes. Nothing here depends on a locale, and a sequence that is not UTF-8 counts
/// as U+FFFD.
namespace platform {

/// The check is strict: it refuses overlong forms, surrogates and anything above U+10FFFF.
bool isValidUTF8(std::string_view text);
/// Returns `text` with U+FFFD in place of every bad sequence.
std::string repairedUTF8(std::string_view text);

/// Applies the full lower-case mapping to each code point by itself: "İ" becomes two code points, and a final "Σ"
/// becomes "σ" like any other.
std::string lowercased(std::string_view text);

/// Returns normalization form C, which canonically equivalent texts share. Use it to hash a text.
std::string normalizedNFC(std::string_view text);

std::size_t utf16Length(std::string_view text);

/// The five bytes that the code page leaves open become the control characters of the same number.
std::string fromCodePage1252(ByteView bytes);

/// An SSID may hold any bytes. It is read as UTF-8 if it is valid as that, and otherwise as code page 1252.
inline std::string ssidText(ByteView ssid) {
  return isValidUTF8(asText(ssid)) ? std::string{asText(ssid)} : fromCodePage1252(ssid);
}

}  // namespace platform
