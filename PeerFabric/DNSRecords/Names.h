#pragma once

#include "PeerFabric/Addresses/Layer3Protocol.h"
#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "PeerFabric/Bytes/BinaryEncoder.h"

/// DNS names as they stand in the keys and values of records.
namespace peerlink::DNSRecords {

inline constexpr std::string_view localDomain = "local";
inline constexpr std::size_t longestLabel = 63;
/// A first byte from here up begins a compression pointer.
inline constexpr std::uint8_t pointerTag = 0xC0;

/// The start of the imaginary DNS message that every key continues. It is never sent, but compression pointers refer to
/// its names.
inline constexpr auto keyPrefix = std::to_array<std::uint8_t>({
    0, 0,   0,   0,   0,   2,          0,   0,   0,   0,   0,   0,               // a header for two questions
    4, '_', 't', 'c', 'p', 5,          'l', 'o', 'c', 'a', 'l', 0, 0, 12, 0, 1,  // _tcp.local PTR IN
    4, '_', 'u', 'd', 'p', pointerTag, 17,  0,   12,  0,   1,                    // _udp.local PTR IN
});
/// The bytes that lie between a key and its value in that message: class IN and a time to live of 120 seconds.
inline constexpr std::array<std::uint8_t, 6> valuePrefix{0, 1, 0, 0, 0, 120};

/// The offsets in that message to which the daemon's own compression pointers refer.
enum class PointerTarget : std::uint8_t { tcpLocal = 12, local = 17, udpLocal = 28, ownerName = keyPrefix.size() };

/// Throws `lengthOutOfBounds` for a text of more than `longestLabel` bytes.
void appendLabel(BinaryEncoder& out, std::string_view text);
void appendPointer(BinaryEncoder& out, PointerTarget target);

/// Gives a label's bytes as text, and throws `incorrectType` when they are not UTF-8.
std::string labelText(ByteView bytes);
/// Reads a length byte and that many bytes of text. Fennel attributes allow any length, not only up to 63.
std::string readLabel(BinaryDecoder& in);

struct Name {
  std::vector<std::string> labels;
  std::size_t end = 0;  ///< The offset of the first byte after the name.
};

/// The name at offset `at` of a message that begins with `keyPrefix`.
Name readName(ByteView message, std::size_t at);

}  // namespace peerlink::DNSRecords
