#include "PeerFabric/Fennel/ServiceAttributes.h"

#include "PeerFabric/DNSRecords/Names.h"

namespace peerlink::FennelActionFrame {

ServiceParameter::SSTH ServiceParameter::SSTH::read(BinaryDecoder& in) {
  const auto byteMap = in.u32();
  if (byteMap == 0) return {};
  if (std::cmp_not_equal(in.remaining(), std::popcount(byteMap))) throwLengthOutOfBounds();
  return {byteMap, copyOf(in.readRest())};
}

Arpa Arpa::read(BinaryDecoder& in) { return {in.u8(), DNSRecords::readLabel(in)}; }

}  // namespace peerlink::FennelActionFrame
