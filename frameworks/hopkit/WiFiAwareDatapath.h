#pragma once

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/PeerlinkInternetSharingPolicy.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "frameworks/hopkit/WiFiAwareDataSession.h"
#include "frameworks/hopkit/WiFiAwareDataSessionLinkStatus.h"
#include "frameworks/hopkit/WiFiAwareDataSessionStatisticsReport.h"
#include "platform/queue/SerialQueue.h"
#include "platform/value/Value.h"

namespace hopkit {

class ClientSession;

/// An IPv6 link to a publisher that a subscriber has found, for as long as it lives. Any thread may call it. Handlers
/// and completions run on the given queue; destroyed there, it never calls one again.
class WiFiAwareDatapath {
 public:
  using ServiceInfo = std::optional<WiFiAwarePublishDatapathServiceSpecificInfo>;

  /// Each may be left out.
  struct Handlers {
    /// The request is on its way to the publisher.
    std::function<void(std::uint8_t instanceID, const WiFiMACAddress& ownAddress, std::uint32_t localInterfaceIndex)>
        started;
    /// Only for a low-latency datapath, before it is confirmed.
    std::function<void(const WiFiMACAddress&, const ServiceInfo&, std::uint32_t interfaceIndex)>
        receivedControlDataAddress;
    /// The link stands: the peer is at its link-local address, on the interface that `started` named.
    std::function<void(const WiFiMACAddress& peerDataAddress, const ServiceInfo&)> confirmed;
    std::function<void(std::int32_t dBm)> updatedPeerRSSI;
    std::function<void(PeerlinkInternetSharingPolicy)> updatedInternetSharingPolicy;
    /// The last call: it could not start, was cancelled, or was ended by the peer, the radio or with the daemon.
    std::function<void(const Error&)> ended;
  };

  WiFiAwareDatapath(WiFiAwareDatapathConfiguration configuration, const platform::SerialQueue& queue,
                    Handlers handlers);
  WiFiAwareDatapath(WiFiAwareDatapath&&) = default;
  WiFiAwareDatapath& operator=(WiFiAwareDatapath&&) = default;

  void setWantsPeerRSSIUpdates(bool wantsUpdates, Completion completion = {}) const;
  void reportIssue(const WiFiAwareDataSessionIssueReport& report) const;
  void updateLinkStatus(WiFiAwareDataSessionLinkStatus status) const;
  /// What has changed since the report before.
  void generateStatisticsReport(ResultHandler<WiFiAwareDataSessionStatisticsReport> handler) const;
  /// The network whose internet the peer shares over this datapath.
  void generateCurrentNetworkRecord(ResultHandler<platform::Dictionary> handler) const;

  /// Like destroying it, but `ended` tells when the link is down.
  void cancel() const;

 private:
  std::shared_ptr<ClientSession> session_;
};

}  // namespace hopkit
