#include "standins/radio/Fennel/FennelServices.h"

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Random.h"
#include "standins/radio/Fennel/FennelFrames.h"

namespace standins::radio {
namespace {

constexpr std::size_t mostEntries = 1024;
constexpr std::size_t roomForResponses = 3500;  // The largest event must also hold the other attributes.

constexpr std::uint8_t pointerType = 12, textType = 16, serviceType = 33;
constexpr std::size_t keyTrailerSize = 3;  // A key ends in its big-endian type and a version.

bool endsWith(ByteView bytes, std::string_view end) { return asText(bytes).ends_with(end); }

/// Returns the first label of a name with its length byte, or nothing if the label is cut off.
ByteView firstLabel(ByteView name) {
  return !name.empty() && name[0] < name.size() ? name.first(name[0] + 1) : ByteView{};
}

ByteString responseAttribute(ByteView name, std::uint8_t type, ByteView value) {
  constexpr std::uint8_t tcpCode = 0x0A, udpCode = 0x0B;
  const bool isTCP = endsWith(name, "\xC0\x0C");
  const auto data = type == pointerType ? firstLabel(value) : value;
  const bool isCarried = type == pointerType || type == textType || type == serviceType;
  if (!isCarried || !(isTCP || endsWith(name, "\xC0\x1C")) || name.size() >= UINT8_MAX || data.empty()) return {};

  Writer body;
  body.u16(name.size() + 1).bytes(name.first(name.size() - 1)).u8(isTCP ? tcpCode : udpCode).u8(type);
  body.u16(data.size()).u16(0).bytes(data);
  return Writer{}.attribute(fennelAttributes::serviceResponse, body).take();
}

/// Takes a 16-bit length, then `gap` bytes, then that many bytes off the front of `rest`.
std::optional<ByteView> takeCounted(ByteView& rest, std::size_t gap) {
  const auto length = loadPrefix<std::uint16_t>(rest);
  if (!length || rest.size() < sizeof *length + gap + *length) return std::nullopt;
  const auto taken = rest.subspan(sizeof *length + gap, *length);
  rest = rest.subspan(sizeof *length + gap + *length);
  return taken;
}

}  // namespace

void FennelServices::clear() {
  *this = {};
  updateIndicator_ = randomInFullRange<std::uint16_t>();  // Peers may still remember the previous value.
}

std::int32_t FennelServices::change(ByteView element, bool removes) {
  constexpr std::size_t questionOffsets = 4, valueOffset = 2;
  ++updateIndicator_;
  if (element.empty()) {
    clear();
    return 0;
  }
  auto rest = element.subspan(1);
  auto body = takeCounted(rest, 0);
  if (!body) return errors::invalidArgument;
  if (!removes && count() >= mostEntries) return errors::noSpace;

  if (element[0] == fennelAttributes::serviceRequest && body->size() > questionOffsets) {
    const auto key = copyOf(body->subspan(questionOffsets));
    std::erase(questions_, key);
    if (!removes) questions_.push_back(key);
    return 0;
  }
  const auto key = takeCounted(*body, 0);
  const auto value = takeCounted(*body, valueOffset);
  if (element[0] != fennelAttributes::serviceResponse || !key || !value || key->size() <= keyTrailerSize) {
    return errors::invalidArgument;
  }
  return changeRecord(*key, *value, removes);
}

std::int32_t FennelServices::changeRecord(ByteView key, ByteView value, bool removes) {
  using namespace std::string_view_literals;
  const auto name = key.first(key.size() - keyTrailerSize);
  const auto type = key[name.size()] == 0 ? key[name.size() + 1] : std::uint8_t{0};
  if (type == pointerType && endsWith(name, "\4arpa\0"sv)) {
    std::erase_if(hostNames_, [&](const HostName& one) { return std::ranges::equal(one.key, key); });
    if (const auto label = firstLabel(value); !removes && !label.empty())
      hostNames_.push_back({copyOf(key), copyOf(label)});
    return 0;
  }

  // The instances of a service share the key of their PTR records. Any other key has one value.
  Record record{copyOf(key), copyOf(value), type == pointerType, responseAttribute(name, type, value)};
  const auto known = std::ranges::find_if(records_, [&](const Record& one) {
    return one.key == record.key && (!one.isPointer || one.value == record.value);
  });
  const auto freed = known != records_.end() ? known->attribute.size() : 0;
  if (!removes && !record.isPointer && attributeSize(false) - freed + record.attribute.size() > roomForResponses) {
    return errors::noSpace;
  }
  if (known != records_.end()) records_.erase(known);
  if (!removes) records_.push_back(std::move(record));
  return 0;
}

std::size_t FennelServices::attributeSize(bool withPointers) const {
  std::size_t size = 0;
  for (const auto& record : records_) size += withPointers || !record.isPointer ? record.attribute.size() : 0;
  return size;
}

void FennelServices::writeAttributes(Writer& frame) const {
  // PTR records tell a peer nothing that the other records do not, so they are left out first.
  const bool withPointers = attributeSize(true) <= roomForResponses;

  // Only an empty service hash tells a peer that nothing is advertised.
  Writer parameter;
  parameter.u8(0).u16(0).u16(updateIndicator_);
  if (attributeSize(withPointers) > 0) {
    parameter.u32(1).u8(1);
  } else {
    parameter.u32(0);
  }
  frame.attribute(fennelAttributes::serviceParameter, parameter);

  for (const auto& record : records_) {
    if (withPointers || !record.isPointer) frame.bytes(record.attribute);
  }
  if (!hostNames_.empty()) frame.attribute(fennelAttributes::arpa, Writer{}.u8(0).bytes(hostNames_.back().label));
}

}  // namespace standins::radio
