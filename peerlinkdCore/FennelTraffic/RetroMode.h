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
  enum class State {
    off,          ///< The infrastructure network is left alone.
    peerPresent,  ///< The network has been left for a registration that is active. It is given up if its peer falls
                  ///< silent.
    peerLost,     ///< That registration is parked. It is given up if it is not recovered in time.
  };

  /// `giveUp` must end the registration.
  RetroMode(FennelLink& link, LowLatencySession& session, std::function<void(const RegistrationKey&)> giveUp)
      : link_{link}, session_{session}, giveUp_{std::move(giveUp)} {}
  RetroMode(const RetroMode&) = delete;

  // These report the life of each responder registration. The start also goes to analytics, with what was decided.
  void started(const RegistrationKey& key, const FennelPeer& peer);
  void parked(const RegistrationKey& key);
  void recovered(const RegistrationKey& key);
  void ended(const RegistrationKey& key);

  /// No peer can return to a disabled link, so the network comes back at once.
  void linkDisabled();

 private:
  struct Decision {
    std::optional<bool> sameSSID;
    std::optional<bool> infraDisconnected;
  };

  Decision evaluate(const RegistrationKey& key, const FennelPeer& peer, bool isFinal);
  void reevaluateLater(const RegistrationKey& key, const RetroModeSide& peer);
  void disconnectInfra(const RegistrationKey& key);
  void enter(State next);
  void watchPeer();
  bool isFor(const RegistrationKey& key) const { return state_ != State::off && registration_ == key; }
  RetroModeSide ownSide(const ChannelInformation& infra) const;
  void reportStart(const RegistrationKey& key, const RetroModeSide& peer, const Decision& decision) const;

  FennelLink& link_;
  LowLatencySession& session_;
  const std::function<void(const RegistrationKey&)> giveUp_;

  State state_ = State::off;
  RegistrationKey registration_;  // The network was last left for this one.
  P2PTimer timeLimit_;
  std::optional<TimePoint> lastEndedAt_;
  std::map<RegistrationKey, P2PTimer> reevaluations_;  // Only active registrations have one.
};

}  // namespace peerlink
