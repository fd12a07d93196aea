/*
 * Decodes the NDL attribute: fixed fields first, then the optional ones that the control bits
 * announce, in the order of the tests below.
 */
#include "PeerFabric/NANAttribute/DeviceLink.h"

namespace peerlink::NANAttribute {

DeviceLink DeviceLink::read(BinaryDecoder& in) {
  constexpr NANTimeUnit idlePeriodUnit{1024};

  // Braced initialisers run left to right, so these reads follow the byte order.
  DeviceLink body{in.u8(), {in.u8()}, in.read<NANReasonCode>(), in.read<Control>()};
  if (body.control.contains(Control::peerIDPresent)) body.peerID = in.u8();
  if (body.control.contains(Control::maximumIdlePeriodPresent)) body.maximumIdlePeriod = in.u16() * idlePeriodUnit;
  if (body.control.contains(Control::immutableSchedulePresent)) {
    body.immutableScheduleEntries = in.readList<NANScheduleEntry>();
  }
  return body;
}

}  // namespace peerlink::NANAttribute
