#pragma once

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "frameworks/hopkit/WiFiAwareMessage.h"
#include "platform/queue/SerialQueue.h"

namespace hopkit {

class ClientSession;

/// Looks for a service on machines nearby, for as long as this object exists. Any thread may call, even before the
/// subscribe has started. Handlers and completions run on the given queue; once the object is destroyed on that queue,
/// none is called again.
///
///     WiFiAwareSubscriber subscriber{{.serviceName = "chat"}, queue, {
///         .found = [](const WiFiAwareDiscoveryResult& result) { ... },
///         .ended = [](const Error& error) { std::puts(error.description().c_str()); }}};
class WiFiAwareSubscriber {
 public:
  /// Each handler may be left out.
  struct Handlers {
    std::function<void(std::uint8_t instanceID)> started;
    /// This is called again when a known publisher changes its information.
    std::function<void(const WiFiAwareDiscoveryResult&)> found;
    /// This comes 12 to 30 s after the publisher has gone.
    std::function<void(const WiFiAwarePeer&)> lost;
    std::function<void(const WiFiAwareMessage&)> receivedMessage;
    /// This is the last call: the subscribe could not start, was cancelled, or was ended by the radio or the daemon.
    std::function<void(const Error&)> ended;
  };

  WiFiAwareSubscriber(WiFiAwareSubscribeConfiguration configuration, const platform::SerialQueue& queue,
                      Handlers handlers);
  WiFiAwareSubscriber(WiFiAwareSubscriber&&) = default;
  WiFiAwareSubscriber& operator=(WiFiAwareSubscriber&&) = default;

  /// Success means that the daemon has accepted the message. It replaces one that still waits for the same peer.
  void sendMessage(const WiFiAwarePeer& publisher, platform::ByteView message, Completion completion = {}) const;

  /// Ends the subscribe as destroying the object does, but `ended` reports when the radio has stopped. Nobody waits for
  /// a radio that is busy or away.
  void cancel() const;

 private:
  std::shared_ptr<ClientSession> session_;
};

}  // namespace hopkit
