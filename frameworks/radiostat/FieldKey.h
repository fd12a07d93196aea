#pragma once

#include <optional>

#include "frameworks/radiostat/Schema.h"
#include "platform/base/Fatal.h"

namespace radiostat {

/// Gives a position in `schema::records`. A pointer would not do: with the sanitizers, GCC cannot test one at compile
/// time.
constexpr std::optional<std::size_t> findRecordIndex(std::string_view key) {
  for (std::size_t index = 0; const auto& record : schema::records) {
    if (record.key == key) return index;
    ++index;
  }
  return std::nullopt;
}

/// A field of the schema.
struct FieldKey {
  const RecordSchema* record;
  std::size_t index;

  /// Looks up a key that is known only at run time, such as "NWAPS_rssiValue".
  static constexpr std::optional<FieldKey> find(std::string_view key) {
    std::size_t underscore = 0;
    while (underscore < key.size() && key[underscore] != '_') ++underscore;
    const auto recordIndex = findRecordIndex(key.substr(0, underscore));
    if (!recordIndex || underscore == key.size()) return std::nullopt;
    const auto& record = schema::records[*recordIndex];
    const auto name = key.substr(underscore + 1);
    for (std::size_t index = 0; const auto& field : record.fields) {
      if (field.name == name) return FieldKey{&record, index};
      ++index;
    }
    return std::nullopt;
  }

  constexpr const FieldSchema& field() const { return record->fields[index]; }
  bool operator==(const FieldKey&) const = default;
};

// These are not constexpr, so the compiler names them when it refuses a key.
inline void theSchemaLacksThisKey() { platform::fatal("The schema lacks a key"); }
inline void thisFieldHasAnotherShape() { platform::fatal("A field has another shape"); }

// Clang 16, which builds the fuzz targets, miscompiles a consteval constructor of a derived class. It looks the keys up
// at run time instead.
#if defined(__clang__) && __clang_major__ < 17
#define RADIOSTAT_CONSTEVAL constexpr
#else
#define RADIOSTAT_CONSTEVAL consteval
#endif

/// A field's key as a literal. It is looked up by the compiler, so a key that the schema lacks fails the build.
struct AnyKey : FieldKey {
  RADIOSTAT_CONSTEVAL AnyKey(const char* key) : FieldKey{} {
    const auto found = find(key);
    if (!found) theSchemaLacksThisKey();
    FieldKey::operator=(*found);
  }
  constexpr AnyKey(FieldKey key) : FieldKey{key} {}
};

/// The same for a field of one shape: reading a list as a number fails the build too.
template <FieldShape shape>
struct ShapedKey : FieldKey {
  RADIOSTAT_CONSTEVAL ShapedKey(const char* key) : FieldKey{AnyKey{key}} {
    if (field().shape() != shape) thisFieldHasAnotherShape();
  }
  /// The caller vouches for the shape.
  constexpr explicit ShapedKey(FieldKey key) : FieldKey{key} {}
};

using NumberKey = ShapedKey<FieldShape::number>;
using NumbersKey = ShapedKey<FieldShape::numbers>;
using TextKey = ShapedKey<FieldShape::text>;
using MessageKey = ShapedKey<FieldShape::message>;
using MessagesKey = ShapedKey<FieldShape::messages>;

/// A record's key as a literal, which the compiler looks up.
struct RecordKey {
  const RecordSchema* record;

  consteval RecordKey(const char* key) : record{} {
    const auto index = findRecordIndex(key);
    if (!index) theSchemaLacksThisKey();
    record = &schema::records[*index];
  }
  constexpr RecordKey(const RecordSchema& known) : record{&known} {}
};

}  // namespace radiostat
