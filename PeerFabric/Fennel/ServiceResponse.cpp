#include "PeerFabric/Fennel/ServiceResponse.h"

#include "PeerFabric/DNSRecords/Names.h"

namespace peerlink::FennelActionFrame {
namespace {

using namespace DNSRecords;

/// The part of a name that a compression code stands for. A code that names a protocol also implies the domain.
struct DictionaryEntry {
  std::uint8_t code;
  const Identifier* service;
  std::optional<Layer3Protocol> protocol;
};

constexpr DictionaryEntry dictionary[] = {
    {1, &Identifier::vidcast, Layer3Protocol::tcp},
    {2, &Identifier::vidcast, Layer3Protocol::udp},
    {3, &Identifier::vidcast, std::nullopt},
    {4, &Identifier::aurel, Layer3Protocol::tcp},
    {5, &Identifier::aurel, Layer3Protocol::udp},
    {6, &Identifier::aurel, std::nullopt},
    {7, &Identifier::flingbox, Layer3Protocol::tcp},
    {8, &Identifier::flingbox, Layer3Protocol::udp},
    {9, &Identifier::flingbox, std::nullopt},
    {10, nullptr, Layer3Protocol::tcp},
    {11, nullptr, Layer3Protocol::udp},
};
constexpr std::uint8_t localCode = 12;
/// The codes after `localCode` are valid up to this one, but name no service.
constexpr std::uint8_t lastCode = 14;

constexpr std::size_t longestNameAndType = 255;
constexpr std::size_t longestData = 65'534;

/// Gathers service, protocol and domain from the labels and codes of a name, and stops as soon as it has all three.
class ServiceTypeReader {
 public:
  Identifier read(BinaryDecoder& name) {
    while (!service_ || !protocol_ || !hasDomain_) {
      const auto first = name.u8();
      if (first != pointerTag && first > longestLabel) throwLengthOutOfBounds();
      first == pointerTag ? addCode(name.u8()) : addLabel(asText(name.readData(first)));
    }
    return {*service_, *protocol_};
  }

 private:
  void addCode(std::uint8_t code) {
    if (code == 0 || code > lastCode) throwLengthOutOfBounds();
    if (code == localCode) {
      hasDomain_ = true;
      return;
    }
    const auto* entry = std::ranges::find(dictionary, code, &DictionaryEntry::code);
    if (entry == std::end(dictionary) || !fits(*entry)) throwIncorrectType();
    if (entry->service) service_ = entry->service->serviceName;
    protocol_ = entry->protocol;
    hasDomain_ |= protocol_.has_value();
  }

  bool fits(const DictionaryEntry& entry) const {
    if (!entry.service) return service_ && !protocol_;
    return !service_ && !(entry.protocol && hasDomain_);
  }

  void addLabel(std::string_view label) {
    if (!platform::isValidUTF8(label)) throwLengthOutOfBounds();
    if (!service_) {
      service_ = std::string{label};
    } else if (!protocol_) {
      protocol_ = parseLayer3Protocol(label);
      if (!protocol_) throwIncorrectType();
    } else {
      if (label != localDomain) throwIncorrectType();
      hasDomain_ = true;
    }
  }

  std::optional<CaselessName> service_;
  std::optional<Layer3Protocol> protocol_;
  bool hasDomain_ = false;
};

/// A `PTR` record has its instance label in the data; the other records have it at the front of their name.
PTR readInstance(BinaryDecoder& instanceSource, BinaryDecoder& name) {
  return {readLabel(instanceSource), ServiceTypeReader{}.read(name)};
}

/// A host name ends in "local", written as a label, as its code, or as the compression pointer that DNS keys use.
bool readsAsLocalDomain(BinaryDecoder& in) {
  const auto first = in.u8();
  if (first != pointerTag) return asText(in.readData(first)) == localDomain;
  const auto code = in.u8();
  return code == localCode || code == rawValue(PointerTarget::local);
}

SRV readSRV(BinaryDecoder& in, PTR name) {
  SRV record{std::move(name)};
  record.weight = in.u16();
  record.priority = in.u16();
  record.portNumber = in.readBigEndian<std::uint16_t>();
  record.hostname = readLabel(in);
  if (!readsAsLocalDomain(in)) throwIncorrectType();
  return record;
}

/// The record has two length fields, and the length of its data is their difference.
std::size_t readDataLength(BinaryDecoder& in) {
  const auto [total, excluded] = in.read<std::array<std::uint16_t, 2>>();
  if (total <= excluded || std::cmp_greater(total - excluded, longestData)) throwLengthOutOfBounds();
  return total - excluded;
}

}  // namespace

const PTR& ServiceResponse::name() const {
  return std::visit(Overloaded{[](const PTR& ptr) -> const PTR& { return ptr; },
                               [](const auto& other) -> const PTR& { return other.name; }},
                    record);
}

ServiceResponse ServiceResponse::read(BinaryDecoder& in) {
  const std::size_t nameAndTypeLength = in.u16();
  if (nameAndTypeLength < 2 || nameAndTypeLength > longestNameAndType) throwLengthOutOfBounds();
  BinaryDecoder name{in.readData(nameAndTypeLength - 1)};
  const auto type = knownCase<RecordType>(in.u8());
  const auto dataLength = readDataLength(in);
  switch (type) {
    case RecordType::PTR:
      return {readInstance(in, name)};
    case RecordType::TXT:
      return {TXT{readInstance(name, name), copyOf(in.readData(dataLength))}};
    case RecordType::SRV:
      return {readSRV(in, readInstance(name, name))};
    default:
      throwIncorrectType();
  }
}

}  // namespace peerlink::FennelActionFrame
