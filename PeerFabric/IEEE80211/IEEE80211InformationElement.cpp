/*
 * Decodes one type-length-value element: the type selects the alternative of the variant, and the
 * body is decoded from the element's own data, so it cannot run into the element that follows.
 */
#include "PeerFabric/IEEE80211/IEEE80211InformationElement.h"

#include "PeerFabric/Bytes/TypeLengthValue.h"

namespace peerlink {
namespace {

enum class ElementID : std::uint8_t {
  htCapabilities = 45,
  htOperation = 61,
  vhtCapabilities = 191,
  vhtOperation = 192
};

}  // namespace

auto IEEE80211InformationElement::HighThroughputCapability::read(BinaryDecoder& in) -> HighThroughputCapability {
  // Braces evaluate from left to right, so the reads follow the byte order. The first three take 5
  // bytes and mcs gets the rest: 16 bytes of a 21-byte body, or none of a 5-byte one.
  return {in.u16(), in.u16(), in.u8(), copyOf(in.readRemainingData())};
}

IEEE80211InformationElement IEEE80211InformationElement::read(BinaryDecoder& in) {
  const auto element = in.read<TypeLengthValue<std::uint8_t, std::uint8_t>>();
  // The enum has a fixed underlying type, so any byte converts to it validly. One that is not
  // listed, such as 0, matches no case and reaches the throw.
  switch (ElementID{element.type}) {
    case ElementID::htCapabilities:
      return {decodeValue<HighThroughputCapability>(element.data)};
    case ElementID::htOperation:
      return {decodeValue<HighThroughputOperation>(element.data)};
    case ElementID::vhtCapabilities:
      return {decodeValue<VeryHighThroughputCapability>(element.data)};
    case ElementID::vhtOperation:
      return {VeryHighThroughputOperation{}};
  }
  throwIncorrectType();
}

}  // namespace peerlink
