#pragma once

#include <concepts>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "frameworks/radiostat/FieldKey.h"

namespace radiostat {

template <class T>
concept Countable = std::integral<T> || std::is_enum_v<T>;

/// A metric message: one record of the schema with the fields that have been set. It is a plain value, and copies share
/// nothing. `MessageForms.h` has the forms in which it travels.
///
///     Message sample{"DPSCS"};
///     sample.edit("DPSCS_peerStats").set("NWAPS_rssiValue", -52);
///     sample.edit("DPSCS_peerStats").append("NWAPS_ccas").set("NWASB_state", "0-10");
///     for (const auto& bin : sample.sub("DPSCS_peerStats").list("NWAPS_ccas")) total += bin.u64("NWASB_residentTime");
///
/// Reading never fails: a field that is not set, or that belongs to another record, reads as zero or empty. Writing a
/// field of another record ends the process, so ask `is()` before writing to a message that came from outside.
class Message {
 public:
  /// Makes an empty message without an identity; `makeMessage` of `Templates.h` gives one that can be submitted.
  explicit Message(RecordKey key) : record_{key.record} {}

  const RecordSchema& record() const { return *record_; }
  std::string_view key() const { return record_->key; }
  std::string_view originalClassName() const { return record_->className; }
  bool is(RecordKey key) const { return record_ == key.record; }

  /// Unique among messages; a sub-message has none.
  const std::string& uuid() const { return uuid_; }
  void setUUID(std::string uuid) { uuid_ = std::move(uuid); }
  std::uint32_t metricID() const { return metricID_; }
  void setMetricID(std::uint32_t metricID) { metricID_ = metricID; }

  bool empty() const { return fields_.empty(); }
  bool has(AnyKey key) const;

  /// Any numeric field can be read at any width; what does not fit is cut off.
  std::uint64_t u64(NumberKey key) const;
  std::int64_t i64(NumberKey key) const { return static_cast<std::int64_t>(u64(key)); }
  std::uint32_t u32(NumberKey key) const { return static_cast<std::uint32_t>(u64(key)); }
  std::int32_t i32(NumberKey key) const { return static_cast<std::int32_t>(u64(key)); }
  bool flag(NumberKey key) const { return u64(key) != 0; }
  /// The elements of a signed field are sign-extended.
  std::span<const std::uint64_t> numbers(NumbersKey key) const;
  std::string_view text(TextKey key) const;
  const Message& sub(MessageKey key) const;
  std::span<const Message> list(MessagesKey key) const;

  /// The number is cut to the width of the field.
  void set(NumberKey key, Countable auto value) { setBits(key, static_cast<std::uint64_t>(value)); }
  void set(TextKey key, std::string_view text);
  void set(MessageKey key, Message message);
  void append(NumbersKey key, Countable auto value) { appendBits(key, static_cast<std::uint64_t>(value)); }
  /// Appends an element, an empty one if none is given. The reference holds until the list changes again.
  Message& append(MessagesKey key);
  Message& append(MessagesKey key, Message element);
  /// Gives the sub-message for writing, and makes it if it is not set. The reference outlasts changes to other fields.
  Message& edit(MessageKey key);
  std::span<Message> editList(MessagesKey key);
  void clear(AnyKey key);

  /// Gives a copy in which each number is less by its counterpart in `earlier`, wrapping at the width of its field.
  /// The elements of lists are paired by position.
  Message subtracting(const Message& earlier) const;

  /// Calls `visit(FieldKey)` for each field that is set, in the order of the schema.
  void forEachField(auto&& visit) const {
    for (const auto& field : fields_) visit(FieldKey{record_, field.index});
  }

  bool operator==(const Message& other) const;

 private:
  struct Field {
    std::size_t index;
    /// A single sub-message is a list of one, so that it keeps its address.
    std::variant<std::uint64_t, std::vector<std::uint64_t>, std::string, std::vector<Message>> value;
  };

  const Field* find(FieldKey key) const;
  template <class T>
  const T* read(FieldKey key) const;
  template <class T>
  T& write(FieldKey key);
  void setBits(NumberKey key, std::uint64_t bits);
  void appendBits(NumbersKey key, std::uint64_t bits);

  const RecordSchema* record_;
  std::string uuid_;
  std::uint32_t metricID_ = 0;
  std::vector<Field> fields_;  ///< Sorted by index.
};

}  // namespace radiostat
