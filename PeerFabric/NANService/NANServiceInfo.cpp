/*
 * Wraps service-specific payloads in a four-byte envelope of OUI and protocol type, and unwraps
 * them again. Reading separates envelope from payload without parsing the payload; the generic
 * attributes are decoded later, on request.
 */
#include "PeerFabric/NANService/NANServiceInfo.h"

namespace peerlink {
namespace {

struct Envelope {
  OUI oui;
  std::uint8_t type;
};
// `read` lays this struct over the raw bytes and skips its size, so padding would shift the
// payload.
static_assert(sizeof(Envelope) == 4);

}  // namespace

NANServiceInfo NANServiceInfo::fromGenericServiceProtocol(const NANGenericServiceProtocol& info,
                                                          NANGenericServiceProtocol::AttributeFilter filter) {
  // When the filter lets no attribute through, the payload is empty and `encoded` then gives none.
  return {ServiceProtocolType::generic, info.encodedAttributes(filter).value_or(ByteString{})};
}

NANServiceInfo NANServiceInfo::read(BinaryDecoder& in) {
  const auto block = in.readRemainingData();
  // Gives none for a block shorter than four bytes, which then falls through to `reserved`.
  const auto envelope = platform::loadPrefix<Envelope>(block);
  if (envelope && envelope->oui == OUI::wifiAlliance) {
    if (const auto type = fromRaw<ServiceProtocolType>(envelope->type))
      return {*type, copyOf(block.subspan(sizeof(Envelope)))};
  }
  return {ServiceProtocolType::reserved, copyOf(block)};
}

std::optional<ByteString> NANServiceInfo::encoded() const {
  if (data.empty()) return std::nullopt;
  return encode(OUI::wifiAlliance, type, data);
}

std::optional<NANGenericServiceProtocol> NANServiceInfo::genericServiceProtocol(bool withCustomAttributes) const {
  if (type != ServiceProtocolType::generic) return std::nullopt;
  return NANGenericServiceProtocol::fromTLVData(data, withCustomAttributes);
}

std::string NANServiceInfo::description() const { return fmt::format("{} {} bytes", type, data.size()); }

}  // namespace peerlink
