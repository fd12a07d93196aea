#include "frameworks/radiostat/MessageForms.h"

namespace radiostat {
namespace {

using platform::ByteString;
using platform::ByteView;

constexpr unsigned varintBits = 7;
constexpr std::uint8_t varintContinues = 1U << varintBits;

bool isSigned(FieldType type) { return type == FieldType::int32 || type == FieldType::int64; }

struct MetricWriter {
  ByteString data;

  void varint(std::uint64_t value) {
    for (; value >= varintContinues; value >>= varintBits) data.push_back(value | varintContinues);
    data.push_back(value);
  }

  void number(FieldType type, std::uint64_t bits) { varint(isSigned(type) ? bits << 1 ^ (0 - (bits >> 63)) : bits); }

  void message(const Message& message) {
    std::size_t count = 0;
    message.forEachField([&](FieldKey) { ++count; });
    varint(count);
    message.forEachField([&](FieldKey key) { field(message, key); });
  }

  void field(const Message& owner, FieldKey key) {
    varint(key.index);
    switch (key.field().shape()) {
      case FieldShape::number:
        return number(key.field().type, owner.u64(NumberKey{key}));
      case FieldShape::numbers:
        varint(owner.numbers(NumbersKey{key}).size());
        for (const auto bits : owner.numbers(NumbersKey{key})) number(key.field().type, bits);
        return;
      case FieldShape::text:
        varint(owner.text(TextKey{key}).size());
        return platform::append(data, platform::asBytes(owner.text(TextKey{key})));
      case FieldShape::message:
        return message(owner.sub(MessageKey{key}));
      case FieldShape::messages:
        varint(owner.list(MessagesKey{key}).size());
        for (const auto& element : owner.list(MessagesKey{key})) message(element);
        return;
    }
  }
};

/// After a fault everything reads as zero, which ends every loop.
struct MetricReader {
  ByteView rest;
  bool isSound = true;

  std::uint64_t fail() {
    rest = {};
    isSound = false;
    return 0;
  }

  std::uint64_t varint() {
    std::uint64_t value = 0;
    for (unsigned shift = 0; shift < 64 && !rest.empty(); shift += varintBits) {
      const std::uint64_t byte = rest.front();
      rest = rest.subspan(1);
      value |= (byte & ~std::uint64_t{varintContinues}) << shift;
      if (byte < varintContinues) return value;
    }
    return fail();
  }

  /// Whatever is counted takes a byte at least.
  std::size_t count() {
    const auto value = varint();
    return value <= rest.size() ? value : fail();
  }

  std::uint64_t number(FieldType type) {
    const auto value = varint();
    return isSigned(type) ? value >> 1 ^ (0 - (value & 1)) : value;
  }

  void message(Message& message) {
    for (auto left = count(); left > 0 && isSound; --left) {
      const FieldKey key{&message.record(), varint()};
      if (key.index < key.record->fields.size()) {
        field(message, key);
      } else {
        fail();
      }
    }
  }

  void field(Message& owner, FieldKey key) {
    switch (key.field().shape()) {
      case FieldShape::number:
        return owner.set(NumberKey{key}, number(key.field().type));
      case FieldShape::numbers:
        for (auto left = count(); left > 0; --left) owner.append(NumbersKey{key}, number(key.field().type));
        return;
      case FieldShape::text: {
        const auto length = count();
        owner.set(TextKey{key}, platform::asText(rest.first(length)));
        rest = rest.subspan(length);
        return;
      }
      case FieldShape::message:
        return message(owner.edit(MessageKey{key}));
      case FieldShape::messages:
        for (auto left = count(); left > 0 && isSound; --left) message(owner.append(MessagesKey{key}));
        return;
    }
  }
};

}  // namespace

ByteString metricData(const Message& message) {
  MetricWriter writer;
  writer.message(message);
  return std::move(writer.data);
}

std::optional<Message> messageFromMetricData(RecordKey record, ByteView data) {
  Message message{record};
  MetricReader reader{data};
  reader.message(message);
  if (!reader.isSound || !reader.rest.empty()) return std::nullopt;
  return message;
}

}  // namespace radiostat
