#pragma once

#include "peerlinkdCore/Msgport/MsgportResponder.h"
#include "peerlinkdCore/SonarOffload/OffloadedServices.h"

namespace peerlink {

/// The responder through which the system's DNS-SD service uses one link. It decodes each request and passes it to the
/// registry. Each link derives its own responder from it, which must be made on a session of the link's queue.
class SonarOffload : public MsgportResponder, public hopkit::PeerlinkDNSServiceDiscoveryMsgport {
 public:
  using Protocol = hopkit::PeerlinkDNSServiceDiscoveryMsgport;
  using Configuration = hopkit::FennelServiceDiscoveryConfiguration;

  void startServiceDiscovery(const Configuration& configuration, Reply<PeerlinkError> reply) final;
  void stopServiceDiscovery(const Configuration& configuration, Reply<PeerlinkError> reply) final;

 protected:
  SonarOffload(const std::shared_ptr<MsgportSession>& session, SonarOffloadDiscoveryEngine& engine);

  void clientHasGone() override { offloadedServices_.removeAllServices(); }

  const SonarClient delegate_;
  OffloadedServices offloadedServices_;

 private:
  /// Lets the link add an answer of its own, after the registry has dealt with the question.
  virtual void didStartBrowse(const DNSRecords::DNSRecord& /*question*/) {}

  std::optional<DNSRecords::DNSRecord> decodeRecord(const Configuration& configuration) const;
};

}  // namespace peerlink
