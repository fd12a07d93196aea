#pragma once

#include "platform/queue/SerialQueue.h"

namespace radiostatd {

/// Asks for captures of the radio driver's logs. A capture may block, so they run in order on a queue of their own.
class RSLogsnare {
 public:
  /// Returns at once; any thread may call.
  void dumpLogsnareLogsWithReason(std::string reason) const;

 private:
  platform::SerialQueue ccQueue_{"morvanesys.wifi.analytics.ccQ"};
};

}  // namespace radiostatd
