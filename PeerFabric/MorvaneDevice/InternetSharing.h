#pragma once

#include <functional>
#include <memory>

#include "PeerFabric/Channels/WiFiNetwork.h"
#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/NANService/NANInternetSharingStatistics.h"

namespace peerlink {

class InfrastructureLink;
class InternetSharingProviderSession;
class InternetSharingRequesterSession;

/// The device's one internet-sharing session, as provider or as requester. It belongs to nan-main, where its handlers
/// also run, possibly before the start call returns. A failed session stays current until it is stopped, and a start
/// fails while a session is current. Both stop functions end a session of either kind.
class InternetSharing {
 public:
  using FailureHandler = std::function<void(const WiFiError&)>;
  using StartedHandler = std::function<void(const NANInternetSharingStatistics::Provider&)>;

  static std::shared_ptr<InternetSharing> make(const std::shared_ptr<InfrastructureLink>& infrastructure);
  explicit InternetSharing(std::shared_ptr<InfrastructureLink> infrastructure)
      : infrastructure_{std::move(infrastructure)} {}

  /// The infrastructure interface is shared by a bridge, any other upstream by address translation.
  void startProvidingInternetSharing(const std::string& upstreamInterface, const std::string& sharingInterface,
                                     FailureHandler onFailure, StartedHandler onStarted);
  void stopProvidingInternetSharing();

  /// Once the peer's connection is usable, the infrastructure link is disabled until the session ends.
  void startRequestingInternetSharing(const std::string& sharingInterface, FailureHandler onFailure,
                                      std::function<void()> onSatisfied);
  void stopRequestingInternetSharing();

 private:
  void networkChanged(const std::optional<WiFiNetwork>& network) const;

  const std::shared_ptr<InfrastructureLink> infrastructure_;
  // At most one of these is set.
  std::shared_ptr<InternetSharingProviderSession> provider_;
  std::shared_ptr<InternetSharingRequesterSession> requester_;
};

}  // namespace peerlink
