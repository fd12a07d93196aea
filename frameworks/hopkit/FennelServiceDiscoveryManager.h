#pragma once

#include "frameworks/hopkit/ResponderConnection.h"

namespace hopkit {

/// Registers traffic on the Fennel link. The daemon clears the remaining registrations when this object is destroyed,
/// and they do not survive a restart of the daemon. Any thread may call; handlers run on the given queue.
class FennelServiceDiscoveryManager {
 public:
  /// A handler receives no error on success, and `invalidConnection` if the daemon is unreachable. It may be empty.
  using Handler = std::function<void(std::optional<platform::ErrorObject>)>;

  explicit FennelServiceDiscoveryManager(platform::SerialQueue queue)
      : responder_{PeerlinkMsgportResponderType::trafficPolicy, std::move(queue)} {}

  void setTrafficRegistration(FennelTrafficRegistrationConfiguration configuration, Handler handler = {});
  void clearTrafficRegistration(FennelTrafficRegistrationConfiguration configuration, Handler handler = {});

 private:
  ResponderConnection responder_;
};

}  // namespace hopkit
