#pragma once

#include <functional>

#include "PeerFabric/Queues/MainQueues.h"
#include "peerlinkdCore/FennelTraffic/RegistrationTable.h"
#include "peerlinkdCore/FennelTraffic/RetroModeRules.h"

namespace peerlink {

class FennelLink;
class FennelPeer;
struct LowLatencySession;

/// Leaves the user's Wi-Fi network while a peer's Tandem registration would otherwise run in retro mode, and sees to it
/// that the network comes back.
class RetroMode {
 public:
  /// `giveUp` must end the registration.
  RetroMode(FennelLink& link, LowLatencySession& session, std::function<void(const RegistrationKey&)> giveUp)
      : link_{link}, session_{session}, giveUp_{std::move(giveUp)} {}
  RetroMode(const RetroMode&) = delete;

  // These report the life of each responder registration. The start also goes to analytics, with what was decided.
  void started(const RegistrationKey& key, const FennelPeer& peer);
  void parked(const RegistrationKey& key);
  void recovered(const RegistrationKey& key, const FennelPeer& peer);
  void ended(const RegistrationKey& key);

  /// No peer can return to a disabled link, so the network comes back at once. A registration that recovers later is
  /// judged again.
  void linkDisabled();

 private:
  struct Decision {
    std::optional<bool> sameSSID;
    std::optional<bool> infraDisconnected;
  };

  /// What a decision against the network may still wait for.
  enum class Patience {
    network,   ///< One of the two devices may just be changing its network, and both may be steered afterwards.
    steering,  ///< Two devices on the same network may be steered to channels that go together.
    none,
  };

  Decision evaluate(const RegistrationKey& key, const FennelPeer& peer, Patience patience);
  void reevaluateLater(const RegistrationKey& key, const RetroModeSide& peer, Patience patience);
  void disconnectInfra(const RegistrationKey& key);
  void tellPeer(const RegistrationKey& key);
  void watchPeer(const RegistrationKey& key);
  RetroModeSide ownSide(const ChannelInformation& infra) const;
  void reportStart(const RegistrationKey& key, const RetroModeSide& peer, const Decision& decision) const;

  FennelLink& link_;
  LowLatencySession& session_;
  const std::function<void(const RegistrationKey&)> giveUp_;

  // These registrations keep the machine off its network. Each is given up when its peer has been silent for too long.
  std::map<RegistrationKey, P2PTimer> holders_;
  std::optional<TimePoint> lastEndedAt_;
  // An active registration may be waiting to be judged again, or to have its peer told of the outcome.
  std::map<RegistrationKey, P2PTimer> nextSteps_;
};

}  // namespace peerlink
