/*
 * Feeds arbitrary bytes to the hex parser and the decoder, and fails when the decoder returns more
 * than the input can hold. Each element picks by its type how its value is read. A WiFiError is an
 * accepted outcome.
 */
#include "PeerFabric/Bytes/BinaryDecoder.h"

#include "PeerFabric/Bytes/Hex.h"
#include "PeerFabric/Bytes/OUI.h"
#include "PeerFabric/Bytes/TypeLengthValue.h"

namespace peerlink {
namespace {

BOOST_DEFINE_FIXED_ENUM_CLASS(Kind, std::uint8_t, counted, nested, rest)

/// An element whose type picks the kind of read, so that the input reaches all of them.
struct Element {
  std::size_t size{};

  static Element read(BinaryDecoder& outer) {
    const auto element = outer.read<AttributeTLV>();
    BinaryDecoder in{element.data, BinaryDecoder::TLVDecodingStrategy::fourByteAligned};
    switch (knownCase<Kind>(element.type)) {
      case Kind::counted:
        // The count can be as large as 2^64 - 1, so the loop has to end by running out of bytes.
        return {in.readCounted<OUI>(in.readBigEndian<std::uint64_t>()).size()};
      case Kind::nested:
        return {in.readList<LengthValue<std::uint8_t>>().size()};
      case Kind::rest:
        return {in.readIf<ByteString>(in.read<bool>()).value_or(ByteString{}).size()};
    }
    return {};
  }
};

}  // namespace
}  // namespace peerlink

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace peerlink;
  parseHexString(asText({data, size}));
  try {
    std::size_t total = 0;
    // The 1 stands for the element's header. Each part counted in its size took at least one byte,
    // so the total cannot exceed the input.
    for (const auto element : BinaryDecoder{{data, size}}.readKnown<Element>()) total += 1 + element.size;
    if (total > size) fatal("read more than there was");
  } catch (const WiFiError&) {
  }
  return 0;
}
