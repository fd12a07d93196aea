#pragma once

#include "peerlinkdCore/FennelLink/FennelPeerTable.h"
#include "peerlinkdCore/SonarOffload/SonarOffload.h"

namespace peerlink {

class FennelDiscoveryEngine;

/// Carries a client's DNS-SD work over Fennel. Beyond what the registry does, it answers the question for a host's
/// address from the names that peers announce, and tells the client of each lost peer.
class FennelSonarOffload final : public SonarOffload {
 public:
  FennelSonarOffload(const std::shared_ptr<MsgportSession>& session, FennelDiscoveryEngine& engine);

 private:
  void didStartBrowse(const DNSRecords::DNSRecord& question) override;
  void clientHasGone() override;

  FennelPeerTable& peers_;
  const FennelPeerTable::LossHandlerToken peerLossRegistration_;
};

}  // namespace peerlink
