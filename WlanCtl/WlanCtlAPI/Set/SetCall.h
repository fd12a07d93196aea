#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "platform/crypto/SecretBytes.h"

namespace wlanctl {

/// The log lines of the typed set begin with this name.
inline constexpr std::string_view setFunctionName = "Morvane80211SetWithIOCTL";

/// One call of `Morvane80211Set`: the caller's arguments and the request being built from them. It lives on the
/// caller's stack. The record may hold keys, so it is wiped when it is destroyed.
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

  /// Returns the caller's memory, for a rule that takes no object. It is empty if the caller passed none.
  ByteView callerBytes() const { return {static_cast<const std::uint8_t*>(value), value != nullptr ? size : 0}; }
  /// Each of these three is valid only for a rule that takes such a value. `object` is null if the caller passed none.
  std::int32_t integer() const { return platform::loadPrefix<std::int32_t>(callerBytes()).value(); }
  const Value& object() const;
  Dictionary& dictionary() const;

  void beginRecord(std::size_t length, Fill fill) {
    bytes = platform::crypto::SecretBytes::adopt(makeRecord(length, fill));
  }
  RecordWriter record() { return bytes.mutableBytes(); }
  /// Gives the record as written so far, or after `send` as the driver left it.
  RecordReader written() const { return bytes.bytes(); }

  std::int32_t send();
};

/// Turns the result of an input check into a status.
inline std::int32_t require(bool isAcceptable) { return isAcceptable ? 0 : kM11ParamErr; }

/// Works like `writeFields`, and also returns false if `from` is not a dictionary.
[[nodiscard]] bool writeEntries(RecordWriter record, Fields table, const Value& from);

/// Returns a status. A text that is short enough but is not an address gives `kM11NoMemoryErr`, as callers expect.
std::int32_t writeMACText(RecordWriter record, std::size_t offset, const Value& text);

}  // namespace wlanctl
