#include "PeerFabric/NANFrames/NANBeacon.h"

namespace peerlink {
namespace {

constexpr std::uint8_t vendorSpecificElementID = 221;
constexpr std::uint8_t nanOUIType = 0x13;

}  // namespace

NANInformationElement NANInformationElement::read(BinaryDecoder& in) {
  if (in.u8() != vendorSpecificElementID) throwIncorrectType();
  BinaryDecoder element{in.readData(in.u8())};
  const auto oui = element.read<OUI>();
  const auto ouiType = element.u8();
  if (oui != OUI::wifiAlliance || ouiType != nanOUIType) throwIncorrectType();
  return {NANAttribute::readList(element)};
}

}  // namespace peerlink
