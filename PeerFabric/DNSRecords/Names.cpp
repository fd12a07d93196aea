#include "PeerFabric/DNSRecords/Names.h"

#include "PeerFabric/Bytes/TypeLengthValue.h"
#include "platform/text/Unicode.h"

namespace peerlink::DNSRecords {
namespace {

/// Reads labels up to the end of a name, or up to a pointer, whose target it gives.
std::optional<std::size_t> readLabels(BinaryDecoder& in, std::vector<std::string>& labels) {
  for (;;) {
    const auto first = in.u8();
    if (first >= pointerTag) return (first - pointerTag) << 8 | in.u8();
    if (first == 0 || first > longestLabel) return std::nullopt;
    labels.push_back(labelText(in.readData(first)));
  }
}

bool isNameOfPrefix(std::size_t offset) {
  using enum PointerTarget;
  return offset == rawValue(tcpLocal) || offset == rawValue(local) || offset == rawValue(udpLocal);
}

}  // namespace

void appendLabel(BinaryEncoder& out, std::string_view text) {
  if (text.size() > longestLabel) throwLengthOutOfBounds();
  out.write(LengthValue<std::uint8_t>{asBytes(text)});
}

void appendPointer(BinaryEncoder& out, PointerTarget target) { out.write(pointerTag, target); }

std::string labelText(ByteView bytes) {
  if (!platform::isValidUTF8(asText(bytes))) throwIncorrectType();
  return std::string{asText(bytes)};
}

std::string readLabel(BinaryDecoder& in) { return labelText(in.readData(in.u8())); }

Name readName(ByteView message, std::size_t at) {
  Name name;
  for (;;) {
    if (at >= message.size()) throwLengthOutOfBounds();
    BinaryDecoder in{message.subspan(at)};
    const auto target = readLabels(in, name.labels);
    if (name.end == 0) name.end = message.size() - in.remaining();
    if (!target) return name;
    // The loop ends: every pointer leads into a shorter message, and the names of the prefix end within the prefix.
    message = isNameOfPrefix(*target) ? ByteView{keyPrefix} : message.first(at);
    at = *target;
  }
}

}  // namespace peerlink::DNSRecords
