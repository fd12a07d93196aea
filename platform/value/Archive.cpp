/*
 * Writes a value tree to bytes and reads it back. The writer visits each payload and appends to
 * one buffer; the reader takes bytes from the front of a shrinking view, in the same order. Each
 * read overload must therefore mirror its write overload. A failed check throws, which unwinds the
 * nested reads and becomes an empty result in `unarchive`.
 */
#include "platform/value/Archive.h"

#include <boost/mp11/algorithm.hpp>

namespace platform {
namespace {

constexpr std::uint8_t version = 1;

using Count = std::uint32_t;

struct ArchiveWriter {
  void write(const Value& value) {
    write(value.kind());
    std::visit([this](const auto& payload) { write(payload); }, value.payload());
  }

  void write(std::monostate) {}
  void write(const PlainData auto& plain) { append(bytes, bytesOf(plain)); }
  void write(const std::string& text) { writeCounted(asBytes(text)); }
  void write(const ByteString& data) { writeCounted(data); }

  void write(const std::optional<std::string>& text) {
    write(text.has_value());
    if (text) write(*text);
  }

  void write(const Array& array) {
    write(static_cast<Count>(array.size()));
    for (const auto& element : array) write(element);
  }

  void write(const Dictionary& dictionary) {
    write(static_cast<Count>(dictionary.size()));
    for (const auto& [key, value] : dictionary) {
      write(key.value());
      write(value);
    }
  }

  void write(const ErrorObject& error) {
    forEachMember(error, [this](const char*, const auto& member) { write(member); });
  }

  void writeCounted(ByteView content) {
    write(static_cast<Count>(content.size()));
    append(bytes, content);
  }

  ByteString bytes;
};

// Stays inside this code: `require` throws it and `unarchive` catches it.
struct Malformed {};

void require(bool holds) {
  if (!holds) throw Malformed{};
}

/// The reader never reserves memory for a count that it has only read, and every element takes at least a byte. So work
/// and memory are proportional to the size of the input.
class ArchiveReader {
 public:
  ArchiveReader(ByteView bytes, KindSet allowed, std::size_t mostValues)
      : rest_{bytes}, allowed_{allowed}, valuesLeft_{mostValues} {}

  Value readArchive() {
    require(next<std::uint8_t>() == version);
    auto value = readValue(allowed_);
    // Bytes left over after the value make the whole archive malformed.
    require(rest_.empty());
    return value;
  }

 private:
  Value readValue(KindSet allowed) {
    const auto kind = next<Value::Kind>();
    // The kind is checked first, which also refuses bytes beyond the last kind and so keeps the
    // index below in range. The outermost value has depth 0, and a value at exactly
    // `deepestNesting` still passes. Keys count as values too, so a dictionary with two entries of
    // plain values uses up five.
    require(allowed.contains(kind) && depth_ <= Value::deepestNesting && valuesLeft_-- > 0);
    if (kind == Value::Kind::null) return {};
    using Payloads = boost::mp11::mp_pop_front<Value::Payload>;
    // Null has already returned, so its alternative is dropped and every index moves down by one:
    // kind 1 selects index 0.
    return boost::mp11::mp_with_index<std::variant_size_v<Payloads>>(
        static_cast<std::size_t>(kind) - 1,
        [&](auto index) { return Value(next<std::variant_alternative_t<index, Payloads>>()); });
  }

  template <class T>
  T next() {
    T payload{};
    read(payload);
    return payload;
  }

  void read(PlainData auto& plain) { copyPrefix(mutableBytesOf(plain), take(sizeof plain)); }
  void read(std::string& text) { text = asText(take(next<Count>())); }
  void read(ByteString& data) { data = copyOf(take(next<Count>())); }

  // Only 0 and 1 are accepted, because copying another byte straight into a bool would be
  // undefined behaviour.
  void read(bool& boolean) {
    const auto byte = next<std::uint8_t>();
    require(byte <= 1);
    boolean = byte == 1;
  }

  void read(std::optional<std::string>& text) {
    if (next<bool>()) read(text.emplace());
  }

  void read(Array& array) {
    ++depth_;
    for (auto count = next<Count>(); count > 0; --count) array.push_back(readValue(allowed_));
    --depth_;
  }

  void read(Dictionary& dictionary) {
    ++depth_;
    for (auto count = next<Count>(); count > 0; --count) {
      // The key has a statement of its own because C++ does not fix the order in which arguments
      // are evaluated, and the key's bytes come before the value's.
      auto key = readKey();
      // A key that occurs twice makes the archive malformed, since `add` refuses it.
      require(dictionary.add(std::move(key), readValue(allowed_)));
    }
    --depth_;
  }

  void read(ErrorObject& error) {
    // Member names are not stored, so reader and writer must visit the same members in the same
    // order; both leave that to `forEachMember`.
    forEachMember(error, [this](const char*, auto& member) { this->read(member); });
  }

  // Keys have their own set of kinds, so they are accepted even where the caller's set lacks texts
  // or `int64`.
  Dictionary::Key readKey() {
    const auto key = readValue({Value::Kind::int64, Value::Kind::text});
    if (const auto* text = key.get<std::string>()) return *text;
    return *key.get<std::int64_t>();
  }

  ByteView take(std::size_t count) {
    require(count <= rest_.size());
    // Returns the front of the view and keeps the remainder: with 10 bytes left and a count of 4,
    // it hands out 4 and leaves 6.
    return std::exchange(rest_, rest_.subspan(count)).first(count);
  }

  ByteView rest_;
  const KindSet allowed_;
  std::size_t valuesLeft_;
  std::size_t depth_ = 0;
};

}  // namespace

ByteString archive(const Value& value) {
  ArchiveWriter writer{{version}};
  writer.write(value);
  // A member is not moved implicitly on return, so without the move the whole buffer would be
  // copied.
  return std::move(writer.bytes);
}

std::optional<Value> unarchive(ByteView bytes, KindSet allowed, std::size_t mostValues) {
  try {
    return ArchiveReader{bytes, allowed, mostValues}.readArchive();
  } catch (const Malformed&) {
    return std::nullopt;
  }
}

}  // namespace platform
