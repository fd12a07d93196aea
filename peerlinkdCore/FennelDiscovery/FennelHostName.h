#pragma once

#include <functional>

#include "peerlinkdCore/FennelDiscovery/FennelDriverRecords.h"
#include "peerlinkdCore/SonarOffload/SonarOffloadDiscoveryEngine.h"

namespace peerlink {

/// One client's reverse-address (ARPA) record, from which the driver takes the host name that it announces. A refusal
/// is only logged, and the record is kept for the next interface.
class FennelHostName final : public SonarOffloadDiscoveryEngine::Handle, private FennelDriverRecords::Service {
 public:
  FennelHostName(FennelDriverRecords& driverRecords, DNSRecords::ARPA record)
      : driverRecords_{driverRecords}, record_{std::move(record)} {}

  void start() { driverRecords_.change(*this, record_, /*isWanted=*/true); }
  /// The caller must hold this object, because the engine drops it during this call.
  void stop() override;

  std::function<void()> leaveEngine;

 private:
  void logRefusal(bool isWanted, const WiFiError& error) const override;

  FennelDriverRecords& driverRecords_;
  const DNSRecords::DNSRecord record_;
};

}  // namespace peerlink
