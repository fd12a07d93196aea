#pragma once

#include <map>

#include "PeerFabric/NANService/InternetSharingPolicies.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "peerlinkdCore/InternetSharing/SharingPeer.h"

namespace peerlink {

class InfrastructureWiFiInterface;

/// Decides from the channels in use whether to take internet from the initiator of a low-latency datapath. It then
/// subscribes to the service "internet" and opens a datapath to a provider that it finds. A request is never
/// withdrawn by a later decision: it ends with its datapath or with the last provider. The daemon has one such policy,
/// which belongs to the NAN queue.
class LowLatencyInternetRequesterPolicy final : public InternetSharingAutomaticRequesterPolicy,
                                                public std::enable_shared_from_this<LowLatencyInternetRequesterPolicy> {
 public:
  LowLatencyInternetRequesterPolicy(InfrastructureWiFiInterface& infraInterface, NANDiscoveryEngine& engine)
      : infraInterface_{infraInterface}, engine_{engine} {}

  void addProvider(const WiFiAddress& provider, const std::optional<NANPMK>& pmk,
                   const NANPeerServiceIdentifier& parentDatapath) override;
  void removedProvider(const WiFiAddress& provider, const NANPeerServiceIdentifier& parentDatapath) override;
  void reevaluatePolicy() override;
  bool isInternetDatapathEstablished() const override;

 private:
  struct SubscribeClient;
  struct DatapathClient;

  struct Provider : SharingPeer {
    TimePoint nextAttempt;  ///< Until then this provider is left alone.
    TimeInterval pause;     ///< It grows while datapaths to this provider keep ending at once.
    /// A provider knows only the parents whose clients share its internet, and we cannot tell which these are. An
    /// attempt that it has not accepted is therefore followed by one with the key of another parent.
    std::size_t keyNumber = 0;
  };

  std::optional<InternetSharingPolicyChannelState> reasonToRequest() const;
  void reevaluateAfter(TimeInterval delay);
  void startRequesting();
  void stopRequesting();
  void stopSubscribing();

  void subscribeTerminated();
  void datapathTerminated(const WiFiAddress& provider, TimeInterval lifetime);
  void openDatapath(InternetSharingPolicyChannelState reason);
  void reportUnsatisfiable(std::string_view reason);

  InfrastructureWiFiInterface& infraInterface_;
  NANDiscoveryEngine& engine_;
  std::map<WiFiAddress, Provider> providers_;
  std::optional<std::uint64_t> networkMonitoringToken_;  // It is held while there are providers.
  P2PTimer reevaluationTimer_;

  /// A request begins with the subscribe, which ends once the datapath is confirmed. Services hold their clients
  /// weakly, so a service that is given up here can no longer call the policy.
  std::shared_ptr<SubscribeClient> subscriber_;
  std::shared_ptr<DatapathClient> datapath_;
};

}  // namespace peerlink
