#include "peerlinkdCore/FennelDiscovery/FennelHostName.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

void FennelHostName::stop() {
  if (!leaveEngine) return;
  std::exchange(leaveEngine, {})();
  tellDriver(&FennelDriverRecords::remove, "stop");
}

void FennelHostName::tellDriver(void (FennelDriverRecords::*change)(FennelDriverRecords::Service,
                                                                    const DNSRecords::DNSRecord&),
                                std::string_view verb) {
  try {
    (driverRecords_.*change)(this, record_);
  } catch (const WiFiError& error) {
    loggerFor(LogCategory::discoveryEngine).logError("Failed to {} advertising ARPA because: {}", verb, error);
  }
}

}  // namespace peerlink
