#pragma once

#include <functional>

#include <boost/system/result.hpp>

#include "frameworks/hopkit/PeerlinkError.h"
#include "frameworks/hopkit/WiFiAwareTerminationReason.h"
#include "platform/msgport/Reply.h"

namespace hopkit {

/// Why a request failed or a service is over.
struct Error {
  /// The daemon said no, the daemon could not be spoken to, or a running service ended.
  std::variant<PeerlinkError, platform::msgport::Failure, WiFiAwareTerminationReason> cause;

  /// For people: what happened, and what to do about it.
  std::string description() const;

  bool operator==(const Error&) const = default;
};

/// `if (result) use(*result); else complain(result.error());`
template <class T>
using Result = boost::system::result<T, Error>;

template <class T>
using ResultHandler = std::function<void(Result<T>)>;
/// Gets no error when all went well. It may be empty.
using Completion = std::function<void(std::optional<Error>)>;

/// What a failed `Result::value()` does, found by Boost: it throws `std::runtime_error` with the description.
[[noreturn]] void throw_exception_from_error(const Error& error, const boost::source_location&);

}  // namespace hopkit
