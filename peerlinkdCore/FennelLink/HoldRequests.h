#pragma once

#include <functional>
#include <map>
#include <string>

#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

enum class HoldChange {
  take,      ///< A client asks for the hold, and learns of a failure.
  withdraw,  ///< A hold that stayed would keep the link on, or a peer off its network.
  restore,   ///< A client counts on the hold but is not waiting, as when the interface has been made anew.
};

/// Sends the requests that give the driver a hold on the Fennel link or take it back. It repeats a withdrawal or a
/// restoration that the driver refuses, because no client would ask for it again.
class HoldRequests {
 public:
  /// `hold` names what `request` is about. A failure is thrown even if the request will be repeated.
  void send(const std::string& hold, HoldChange change, const std::function<void()>& request);

 private:
  void insist(const std::string& hold, const std::function<void()>& request, int retriesLeft);

  std::map<std::string, P2PTimer> retries_;
};

}  // namespace peerlink
