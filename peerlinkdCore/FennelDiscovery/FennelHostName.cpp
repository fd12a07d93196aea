#include "peerlinkdCore/FennelDiscovery/FennelHostName.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

void FennelHostName::stop() {
  if (!leaveEngine) return;
  std::exchange(leaveEngine, {})();
  driverRecords_.change(*this, record_, /*isWanted=*/false);
}

void FennelHostName::logRefusal(bool isWanted, const WiFiError& error) const {
  loggerFor(LogCategory::discoveryEngine)
      .logError("Failed to {} advertising ARPA because: {}", isWanted ? "start" : "stop", error);
}

}  // namespace peerlink
