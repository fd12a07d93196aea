#pragma once

#include <map>

#include "PeerFabric/Channels/WiFiNetwork.h"
#include "PeerFabric/NANService/InternetSharingPolicies.h"
#include "frameworks/hopkit/WiFiAwareTerminationReason.h"
#include "peerlinkdCore/InternetSharing/ChannelRules.h"
#include "peerlinkdCore/InternetSharing/SharingPeer.h"

namespace peerlink {

class InfrastructureWiFiInterface;

/// Publishes the service "internet" for as long as a responder of one of our low-latency datapaths may need it, and
/// ends the parent datapaths when that fails. The daemon has one, which belongs to the NAN queue.
class LowLatencyInternetProviderPolicy final : public InternetSharingAutomaticProviderPolicy {
 public:
  LowLatencyInternetProviderPolicy(const InfrastructureWiFiInterface& infraInterface, NANDiscoveryEngine& engine)
      : infraInterface_{infraInterface}, engine_{engine} {}
  LowLatencyInternetProviderPolicy(const LowLatencyInternetProviderPolicy&) = delete;

  bool addRequester(const WiFiAddress& requester, const std::optional<NANPMK>& pmk,
                    const NANPeerServiceIdentifier& parentDatapath) override;
  void removedRequester(const WiFiAddress& requester, const NANPeerServiceIdentifier& parentDatapath) override;
  std::optional<NANPMK> pmkForRequester(const WiFiAddress& requester) const override;
  InternetSharingPolicyChannelState policyFor(const WiFiAddress& requester) const override;
  std::size_t satisfiedRequesterCount() const override;

 private:
  struct PublishClient;

  struct Requester : SharingPeer {
    bool requesterRequiresInternet = false;
    std::optional<WiFiNetwork> network;  ///< The source of its internet, noted when its datapath is confirmed.
  };

  /// Tells whether the requester has an established internet datapath.
  bool isSatisfied(const WiFiAddress& requester) const;
  bool isInternetRequired() const;
  void startProviding();
  void stopProvidingIfUnneeded();
  void stopPublishing();

  void publishTerminated(hopkit::WiFiAwareTerminationReason reason);
  void internetDatapathConfirmed(const WiFiAddress& requester);
  void internetDatapathTerminated(const WiFiAddress& requester, hopkit::WiFiAwareTerminationReason reason);
  void reportUnsatisfiable(std::string_view reason);
  RequesterRadio radioOf(const WiFiAddress& requester) const;

  const InfrastructureWiFiInterface& infraInterface_;
  NANDiscoveryEngine& engine_;
  std::map<WiFiAddress, Requester> requesters_;
  /// The publish holds its client weakly, so a publish that is given up here can no longer call the policy.
  std::shared_ptr<PublishClient> publisher_;
};

}  // namespace peerlink
