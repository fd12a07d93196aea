#pragma once

#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/NANService/NANSubscribeConfiguration.h"
#include "PeerFabric/Pairing/LongTermPairingKeys.h"
#include "peerlinkdCore/NANDiscovery/NANKnownPublishers.h"

namespace peerlink {

class NANDiscoveryInstance;

namespace NANSubscribe {

/// The subscriber's side of pairing authentication. It sends a request to each publisher whose token names a paired
/// device, verifies the response, and blacklists the other publishers until the paired devices change. The state of
/// each exchange is kept with the known publishers, which age it.
class Authenticator {
 public:
  using Service = NANPeer::Service;

  /// A publisher that has just proved its identity.
  struct Verified {
    Service::InfoMarker marker;      ///< It marks the announcement that the request answered.
    NANGenericServiceProtocol info;  ///< The publisher sent this sealed.
  };

  /// Throws `invalidSecurityParameters` when the service has no keys and none can be made.
  Authenticator(NANDiscoveryInstance& subscribe, const Configuration& configuration, NANKnownPublishers& publishers);
  Authenticator(const Authenticator&) = delete;

  /// Takes every discovery result. When the service's information has changed, the exchange starts again once the
  /// present one is over.
  void handleAuthentication(const NANPeerServiceIdentifier& publisher, const Service& service);

  /// Takes every follow-up that the subscribe receives.
  std::optional<Verified> handleResponse(const NANGenericServiceProtocol& response,
                                         const NANPeerServiceIdentifier& publisher);

 private:
  using Status = Service::AuthenticationStatus;

  static constexpr auto logger = loggerFor(LogCategory::subscribe);

  void request(const NANPeerServiceIdentifier& publisher, const Service& service);

  NANDiscoveryInstance& subscribe_;
  const Configuration& configuration_;
  NANKnownPublishers::ByPublisher<Status>& statuses_;
  const LongTermPairingKeys longTermPairingKeys_;
};

}  // namespace NANSubscribe
}  // namespace peerlink
