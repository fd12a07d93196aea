#pragma once

#include <cstdint>
#include <variant>

#include "platform/base/Enumeration.h"
#include "platform/base/UniqueFunction.h"

namespace platform::msgport {

/// Why a call has no result, or why a connection has ended.
enum class Failure : std::uint8_t {
  noSuchService,  ///< Nobody listens at the endpoint.
  refused,        ///< The listener does not want this client.
  peerGone,       ///< The other side closed the connection or died.
  invalidated,    ///< This side closed it.
  malformed,      ///< One side could not read what the other sent.
  tooLong,        ///< The message is beyond the size limit and was not sent.
  overrun,        ///< The other side has stopped reading.
  unanswered,     ///< The call arrived, but no object took it or its reply was dropped.
  unidentified,   ///< The listener refused this client because it could not find out which program the client runs.
  busy,           ///< The listener has too many connections, of this user or in all, or one side lacks descriptors.
  unresponsive,   ///< The other side hangs or lets nobody in, so this side gave up.
};
BOOST_DESCRIBE_ENUM(Failure, noSuchService, refused, peerGone, invalidated, malformed, tooLong, overrun, unanswered,
                    unidentified, busy, unresponsive)

template <class Result>
using Answer = std::variant<Result, Failure>;

/// The last parameter of a call that has a result. The caller makes it from a handler, which runs once. The callee
/// calls it, on any thread and as late as it likes; if it drops it instead, the handler gets `unanswered`.
template <class Result>
class Reply {
 public:
  using Handler = UniqueFunction<void(Answer<Result>)>;

  Reply() = default;  ///< Nobody waits for the result.

  template <std::invocable<Answer<Result>> F>
  Reply(F handler) : handler_{std::move(handler)} {}

  Reply(Reply&&) noexcept = default;
  Reply& operator=(Reply other) noexcept {
    std::swap(handler_, other.handler_);
    return *this;
  }

  ~Reply() {
    if (handler_) handler_(Failure::unanswered);
  }

  /// Only the first result counts.
  void operator()(Result result) {
    if (const auto handler = release()) handler(std::move(result));
  }

  /// Hands the handler to the caller, who must then call it.
  Handler release() { return std::move(handler_); }

 private:
  Handler handler_;
};

}  // namespace platform::msgport
