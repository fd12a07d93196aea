#pragma once

#include <deque>
#include <map>

#include "PeerFabric/NANService/NANPublishConfiguration.h"
#include "PeerFabric/Pairing/LongTermPairingKeys.h"
#include "peerlinkdCore/NANLink/NANPeer.h"

namespace peerlink {

class NANDiscoveryInstance;

namespace NANPublish {

/// The publisher's side of pairing authentication. It answers the requests of paired subscribers and keeps the PMK of
/// each. A request that fails is kept for some seconds, because the subscriber's identity may be about to arrive in the
/// credential store.
class Authenticator {
 public:
  /// Anybody can send requests, and subscribers leave without notice. At a limit the oldest entry of that kind goes.
  static constexpr std::size_t mostPending = 64;
  static constexpr std::size_t mostAuthenticated = 1024;

  /// Throws `invalidSecurityParameters` when the service has no keys and none can be made.
  Authenticator(NANDiscoveryInstance& publish, const Configuration& configuration);
  Authenticator(const Authenticator&) = delete;

  /// The token that the publish has to announce. It depends on the NAN interface's address.
  ByteString authenticationToken() const;

  /// Takes every follow-up that the publish receives.
  void handle(const NANGenericServiceProtocol& message, const NANPeerServiceIdentifier& subscriber);

  /// Gives none unless the subscriber has authenticated.
  std::optional<NANPMK> pmk(const NANPeerServiceIdentifier& subscriber) const;

 private:
  using Status = NANPeer::Service::AuthenticationStatus;

  enum class Outcome { answered, mayRetry, refused };

  Outcome authenticate(const NANGenericServiceProtocol& request, const NANPeerServiceIdentifier& subscriber);
  void store(const NANPeerServiceIdentifier& subscriber, Status status, std::size_t limit);
  void dropExpired();
  void pairedDevicesUpdated();

  NANDiscoveryInstance& publish_;
  const Configuration& configuration_;
  const LongTermPairingKeys longTermPairingKeys_;
  std::map<NANPeerServiceIdentifier, Status> subscribersAuthenticationStatus_;
  /// These are the keys of subscribes that have ended, since a new one has taken their instance ID. A replay of such a
  /// subscribe's request would otherwise take the new one's key away.
  std::deque<NANPMK> supersededPMKs_;
  P2PTimer expiryTimer_;
};

}  // namespace NANPublish
}  // namespace peerlink
