#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace radiostat {

enum class FieldType : std::uint8_t { int32, int64, uint32, uint64, boolean, text, message };

/// What a field holds, as far as the code that reads it cares.
enum class FieldShape : std::uint8_t { number, numbers, text, message, messages };

struct FieldSchema {
  std::string_view name;  ///< The field's key is its record's key, an underscore and this name.
  FieldType type{};
  std::string_view record;  ///< The key of a sub-message's record.
  bool isRepeated = false;

  constexpr FieldShape shape() const {
    if (type == FieldType::text) return FieldShape::text;
    if (type == FieldType::message) return isRepeated ? FieldShape::messages : FieldShape::message;
    return isRepeated ? FieldShape::numbers : FieldShape::number;
  }
};

namespace schema {

/// Sets of group types: bit n stands for group type n.
inline constexpr unsigned telemetry = 1U << 1, placefinder = 1U << 2, activity = 1U << 3, diagnostics = 1U << 4;

}  // namespace schema

struct RecordSchema {
  std::string_view key;
  std::string_view className;
  std::span<const FieldSchema> fields;
  unsigned groups = 0;         ///< The group types that have a template of this record.
  std::uint32_t metricID = 0;  ///< The identifier that a template starts with; 0 is none.
};

}  // namespace radiostat
