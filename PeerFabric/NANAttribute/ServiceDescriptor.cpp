/*
 * Decodes the SDA: fixed fields first, then optional parts chosen by the control bits. The filters
 * and the service info each sit in a block with a length byte, so their decoders cannot run into
 * the next part.
 */
#include "PeerFabric/NANAttribute/ServiceDescriptor.h"

namespace peerlink::NANAttribute {
namespace {

using FilterControl = ServiceDescriptor::ServiceResponseFilterControl;

/// Reads a length byte and that many bytes.
ByteView readBlock(BinaryDecoder& in) { return in.readData(in.u8()); }

std::vector<ByteString> decodeMatchingFilters(ByteView block) {
  std::vector<ByteString> elements;
  // The block holds further length-prefixed pieces: 02 61 62 01 63 gives the two filters 61 62 and
  // 63.
  for (BinaryDecoder in{block}; !in.atEnd();) elements.push_back(copyOf(readBlock(in)));
  return elements;
}

ServiceDescriptor::ServiceResponseFilter decodeResponseFilter(ByteView block) {
  BinaryDecoder in{block};
  // Bit 0 picks the variant, bit 1 is `include` and bits 2 and 3 are the Bloom index: 0x0B means a
  // Bloom filter, include, index 2.
  const FilterControl control{in.u8()};
  if (control.filterType() == FilterControl::FilterType::addressSet) {
    return ServiceDescriptor::ServiceFilterControl{in.readList<WiFiAddress>(), control.include()};
  }
  return NANBloomFilter{in.read<ByteString>(), NANBloomFilter::Index(control.bloomFilterIndex()), control.include()};
}

}  // namespace

ServiceDescriptor ServiceDescriptor::read(BinaryDecoder& in) {
  ServiceDescriptor body{in.read<NANServiceName::Hash>(), in.u8(), in.u8(), in.read<Control>()};
  const auto control = body.serviceControl;
  // The bitmap comes first although its bit is the highest of those tested.
  if (control.contains(Control::bindingBitmapPresent)) body.bindingBitmap = in.u16();
  if (control.contains(Control::matchingFilterPresent)) body.matchingFilters = decodeMatchingFilters(readBlock(in));
  if (control.contains(Control::serviceResponseFilterPresent)) {
    body.serviceFilterControl = decodeResponseFilter(readBlock(in));
  }
  if (control.contains(Control::serviceInfoPresent)) body.serviceInfo = decodeValue<NANServiceInfo>(readBlock(in));
  return body;
}

}  // namespace peerlink::NANAttribute
