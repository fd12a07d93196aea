#pragma once

#include <exception>
#include <variant>

#include "PeerFabric/Base.h"

namespace peerlink {

/// The unchanged status of the driver, the radio library or a system call. A positive value is an error number, -3900
/// to -3935 are the library's own statuses, and any other value is a kernel return code.
enum class Morvane80211Status : std::int32_t {
  invalidParameters = -3900,
  insufficientMemory = -3901,
  notSupported = -3903,
  invalidFormat = -3904,
  timeout = -3905,
  cipherSuiteRejected = -3923,
  invalidPMK = -3924,
  genericError = -3931,
  noNetworkFound = -3936,
};

enum class ParsingError {
  lengthOutOfBounds,  ///< A read or a length runs past the bytes that are there.
  incorrectType,      ///< A kind or code that the reader does not know.
};
BOOST_DESCRIBE_ENUM(ParsingError, lengthOutOfBounds, incorrectType)

/// A failure of the testing facilities. The daemon never raises it, but clients rely on its index in `Payload`.
struct TestingError {
  enum class Kind { passiveDeviceFailure, setupFailed, noConnection, timedOut };
  BOOST_DESCRIBE_NESTED_ENUM(Kind, passiveDeviceFailure, setupFailed, noConnection, timedOut)

  Kind kind{};
  std::string reason;  ///< Only `passiveDeviceFailure` has a reason.

  std::string description() const;
};

/// The one error of drivers, codecs and requests: `throw WiFiError{ParsingError::incorrectType}`.
class WiFiError : public std::exception {
 public:
  /// The index of the alternative is the code under `domain` that clients see in an error object.
  using Payload = std::variant<Morvane80211Status, PeerlinkError, ParsingError, TestingError>;
  static constexpr std::string_view domain = "PeerFabric.WiFiError";

  explicit WiFiError(Payload payload) : payload_{std::move(payload)} {}
  /// `text` replaces the description that the payload would give.
  WiFiError(Payload payload, std::string text) : payload_{std::move(payload)}, what_{std::move(text)} {}

  static WiFiError morvane80211(std::int32_t status) { return WiFiError{Morvane80211Status{status}}; }

  const Payload& payload() const { return payload_; }

  template <class Code>
  bool is(Code code) const {
    const auto* held = std::get_if<Code>(&payload_);
    return held != nullptr && *held == code;
  }

  std::string description() const;
  const char* what() const noexcept override;

 private:
  Payload payload_;
  mutable std::string what_;  // Built on demand, because most errors are caught without being read.
};

/// Throws unless `status` is 0. A -1 stands for the thread's last error number, so call it straight after the call.
void throwIfFailed(std::int32_t status);

/// These let a reader fail in the middle of an expression.
[[noreturn]] void throwLengthOutOfBounds();
[[noreturn]] void throwIncorrectType();

/// What a client is told when its request failed with `error`: never `success`.
PeerlinkError clientErrorCode(const std::exception& error);

/// The text of a kernel return code, then the code in square brackets.
std::string statusCodeDescription(std::int32_t code);

}  // namespace peerlink
