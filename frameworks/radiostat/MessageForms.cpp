/*
 * Turns messages into dictionaries and back. Writing recurses between fieldsOf and fieldValue over
 * the fields that are set, and the prefix of the names is what separates the stored form from the
 * one for sinks and the log. Reading checks the envelope first; then one FieldReader recurses
 * between readFields and readValue, fills the message in place and counts misfits across the
 * levels, so that a single log line can follow at the end.
 */
#include "frameworks/radiostat/MessageForms.h"

#include "frameworks/radiostat/Log.h"

namespace radiostat {
namespace {

using platform::Array;
using platform::Dictionary;
using platform::Value;

enum class Naming { keys, names };

// Narrows the stored 64 bits to the type of the field, so that a signed field gives a negative
// number and a boolean field a bool; uint64 takes the default branch.
Value numberValue(FieldType type, std::uint64_t bits) {
  switch (type) {
    case FieldType::int32:
      return static_cast<std::int32_t>(bits);
    case FieldType::int64:
      return static_cast<std::int64_t>(bits);
    case FieldType::uint32:
      return static_cast<std::uint32_t>(bits);
    case FieldType::boolean:
      return bits != 0;
    default:
      return bits;
  }
}

Dictionary fieldsOf(const Message& message, Naming naming);

Value fieldValue(const Message& message, FieldKey key, Naming naming) {
  Array elements;
  switch (key.field().shape()) {
    case FieldShape::number:
      return numberValue(key.field().type, message.u64(NumberKey{key}));
    case FieldShape::text:
      return message.text(TextKey{key});
    case FieldShape::message:
      return fieldsOf(message.sub(MessageKey{key}), naming);
    case FieldShape::numbers:
      for (const auto bits : message.numbers(NumbersKey{key})) elements.push_back(numberValue(key.field().type, bits));
      break;
    case FieldShape::messages:
      for (const auto& element : message.list(MessagesKey{key})) elements.push_back(fieldsOf(element, naming));
      break;
  }
  return elements;
}

Dictionary fieldsOf(const Message& message, Naming naming) {
  Dictionary fields;
  // Each nested call builds its own prefix, from the key of the sub-message's record.
  const auto prefix = naming == Naming::keys ? std::string{message.key()} + '_' : std::string{};
  message.forEachField(
      [&](FieldKey key) { fields.set(prefix + std::string{key.field().name}, fieldValue(message, key, naming)); });
  return fields;
}

/// Clients name a list in the singular or in the plural, so a key may have one final "s" more or less than its field.
std::optional<FieldKey> fieldOfKey(std::string_view key) {
  // The exact key goes first, so a field whose own name ends in "s" is found as it stands.
  // USBEN_usbTotals is not a field and is retried as USBEN_usbTotal; SWFR_usbEvent is retried as
  // SWFR_usbEvents.
  if (const auto exact = FieldKey::find(key)) return exact;
  return key.ends_with('s') ? FieldKey::find(key.substr(0, key.size() - 1)) : FieldKey::find(std::string{key} + 's');
}

/// Fills messages from dictionaries and keeps count of what did not fit, so that a message costs one line of the log.
struct FieldReader {
  std::size_t skipped = 0;
  std::string firstSkipped;

  void readFields(Message& message, const Dictionary& fields) {
    for (const auto& [name, value] : fields) {
      const auto key = name.text() ? fieldOfKey(*name.text()) : std::nullopt;
      // A key may name a real field of another record. Without the second test the write below
      // would end the process.
      if (!key || key->record != &message.record()) {
        skip(name);
      } else if (const auto* elements = value.get<Array>(); elements && key->field().isRepeated) {
        // A misfit in a list costs that element alone; the others are still appended.
        for (const auto& element : *elements) {
          if (!readValue(message, *key, element)) skip(name);
        }
      } else if (!readValue(message, *key, value)) {
        skip(name);
      }
    }
  }

  // Returns false, with the message unchanged, if the value is of the wrong kind. Misfits inside a
  // sub-message are counted by the nested call, and the sub-message itself still gives true.
  bool readValue(Message& message, FieldKey key, const Value& value) {
    const auto& field = key.field();
    if (field.type == FieldType::text) {
      const auto* text = value.get<std::string>();
      if (text) message.set(TextKey{key}, *text);
      return text != nullptr;
    }
    if (field.type == FieldType::message) {
      const auto* fields = value.get<Dictionary>();
      if (!fields) return false;
      // The sub-message is made before its fields are read, so an empty dictionary still leaves
      // the field set.
      readFields(field.isRepeated ? message.append(MessagesKey{key}) : message.edit(MessageKey{key}), *fields);
      return true;
    }
    const auto bits =
        value.get<bool>() ? std::optional<std::uint64_t>{*value.get<bool>()} : value.number<std::uint64_t>();
    if (!bits) return false;
    field.isRepeated ? message.append(NumbersKey{key}, *bits) : message.set(NumberKey{key}, *bits);
    return true;
  }

  void skip(const Dictionary::Key& name) {
    constexpr std::size_t longestLoggedKey = 100;
    if (skipped++ == 0) firstSkipped = name.description().substr(0, longestLoggedKey);
  }
};

}  // namespace

Dictionary toDictionary(const Message& message) {
  Dictionary form{{"key", message.key()}, {"uuid", message.uuid()}, {"metricID", message.metricID()}};
  form.set("fields", fieldsOf(message, Naming::keys));
  return form;
}

std::optional<Message> messageFromDictionary(const Dictionary& form) {
  constexpr std::size_t longestUUID = 64;
  const auto* key = form["key"].get<std::string>();
  const auto* uuid = form["uuid"].get<std::string>();
  const auto* fields = form["fields"].get<Dictionary>();
  const auto record = key ? findRecordIndex(*key) : std::nullopt;
  // These faults reject the whole form, whereas a missing metricID merely becomes 0 below.
  if (!record || !uuid || uuid->size() > longestUUID || !fields) return std::nullopt;

  Message message{schema::records[*record]};
  message.setUUID(*uuid);
  message.setMetricID(form["metricID"].number<std::uint32_t>().value_or(0));
  FieldReader reader;
  reader.readFields(message, *fields);
  if (reader.skipped > 0) {
    frameworkLog.logError("Skipped {} values of a {} that the schema does not have, the first under {}", reader.skipped,
                          *key, reader.firstSkipped);
  }
  return message;
}

Dictionary dictionaryRepresentation(const Message& message) { return fieldsOf(message, Naming::names); }

std::string description(const Message& message) {
  return fmt::format("{} {}", message.key(), dictionaryRepresentation(message).description());
}

}  // namespace radiostat
