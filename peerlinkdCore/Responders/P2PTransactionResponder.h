#pragma once

#include "frameworks/hopkit/ResponderMsgport.h"
#include "peerlinkdCore/Responders/ActivityResponder.h"

namespace peerlink {

/// Takes a client's calls to begin and end transactions.
class P2PTransactionResponder final : public ActivityResponder, public hopkit::PeerlinkSPITransactionResponderMsgport {
 public:
  using ActivityResponder::ActivityResponder;

  void beginTransaction(hopkit::PeerlinkSPITransactionType type, Reply<PeerlinkError> reply) override;
  void endTransaction(hopkit::PeerlinkSPITransactionType type, Reply<PeerlinkError> reply) override;
};

}  // namespace peerlink
