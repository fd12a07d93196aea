#pragma once

#include <functional>

#include "PeerFabric/Base.h"
#include "platform/value/JSON.h"

namespace peerlink {

/// A connection to a nearby peer. A subclass supplies the transport.
class NetworkConnection {
 public:
  using ErrorHandler = std::function<void(const std::string& text)>;

  virtual ~NetworkConnection() = default;

  /// Sends `message` as JSON after a 64-bit big-endian length. Only a failure is reported. A message that the peer
  /// would read back differently, such as one with an infinite number, fails and is not sent.
  void sendMessage(const platform::Value& message, ErrorHandler onError) {
    const auto json = platform::jsonText(message);
    if (platform::parseJSON(json) != message) {
      return onError("Failed to serialize the message to send to the nearby peer");
    }
    auto frame = copyOf(platform::bytesOf(std::uint64_t{json.size()}));
    std::ranges::reverse(frame);
    append(frame, asBytes(json));
    send(std::move(frame), std::move(onError));
  }

 private:
  /// Sends one whole frame.
  virtual void send(ByteString frame, ErrorHandler onError) = 0;
};

}  // namespace peerlink
