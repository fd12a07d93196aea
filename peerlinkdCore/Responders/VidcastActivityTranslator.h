#pragma once

#include <list>
#include <map>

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
    std::vector<Completion> completions;  // Equal calls that follow each other share one result.
    bool isUnrequested = false;           // The translator has made this call itself, and must tell the client.
  };

  /// A peer, or the infrastructure link. Its calls are judged one at a time, and the first is with the coordinator.
  struct Target {
    std::optional<hopkit::FennelTrafficRegistrationOptions> registeredOptions;
    std::list<Call> calls;
  };

  void forgetEndedTargets();
  void enqueue(Call call);
  void advance(const WiFiAddress& address);
  bool changesNothing(Target& target, const Call& call) const;
  void forward(const Call& call);
  void finish(const WiFiAddress& address, const std::optional<platform::ErrorObject>& error);
  void clearAllPeers();

  P2PActivityCoordinator& coordinator_;
  const ActivityClient client_;
  std::map<WiFiAddress, Target> targets_;
};

}  // namespace peerlink
