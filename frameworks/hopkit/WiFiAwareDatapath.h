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

/// A NAN datapath (NDP): an IPv6 link to a publisher that a subscriber has found. It lasts for as long as this object
/// exists. Any thread may call. Handlers and completions run on the given queue; once the object is destroyed on that
/// queue, none is called again.
///
/// The link is encrypted. Without a passphrase or a PMK the two ends agree on a key by themselves, which keeps
/// listeners out but proves nothing about the peer unless both services ask for pairing. Clients of one user that ask
/// for the same publisher share one datapath, and it ends for all of them when one of them ends it. A client with a
/// key, or with pairing, shares only a datapath whose peer has proved the same.
///
///     WiFiAwareDatapath link{{.discoveryResult = result}, queue, {
///         .started = [&](auto, const auto&, std::uint32_t interfaceIndex) { scope = interfaceIndex; },
///         .confirmed = [&](const WiFiMACAddress& peer, const auto&) { connect(peer.ipv6LinkLocalAddress, scope); },
///         .ended = [](const Error& error) { std::puts(error.description().c_str()); }}};
class WiFiAwareDatapath {
 public:
  using ServiceInfo = std::optional<WiFiAwarePublishDatapathServiceSpecificInfo>;

  /// Each handler may be left out.
  struct Handlers {
    /// The request is on its way to the publisher.
    std::function<void(std::uint8_t instanceID, const WiFiMACAddress& ownAddress, std::uint32_t localInterfaceIndex)>
        started;
    /// This is called only for a low-latency datapath, before it is confirmed.
    std::function<void(const WiFiMACAddress&, const ServiceInfo&, std::uint32_t interfaceIndex)>
        receivedControlDataAddress;
    /// The link is up: the peer is reachable at its link-local address, on the interface that `started` named.
    std::function<void(const WiFiMACAddress& peerDataAddress, const ServiceInfo&)> confirmed;
    std::function<void(std::int32_t dBm)> updatedPeerRSSI;
    std::function<void(PeerlinkInternetSharingPolicy)> updatedInternetSharingPolicy;
    /// This is the last call: the datapath could not start, was cancelled, or was ended by peer, radio or daemon. Open
    /// sockets do not notice that, so shut them down.
    std::function<void(const Error&)> ended;
  };

  WiFiAwareDatapath(WiFiAwareDatapathConfiguration configuration, const platform::SerialQueue& queue,
                    Handlers handlers);
  WiFiAwareDatapath(WiFiAwareDatapath&&) = default;
  WiFiAwareDatapath& operator=(WiFiAwareDatapath&&) = default;

  void setWantsPeerRSSIUpdates(bool wantsUpdates, Completion completion = {}) const;
  void reportIssue(const WiFiAwareDataSessionIssueReport& report) const;
  void updateLinkStatus(WiFiAwareDataSessionLinkStatus status) const;
  /// The first report holds the radio's running totals. Later reports hold their growth since that first one.
  void generateStatisticsReport(ResultHandler<WiFiAwareDataSessionStatisticsReport> handler) const;
  /// The record describes the network whose internet the peer shares over this datapath.
  void generateCurrentNetworkRecord(ResultHandler<platform::Dictionary> handler) const;

  /// Ends the datapath as destroying the object does, but `ended` reports when the link is down.
  void cancel() const;

 private:
  std::shared_ptr<ClientSession> session_;
};

}  // namespace hopkit
