#pragma once

#include "platform/msgport/Codec.h"
#include "platform/msgport/Reply.h"

/// A stream carries frames. A frame is its length in four bytes, one of the headers below, and a body of values.
namespace platform::msgport::frame {

inline constexpr std::size_t largestSize = 1 << 20;

/// The client's first frame.
struct Hello {
  static constexpr std::uint32_t currentVersion = 1;

  std::uint32_t version = currentVersion;
  std::string delegateProtocol;  ///< The protocol of the client's delegate, or empty if it takes no calls.
};
BOOST_DESCRIBE_STRUCT(Hello, (), (version, delegateProtocol))

/// The body holds the arguments.
struct Call {
  std::string protocol;
  std::string method;
  std::optional<std::uint64_t> replyID;
};
BOOST_DESCRIBE_STRUCT(Call, (), (protocol, method, replyID))

/// The body holds the result, unless there is a failure.
struct Return {
  std::uint64_t replyID{};
  std::optional<Failure> failure;
};
BOOST_DESCRIBE_STRUCT(Return, (), (replyID, failure))

/// The last frame to a peer that is turned away, so that it can tell this from a crash.
struct Farewell {
  Failure reason{};
};
BOOST_DESCRIBE_STRUCT(Farewell, (), (reason))

using Header = std::variant<Hello, Call, Return, Farewell>;

/// Returns none if the frame would exceed `largestSize`. The result is the only copy, so the caller can wipe it.
std::optional<ByteString> make(const Header& header, ByteView body = {});

/// Takes the first frame off the front of `bytes` and gives it without its length; none while it is incomplete.
/// Throws `Malformed` as soon as the length is beyond `largestSize`.
std::optional<ByteView> take(ByteView& bytes);

}  // namespace platform::msgport::frame
