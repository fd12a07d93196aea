#pragma once

#include "frameworks/hopkit/PeerlinkSPITransactionType.h"
#include "frameworks/hopkit/ResponderConnection.h"

namespace hopkit {

/// Holds transactions in the daemon. The daemon ends the remaining ones when this object is destroyed, and they do not
/// survive a restart of the daemon. Any thread may call; completions run on the given queue.
class PeerlinkSPITransactionRequestor {
 public:
  /// `lost` is called when the daemon has gone, and all transactions with it. The next call connects anew.
  explicit PeerlinkSPITransactionRequestor(platform::SerialQueue queue, std::function<void(const Error&)> lost = {})
      : responder_{PeerlinkMsgportResponderType::transaction, std::move(queue), std::move(lost)} {}

  /// Transactions are counted: each begin needs its own end.
  void beginTransaction(PeerlinkSPITransactionType type, Completion completion = {});
  void endTransaction(PeerlinkSPITransactionType type, Completion completion = {});

 private:
  ResponderConnection responder_;
};

}  // namespace hopkit
