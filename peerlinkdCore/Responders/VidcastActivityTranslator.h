#pragma once

#include <list>

#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"

namespace peerlink {

/// A Vidcast client repeats its registrations whenever its state changes, whereas the coordinator counts each one. The
/// translator passes on only the calls that change something. The client has one registration for each Fennel peer
/// that it streams to, and one with the zero address while it streams over the infrastructure link.
class VidcastActivityTranslator : public std::enable_shared_from_this<VidcastActivityTranslator> {
 public:
  using Registration = P2PActivityCoordinator::Registration;
  using Completion = P2PActivityCoordinator::Completion;

  VidcastActivityTranslator(P2PActivityCoordinator& coordinator, ActivityClient client)
      : coordinator_{coordinator}, client_{std::move(client)} {}

  void trafficRegistration(Registration registration, bool isActive, Completion completion);

 private:
  struct Call {
    bool wantsItOn() const;

    Registration registration;
    bool isActive = false;
    Completion completion;  // It is empty if the translator has made the call itself.
  };

  void advance();
  bool changesNothing(const Call& call) const;
  void forward(const Call& call);
  void finish(const std::optional<platform::ErrorObject>& error);
  void clearAllPeers();

  P2PActivityCoordinator& coordinator_;
  const ActivityClient client_;
  std::list<Call> calls_;  // They are judged one at a time, and the first is with the coordinator.
};

}  // namespace peerlink
