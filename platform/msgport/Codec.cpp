/*
 * Implements the wire form's common parts: a kind byte followed by a 32-bit count and, for sized
 * values, that many bytes. The decoder consumes rest_ from the front through take, which checks
 * the bounds, and reports unreadable input by throwing Malformed.
 */
#include "platform/msgport/Codec.h"

#include "platform/text/Unicode.h"
#include "platform/value/Archive.h"

namespace platform::msgport {

using Count = std::uint32_t;

void Encoder::write(const Value& value) { sized(Kind::object, crypto::SecretBytes::adopt(archive(value)).bytes()); }

void Encoder::counted(Kind kind, std::size_t count) {
  bytes_.append(bytesOf(kind));
  bytes_.append(bytesOf(static_cast<Count>(count)));
}

void Encoder::sized(Kind kind, ByteView bytes) {
  counted(kind, bytes.size());
  bytes_.append(bytes);
}

void Decoder::expectEnd() const {
  if (!rest_.empty()) throw Malformed{"more follows the last value"};
}

void Decoder::into(std::string& text) {
  text = asText(sized(Kind::text));
  if (!isValidUTF8(text)) throw Malformed{"a text is not UTF-8"};
}

void Decoder::into(Value& value) {
  // Reading so many takes some milliseconds, in which no other client is served.
  constexpr std::size_t mostValues = 10'000;
  auto found = unarchive(sized(Kind::object), KindSet::all(), mostValues);
  if (!found) throw Malformed{"an object is damaged"};
  value = *std::move(found);
}

void Decoder::into(Dictionary& dictionary) {
  auto value = read<Value>();
  auto* found = value.get<Dictionary>();
  if (found == nullptr) throw Malformed{"an object is no dictionary"};
  dictionary = std::move(*found);
}

ByteView Decoder::take(std::size_t count) {
  if (count > rest_.size()) throw Malformed{"the message ends too early"};
  // The old view is returned cut to count bytes while rest_ moves past them: with 5 bytes left,
  // take(1) returns the first and leaves 4.
  return std::exchange(rest_, rest_.subspan(count)).first(count);
}

void Decoder::expect(Kind kind) {
  if (Kind{take(1)[0]} != kind) throw Malformed{"a value has the wrong type"};
}

std::size_t Decoder::counted(Kind kind, std::size_t largest) {
  expect(kind);
  const auto count = *loadPrefix<Count>(take(sizeof(Count)));
  // In sized, largest is the rest before the 5 bytes of kind and count are taken, so this is a
  // coarse bound and the take that follows makes the exact check.
  if (count > largest) throw Malformed{"a count is out of range"};
  return count;
}

}  // namespace platform::msgport
