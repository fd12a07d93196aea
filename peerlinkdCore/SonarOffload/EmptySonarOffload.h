#pragma once

#include "frameworks/hopkit/PeerlinkDNSServiceDiscoveryMsgport.h"
#include "peerlinkdCore/Msgport/MsgportResponder.h"

namespace peerlink {

/// Serves the DNS-SD service on a link that is not available. It accepts every request and does nothing.
class EmptySonarOffload final : public MsgportResponder, public hopkit::PeerlinkDNSServiceDiscoveryMsgport {
 public:
  explicit EmptySonarOffload(std::shared_ptr<MsgportSession> session) : MsgportResponder{std::move(session)} {}

  void startServiceDiscovery(const hopkit::FennelServiceDiscoveryConfiguration&, Reply<PeerlinkError> reply) override {
    reply(PeerlinkError::success);
  }
  void stopServiceDiscovery(const hopkit::FennelServiceDiscoveryConfiguration&, Reply<PeerlinkError> reply) override {
    reply(PeerlinkError::success);
  }
};

}  // namespace peerlink
