#pragma once

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "frameworks/hopkit/WiFiAwareMessage.h"
#include "platform/queue/SerialQueue.h"

namespace hopkit {

class ClientSession;

/// Looks for a service on machines nearby, for as long as it lives. Any thread may call it, also before it has started.
/// Handlers and completions run on the given queue; destroyed there, it never calls one again.
///
///     WiFiAwareSubscriber subscriber{{.serviceName = "chat"}, queue, {
///         .found = [](const WiFiAwareDiscoveryResult& result) { ... },
///         .ended = [](const Error& error) { std::puts(error.description().c_str()); }}};
class WiFiAwareSubscriber {
 public:
  /// Each may be left out.
  struct Handlers {
    std::function<void(std::uint8_t instanceID)> started;
    /// Also when a known publisher has changed its information.
    std::function<void(const WiFiAwareDiscoveryResult&)> found;
    std::function<void(const WiFiAwarePeer&)> lost;
    std::function<void(const WiFiAwareMessage&)> receivedMessage;
    /// The last call: it could not start, was cancelled, or was ended by the radio or with the daemon.
    std::function<void(const Error&)> ended;
  };

  WiFiAwareSubscriber(WiFiAwareSubscribeConfiguration configuration, const platform::SerialQueue& queue,
                      Handlers handlers);
  WiFiAwareSubscriber(WiFiAwareSubscriber&&) = default;
  WiFiAwareSubscriber& operator=(WiFiAwareSubscriber&&) = default;

  /// No error means that the daemon has taken the message. It replaces one that still waits for the same peer.
  void sendMessage(const WiFiAwarePeer& publisher, platform::ByteView message, Completion completion = {}) const;

  /// Like destroying it, but `ended` tells when the radio has stopped.
  void cancel() const;

 private:
  std::shared_ptr<ClientSession> session_;
};

}  // namespace hopkit
