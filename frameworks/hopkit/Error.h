#pragma once

#include <functional>

#include <boost/system/result.hpp>

#include "frameworks/hopkit/PeerlinkError.h"
#include "frameworks/hopkit/WiFiAwareTerminationReason.h"
#include "platform/msgport/Reply.h"

namespace hopkit {

/// Why a request failed or a service is over.
struct Error {
  /// The daemon refused the request, the daemon could not be reached, or a running service ended.
  std::variant<PeerlinkError, platform::msgport::Failure, WiFiAwareTerminationReason> cause;

  /// Returns a text for people that says what happened and what to do about it.
  std::string description() const;

  bool operator==(const Error&) const = default;
};

/// `if (result) use(*result); else complain(result.error());`
template <class T>
using Result = boost::system::result<T, Error>;

template <class T>
using ResultHandler = std::function<void(Result<T>)>;
/// A completion receives no error on success. It may be empty.
using Completion = std::function<void(std::optional<Error>)>;

/// Boost calls this when `Result::value()` has no value. It throws `std::runtime_error` with the description.
[[noreturn]] void throw_exception_from_error(const Error& error, const boost::source_location&);

}  // namespace hopkit
