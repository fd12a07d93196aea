#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// These read hexadecimal text in upper or lower case, and give none for a malformed text.

/// Accepts any of the forms "0x0A1b", "ab:c" and "a". The empty text gives no bytes.
std::optional<ByteString> parseHexString(std::string_view text);
/// Accepts two digits for each byte, or a single digit.
std::optional<ByteString> parseHexDigits(std::string_view text);
/// Accepts groups of one byte, as in "a:1b".
std::optional<ByteString> parseColonHexBytes(std::string_view text);
/// Accepts groups of two bytes, as in "fedc:0a98".
std::optional<ByteString> parseColonHexPairs(std::string_view text);

}  // namespace peerlink
