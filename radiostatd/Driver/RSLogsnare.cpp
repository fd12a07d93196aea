#include "radiostatd/Driver/RSLogsnare.h"

#include "platform/sinks/Reporters.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

void RSLogsnare::dumpLogsnareLogsWithReason(std::string reason) const {
  logger.log("Called into __dumpLogsnareLogsWithReason");
  ccQueue_.async([reason = std::move(reason)] {
    if (!captureDriverLogs("WiFi", reason)) plainLogger.logFault("Failed to RSLogsnareControlCreate");
  });
}

}  // namespace radiostatd
