/*
 * Keeps a message as a vector of the fields that are set, sorted by their index in the schema's
 * record. Readers go through `find` and `read` and give zero or something empty for an absent
 * field, while setters go through `write`, which inserts the field and ends the program on a key
 * of another record. A reference, span or view into a message holds only until that message is
 * next changed.
 */
#include "frameworks/radiostat/Message.h"

#include <algorithm>

#include <fmt/format.h>

#include "platform/base/Fatal.h"

namespace radiostat {
namespace {

using Numbers = std::vector<std::uint64_t>;
using Messages = std::vector<Message>;

// Brings bits to the one form in which a type is stored, so that equal values have equal bits. As
// int32, 0xFFFFFFFF is extended to 64 one-bits, which is -1; as uint32, 0x100000005 becomes 5.
std::uint64_t cutTo(FieldType type, std::uint64_t bits) {
  switch (type) {
    case FieldType::int32:
      return static_cast<std::uint64_t>(static_cast<std::int32_t>(bits));
    case FieldType::uint32:
      return static_cast<std::uint32_t>(bits);
    case FieldType::boolean:
      return bits != 0;
    default:
      return bits;
  }
}

/// Gives the empty message of a field's sub-record. The table is never destroyed, because other threads may still use
/// messages while the program ends.
const Message& emptySubMessage(FieldKey key) {
  static const auto& messages = *new Messages(std::begin(schema::records), std::end(schema::records));
  // The messages stand in the order of `schema::records`, so a record's index finds its message.
  return messages[findRecordIndex(key.field().record).value()];
}

/// Checks the record of a message that is about to become a sub-message, and takes its identity away.
Message asSubMessage(FieldKey key, Message message) {
  if (message.key() != key.field().record) {
    platform::fatal(fmt::format("{}_{} cannot hold a {}", key.record->key, key.field().name, message.key()));
  }
  // Comparison includes the identity, so without this, sub-messages with equal fields could
  // differ.
  message.setUUID({});
  message.setMetricID(0);
  return message;
}

}  // namespace

const Message::Field* Message::find(FieldKey key) const {
  // A key of another record reads as an absent field, whereas `write` refuses it.
  if (key.record != record_) return nullptr;
  const auto field = std::ranges::lower_bound(fields_, key.index, {}, &Field::index);
  return field != fields_.end() && field->index == key.index ? &*field : nullptr;
}

template <class T>
const T* Message::read(FieldKey key) const {
  const auto* field = find(key);
  return field ? std::get_if<T>(&field->value) : nullptr;
}

template <class T>
T& Message::write(FieldKey key) {
  if (key.record != record_) {
    platform::fatal(fmt::format("{} has no field {}_{}", record_->key, key.record->key, key.field().name));
  }
  constexpr std::size_t usualFieldCount = 16;
  // A record of 5 fields reserves 5 places, one of 40 only 16.
  if (fields_.empty()) fields_.reserve(std::min(record_->fields.size(), usualFieldCount));
  auto field = std::ranges::lower_bound(fields_, key.index, {}, &Field::index);
  // Inserting at the lower bound keeps the order that the binary search needs: 5 goes between 2
  // and 7.
  if (field == fields_.end() || field->index != key.index) field = fields_.insert(field, Field{key.index, T{}});
  return std::get<T>(field->value);
}

// A field that was set to 0 counts as present.
bool Message::has(AnyKey key) const { return find(key) != nullptr; }

std::uint64_t Message::u64(NumberKey key) const {
  const auto* bits = read<std::uint64_t>(key);
  return bits ? *bits : 0;
}

std::span<const std::uint64_t> Message::numbers(NumbersKey key) const {
  const auto* numbers = read<Numbers>(key);
  return numbers ? *numbers : std::span<const std::uint64_t>{};
}

std::string_view Message::text(TextKey key) const {
  const auto* text = read<std::string>(key);
  return text ? *text : std::string_view{};
}

const Message& Message::sub(MessageKey key) const {
  const auto* one = read<Messages>(key);
  // A single sub-message is stored as a list of one, which `edit` never leaves empty, so `front()`
  // is valid.
  return one ? one->front() : emptySubMessage(key);
}

std::span<const Message> Message::list(MessagesKey key) const {
  const auto* elements = read<Messages>(key);
  return elements ? *elements : std::span<const Message>{};
}

void Message::setBits(NumberKey key, std::uint64_t bits) { write<std::uint64_t>(key) = cutTo(key.field().type, bits); }

void Message::appendBits(NumbersKey key, std::uint64_t bits) {
  write<Numbers>(key).push_back(cutTo(key.field().type, bits));
}

void Message::set(TextKey key, std::string_view text) {
  std::string copy{text};  // The text may lie in another field of this message, which the write moves.
  write<std::string>(key) = std::move(copy);
}

void Message::set(MessageKey key, Message message) { edit(key) = asSubMessage(key, std::move(message)); }

Message& Message::append(MessagesKey key) { return write<Messages>(key).emplace_back(emptySubMessage(key).record()); }

Message& Message::append(MessagesKey key, Message element) {
  return write<Messages>(key).emplace_back(asSubMessage(key, std::move(element)));
}

// Creates an absent sub-message, so even an edit that changes nothing makes `has` true.
Message& Message::edit(MessageKey key) {
  auto& one = write<Messages>(key);
  if (one.empty()) one.emplace_back(emptySubMessage(key).record());
  return one.front();
}

std::span<Message> Message::editList(MessagesKey key) {
  // Tests first, because `write` would insert an empty list.
  return find(key) ? write<Messages>(key) : std::span<Message>{};
}

void Message::clear(AnyKey key) {
  if (const auto* field = find(key)) fields_.erase(fields_.begin() + (field - fields_.data()));
}

// Gives the growth of counters since `earlier`. Texts, booleans and fields that `earlier` lacks
// stay as they are, and so does the identity.
Message Message::subtracting(const Message& earlier) const {
  auto result = *this;
  for (auto& [index, value] : result.fields_) {
    const FieldKey key{record_, index};
    const auto type = key.field().type;
    if (type == FieldType::boolean || !earlier.has(key)) continue;
    // Cutting the difference makes a wrapped counter come out right: for uint32, 5 - 4294967290
    // gives 11.
    if (auto* number = std::get_if<std::uint64_t>(&value)) {
      *number = cutTo(type, *number - earlier.u64(NumberKey{key}));
    } else if (auto* numbers = std::get_if<Numbers>(&value)) {
      // `has` has shown that the record and field match, so the pointer is not null.
      const auto& old = *earlier.read<Numbers>(key);
      // Elements beyond the shorter list keep their value: {10, 20, 30} less {4, 5} gives {6, 15,
      // 30}.
      for (std::size_t i = 0; i < std::min(numbers->size(), old.size()); ++i) {
        (*numbers)[i] = cutTo(type, (*numbers)[i] - old[i]);
      }
    } else if (auto* messages = std::get_if<Messages>(&value)) {
      const auto& old = *earlier.read<Messages>(key);
      // Pairs the elements by position, not by content.
      for (std::size_t i = 0; i < std::min(messages->size(), old.size()); ++i) {
        (*messages)[i] = (*messages)[i].subtracting(old[i]);
      }
    }
  }
  return result;
}

// Clang 16 crashes on a defaulted comparison of this recursive type.
bool Message::operator==(const Message& other) const {
  // Fields are sorted, so the order of setting does not matter, but a field set to 0 differs from
  // an absent one.
  const auto areEqual = [](const Field& a, const Field& b) { return a.index == b.index && a.value == b.value; };
  return record_ == other.record_ && uuid_ == other.uuid_ && metricID_ == other.metricID_ &&
         std::ranges::equal(fields_, other.fields_, areEqual);
}

}  // namespace radiostat
