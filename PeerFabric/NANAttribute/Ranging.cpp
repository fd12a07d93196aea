/*
 * Decodes the ranging attributes whose layout depends on a control bit, a count or a three-byte
 * field.
 */
#include "PeerFabric/NANAttribute/Ranging.h"

namespace peerlink::NANAttribute {

RangingInformation RangingInformation::read(BinaryDecoder& in) {
  const auto location = in.read<BitSet<LocationInformation>>();
  return {location, in.readIf<std::uint16_t>(location.contains(LocationInformation::lastMovementIndicationPresent))};
}

auto RangingSetup::FineTimingMeasurementParameters::read(BinaryDecoder& in) -> FineTimingMeasurementParameters {
  const auto low = in.u16();
  // The low half is read in a statement of its own because `|` does not fix the order of its
  // operands. With 0x1234 and then the byte 0x0A, the value is 0x0A1234.
  return {low | setBits<16, 8, std::uint32_t>(in.u8())};
}

RangingSetup RangingSetup::read(BinaryDecoder& in) {
  RangingSetup body{in.u8(), {in.u8()}, in.read<NANReasonCode>(), in.read<BitSet<Control>>()};
  if (body.control.contains(Control::fineTimingMeasurementParametersPresent)) {
    body.fineTimingMeasurementParameters = in.read<FineTimingMeasurementParameters>();
  }
  if (body.control.contains(Control::scheduleEntriesPresent)) body.scheduleEntries = in.readList<NANScheduleEntry>();
  return body;
}

FineTimingMeasurementRangeReport FineTimingMeasurementRangeReport::read(BinaryDecoder& in) {
  // The leading byte is the number of entries, not of bytes.
  return {in.readCounted<Entry>(in.u8())};
}

}  // namespace peerlink::NANAttribute
