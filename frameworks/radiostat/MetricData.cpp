/*
 * Writes a message as metric bytes. A MetricWriter appends to one buffer while message and field
 * call each other for nested messages. Nothing marks the end of a message, so the counts, lengths
 * and positions must be written before what they describe.
 */
#include "frameworks/radiostat/MessageForms.h"

namespace radiostat {
namespace {

using platform::ByteString;

constexpr unsigned varintBits = 7;
constexpr std::uint8_t varintContinues = 1U << varintBits;

bool isSigned(FieldType type) { return type == FieldType::int32 || type == FieldType::int64; }

struct MetricWriter {
  ByteString data;

  void varint(std::uint64_t value) {
    // Low groups of seven bits go first, each with the top bit set while more follow: 300 becomes
    // 0xAC, 0x02.
    for (; value >= varintContinues; value >>= varintBits) data.push_back(value | varintContinues);
    data.push_back(value);
  }

  // The sign moves to the lowest bit, which keeps small negative numbers short: -52 becomes 103.
  // This needs bits that are sign-extended to 64.
  void number(FieldType type, std::uint64_t bits) { varint(isSigned(type) ? bits << 1 ^ (0 - (bits >> 63)) : bits); }

  void message(const Message& message) {
    std::size_t count = 0;
    // The count precedes the fields, hence two passes.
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

}  // namespace

ByteString metricData(const Message& message) {
  MetricWriter writer;
  writer.message(message);
  return std::move(writer.data);
}

}  // namespace radiostat
