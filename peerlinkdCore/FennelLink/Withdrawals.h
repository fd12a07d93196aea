#pragma once

#include <functional>
#include <map>
#include <string>

#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

/// Sends the requests that give the driver a hold on the Fennel link or take it back, and repeats a withdrawal that the
/// driver refuses. No client would ask for it again, and the hold would keep the link on, or a peer off its network.
class Withdrawals {
 public:
  /// `hold` names what `request` is about. A failure is thrown even if the request will be repeated.
  void send(const std::string& hold, bool isActive, const std::function<void()>& request);

 private:
  void withdraw(const std::string& hold, const std::function<void()>& request, int retriesLeft);

  std::map<std::string, P2PTimer> retries_;
};

}  // namespace peerlink
