#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "platform/crypto/SecretBytes.h"

namespace wlanctl {

/// How the typed set signs its log lines.
inline constexpr std::string_view setFunctionName = "Morvane80211SetWithIOCTL";

/// One call of `Morvane80211Set`: the caller's arguments and the request that is being made of them. It lives on the
/// caller's stack. Records may hold keys, so each is wiped when it goes.
struct SetCall {
  Handle& handle;
  Request type;
  std::int32_t index;
  void* value;
  std::uint32_t size;

  bool isQuiet = false;  ///< A failure is not logged.
  bool mapsErrors = true;
  std::int32_t word = 0;  ///< The request's value field.
  platform::crypto::SecretBytes bytes{};

  /// These three are for the rules that take such a value. `object` is null without one.
  std::int32_t integer() const { return *platform::loadPrefix<std::int32_t>(callerBytes(sizeof(std::int32_t))); }
  const Value& object() const;
  Dictionary& dictionary() const;
  ByteView callerBytes(std::size_t length) const { return {static_cast<const std::uint8_t*>(value), length}; }

  void beginRecord(std::size_t length, Fill fill) {
    bytes = platform::crypto::SecretBytes::adopt(makeRecord(length, fill));
  }
  RecordWriter record() { return bytes.mutableBytes(); }
  /// The record so far; after `send`, as the driver left it.
  RecordReader written() const { return bytes.bytes(); }

  std::int32_t send();
};

/// The status of a step that can only be refused for its input.
inline std::int32_t require(bool isAcceptable) { return isAcceptable ? 0 : kM11ParamErr; }

/// False also when `from` is no dictionary.
[[nodiscard]] bool writeEntries(RecordWriter record, Fields table, const Value& from);

/// The first `count` elements of an array, which may have more, as a list of `kind`.
[[nodiscard]] bool writeFirst(RecordWriter record, std::size_t offset, const Kind& kind, const Value& array,
                              std::size_t count, unsigned flags = 0);

/// Sets the bit of each number in an array; false unless all are below `limit`.
[[nodiscard]] bool writeBitNumbers(MutableBytes bitmap, const Value& array, std::size_t limit);

/// Gives a status. Callers know a text of the right length that is no address by `kM11NoMemoryErr`.
std::int32_t writeMACText(RecordWriter record, std::size_t offset, const Value& text);

/// 0 for what is no array.
std::size_t elementCount(const Value& array);

}  // namespace wlanctl
