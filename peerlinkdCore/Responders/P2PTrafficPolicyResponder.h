#pragma once

#include "frameworks/hopkit/ResponderMsgport.h"
#include "peerlinkdCore/Responders/ActivityResponder.h"

namespace peerlink {

class VidcastActivityTranslator;

/// Takes a client's calls to reserve and register Fennel traffic, and to suspend the link.
class P2PTrafficPolicyResponder final : public ActivityResponder, public hopkit::FennelServiceDiscoveryManagerMsgport {
 public:
  using Configuration = hopkit::FennelTrafficRegistrationConfiguration;

  using ActivityResponder::ActivityResponder;

  void reserveTrafficRegistrations(Configuration configuration, bool isEnabled, Reply<Outcome> reply) override;
  void trafficRegistration(Configuration configuration, bool isEnabled, Reply<Outcome> reply) override;
  void setFennelSuspendedState(bool isSuspended, Reply<Outcome> reply) override;

 private:
  void clientHasGone() override;

  std::shared_ptr<VidcastActivityTranslator> vidcastTranslator_;  // The client's first Vidcast call makes it.
};

}  // namespace peerlink
