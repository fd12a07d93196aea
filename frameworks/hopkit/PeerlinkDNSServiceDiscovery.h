#pragma once

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/FennelServiceDiscoveryConfiguration.h"
#include "platform/queue/SerialQueue.h"

namespace hopkit {

class ClientSession;

/// Browses for, advertises and resolves DNS-SD services over one peer-to-peer link. All of it ends when this object is
/// destroyed. Any thread may call. Handlers and completions run on the given queue; once the object is destroyed on
/// that queue, none is called again.
///
///     PeerlinkDNSServiceDiscovery discovery{PeerlinkDNSServiceDiscovery::Link::fennel, queue, {
///         .event = [](const PeerlinkDNSServiceDiscovery::Event& event) { ... }}};
///     discovery.start({.serviceKey = question});
class PeerlinkDNSServiceDiscovery {
 public:
  /// NAN is used only if the sum in the daemon's preference `enableUserspaceP2POptions` includes 8. On a link that is
  /// not available, requests succeed and do nothing.
  enum class Link { fennel, wiFiAware };

  struct Event {
    DNSServiceDiscoveryEventType type;
    platform::ByteString key;
    std::optional<platform::ByteString> value;

    bool operator==(const Event&) const = default;
  };

  /// Each handler may be left out.
  struct Handlers {
    std::function<void(const Event&)> event;
    /// This is the last call: the daemon could not be reached or has gone.
    std::function<void(const Error&)> ended;
  };

  PeerlinkDNSServiceDiscovery(Link link, const platform::SerialQueue& queue, Handlers handlers);
  PeerlinkDNSServiceDiscovery(PeerlinkDNSServiceDiscovery&&) = default;
  PeerlinkDNSServiceDiscovery& operator=(PeerlinkDNSServiceDiscovery&&) = default;

  /// Success means only that the daemon has seen the request.
  void start(FennelServiceDiscoveryConfiguration configuration, Completion completion = {}) const;
  void stop(FennelServiceDiscoveryConfiguration configuration, Completion completion = {}) const;

 private:
  std::shared_ptr<ClientSession> session_;
};

}  // namespace hopkit
