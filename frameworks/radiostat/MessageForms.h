#pragma once

#include "frameworks/radiostat/Message.h"
#include "platform/value/Value.h"

namespace radiostat {

/// The form in which a message crosses programs and is stored. A sub-message is the dictionary of its fields.
///
///     {key = "DPSN", uuid = "E621...", metricID = 0, fields = {DPSN_symptom = 0, DPSN_cca = 40}}
platform::Dictionary toDictionary(const Message& message);

/// Reads that form from a source that is not trusted. Gives none unless it names a record of the schema. Numbers are
/// converted by value, and a single value for a list becomes its only element. Fields that the record lacks or that
/// hold something else are logged and skipped, so the result is never deeper than the schema.
std::optional<Message> messageFromDictionary(const platform::Dictionary& form);

/// The fields that are set, under their names without the record's prefix, as the sinks receive them.
platform::Dictionary dictionaryRepresentation(const Message& message);

/// The metric bytes, all in varints: the count of set fields, then each field's position and value. A list or a text
/// begins with its length, and signed numbers are zigzag-encoded.
platform::ByteString metricData(const Message& message);

/// One line for the log.
std::string description(const Message& message);

}  // namespace radiostat
