#pragma once

#include "peerlinkdCore/FennelDiscovery/FennelService.h"

namespace peerlink {

/// One client's reverse-address (ARPA) record, from which the driver takes the host name that it announces.
class FennelHostName final : public FennelService {
 public:
  FennelHostName(FennelDriverRecords& driverRecords, const DNSRecords::ARPA& record)
      : FennelService{
            driverRecords, LogCategory::discoveryEngine, fmt::format("FennelHostName {}", record.hostname), {record}} {}

  void logRefusal(bool isWanted, const WiFiError& error) const override {
    logger.logError("Failed to {} advertising ARPA because: {}", isWanted ? "start" : "stop", error);
  }
};

}  // namespace peerlink
