#pragma once

#include "frameworks/hopkit/ResponderConnection.h"

namespace hopkit {

/// Registers traffic on the Fennel link; the daemon clears what is left when this object goes. Registrations do not
/// outlast the daemon. Any thread may call; handlers run on the given queue.
class FennelServiceDiscoveryManager {
 public:
  /// Gets no error when all went well, and `invalidConnection` when the daemon could not be spoken to. It may be empty.
  using Handler = std::function<void(std::optional<platform::ErrorObject>)>;

  explicit FennelServiceDiscoveryManager(platform::SerialQueue queue)
      : responder_{PeerlinkMsgportResponderType::trafficPolicy, std::move(queue)} {}

  void setTrafficRegistration(FennelTrafficRegistrationConfiguration configuration, Handler handler = {});
  void clearTrafficRegistration(FennelTrafficRegistrationConfiguration configuration, Handler handler = {});

 private:
  ResponderConnection responder_;
};

}  // namespace hopkit
