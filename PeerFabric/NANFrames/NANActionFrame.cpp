#include "PeerFabric/NANFrames/NANActionFrame.h"

namespace peerlink {

NANActionFrame::Header NANActionFrame::Header::read(BinaryDecoder& in) {
  if (in.read<Category>() != Category::publicActionCategory || in.read<ActionField>() != ActionField::nan ||
      in.read<OUI>() != OUI::wifiAlliance) {
    throwIncorrectType();
  }
  return {in.u8(), in.u8(), NANAttribute::readList(in)};
}

NANActionFrame NANActionFrame::vendorSpecific(bool isProtected, NANGenericServiceProtocol serviceSpecificInfo) {
  return {.category = isProtected ? Category::pdpaActionCategory : Category::publicActionCategory,
          .serviceSpecificInfo = std::move(serviceSpecificInfo)};
}

std::optional<ByteString> NANActionFrame::encoded() const {
  const auto payload = serviceSpecificInfo.encodedAttributes(NANGenericServiceProtocol::AttributeFilter::proprietary);
  if (!payload) return std::nullopt;
  return encode(category, actionField, oui, type, *payload);
}

}  // namespace peerlink
