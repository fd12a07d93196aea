#pragma once

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "frameworks/hopkit/WiFiAwareDataSession.h"
#include "frameworks/hopkit/WiFiAwareDataSessionLinkStatus.h"
#include "frameworks/hopkit/WiFiAwareDataSessionStatisticsReport.h"
#include "frameworks/hopkit/WiFiAwareMessage.h"
#include "platform/queue/SerialQueue.h"

namespace hopkit {

class ClientSession;

/// Offers a service to machines nearby, for as long as this object exists. Any thread may call, even before the publish
/// has started. Handlers and completions run on the given queue; once the object is destroyed on that queue, none is
/// called again.
///
///     WiFiAwarePublisher publisher{{.serviceName = "chat"}, queue, {
///         .receivedMessage = [&](const WiFiAwareMessage& message) { publisher.sendMessage(message.sender, answer); },
///         .ended = [](const Error& error) { std::puts(error.description().c_str()); }}};
class WiFiAwarePublisher {
 public:
  using Handle = WiFiAwarePublisherDataSessionHandle;

  /// Each handler may be left out.
  struct Handlers {
    std::function<void(std::uint8_t instanceID)> started;
    std::function<void(const WiFiAwareMessage&)> receivedMessage;
    /// A subscriber has opened a datapath. Its first connection may arrive before this call.
    std::function<void(const Handle&, std::uint32_t localInterfaceIndex,
                       const std::optional<WiFiAwarePublishDatapathServiceSpecificInfo>&)>
        dataConfirmed;
    /// The handle may name a data session that was never confirmed.
    std::function<void(const Handle&, WiFiAwareTerminationReason)> dataTerminated;
    /// This is the last call: the publish could not start, was cancelled, or was ended by the radio or the daemon.
    std::function<void(const Error&)> ended;
  };

  WiFiAwarePublisher(WiFiAwarePublishConfiguration configuration, const platform::SerialQueue& queue,
                     Handlers handlers);
  WiFiAwarePublisher(WiFiAwarePublisher&&) = default;
  WiFiAwarePublisher& operator=(WiFiAwarePublisher&&) = default;

  /// Success means that the daemon has accepted the message. It replaces one that still waits for the same peer.
  void sendMessage(const WiFiAwarePeer& subscriber, platform::ByteView message, Completion completion = {}) const;

  void updateServiceSpecificInfo(std::optional<WiFiAwarePublishServiceSpecificInfo> info,
                                 Completion completion = {}) const;
  void updateDatapathServiceSpecificInfo(std::optional<WiFiAwarePublishDatapathServiceSpecificInfo> info,
                                         Completion completion = {}) const;

  void terminateDataSession(const Handle& handle, Completion completion = {}) const;
  void reportIssue(const Handle& handle, const WiFiAwareDataSessionIssueReport& report) const;
  void updateLinkStatus(const Handle& handle, WiFiAwareDataSessionLinkStatus status) const;
  /// The first report holds the radio's running totals. Later reports hold their growth since that first one.
  void generateStatisticsReport(const Handle& handle,
                                ResultHandler<WiFiAwareDataSessionStatisticsReport> handler) const;

  /// Ends the publish as destroying the object does, but `ended` reports when the radio has stopped. Nobody waits for a
  /// radio that is busy or away.
  void cancel() const;

 private:
  std::shared_ptr<ClientSession> session_;
};

}  // namespace hopkit
