#include "PeerFabric/NANFrames/NANManagementFrameType.h"

namespace peerlink {

std::optional<NANManagementFrameType> NANManagementFrameType::fromOUIType(std::uint8_t ouiType, std::uint8_t subtype) {
  if (ouiType == serviceDiscoveryOUIType) return fromRaw<ServiceDiscovery>(subtype);
  if (ouiType == actionOUIType) return fromRaw<Action>(subtype);
  return std::nullopt;
}

NANManagementFrameType NANManagementFrameType::read(BinaryDecoder& in) {
  const auto ouiType = in.u8();
  const auto type = fromOUIType(ouiType, in.u8());
  if (!type) throw WiFiError{ParsingError::incorrectType, "Unable to deserialize the management frame type"};
  return *type;
}

void NANManagementFrameType::write(BinaryEncoder& out) const {
  std::visit(Overloaded{[&](ServiceDiscovery message) { out.write(serviceDiscoveryOUIType, message); },
                        [&](Action action) { out.write(actionOUIType, action); }},
             subtype);
}

}  // namespace peerlink
