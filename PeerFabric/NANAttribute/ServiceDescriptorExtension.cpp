#include "PeerFabric/NANAttribute/ServiceDescriptorExtension.h"

namespace peerlink::NANAttribute {
namespace {

std::optional<NANServiceInfo> readServiceInfoIfWhole(BinaryDecoder& in) {
  if (in.remaining() < sizeof(std::uint16_t)) return std::nullopt;
  const auto length = in.u16();
  if (length == 0 || length > in.remaining()) return std::nullopt;
  return decodeValue<NANServiceInfo>(in.readData(length));
}

}  // namespace

ServiceDescriptorExtension ServiceDescriptorExtension::read(BinaryDecoder& in) {
  using enum NANServiceDescriptorExtensionFlag;
  const auto instanceID = in.u8();
  const auto control = in.read<Control>();
  return {instanceID, control, in.readIf<RangeLimit>(control.contains(rangeLimitPresent)),
          in.readIf<std::uint8_t>(control.contains(serviceUpdateIndicatorPresent)), readServiceInfoIfWhole(in)};
}

}  // namespace peerlink::NANAttribute
