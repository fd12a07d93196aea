#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// Readers of hexadecimal text in either case. Each gives none for a text that is malformed.

/// Any form: "0x0A1b", "ab:c", "a". The empty text is no bytes.
std::optional<ByteString> parseHexString(std::string_view text);
/// Two digits a byte, or one digit in all.
std::optional<ByteString> parseHexDigits(std::string_view text);
/// One byte between colons: "a:1b".
std::optional<ByteString> parseColonHexBytes(std::string_view text);
/// Two bytes between colons: "fedc:0a98".
std::optional<ByteString> parseColonHexPairs(std::string_view text);

}  // namespace peerlink
