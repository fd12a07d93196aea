#pragma once

#include <functional>

#include "peerlinkdCore/FennelDiscovery/FennelDriverRecords.h"
#include "peerlinkdCore/SonarOffload/SonarOffloadDiscoveryEngine.h"

namespace peerlink {

/// One client's reverse-address (ARPA) record, from which the driver takes the host name that it announces. A refusal
/// is only logged, and the record is kept for the next interface.
class FennelHostName final : public SonarOffloadDiscoveryEngine::Handle {
 public:
  FennelHostName(FennelDriverRecords& driverRecords, DNSRecords::ARPA record)
      : driverRecords_{driverRecords}, record_{std::move(record)} {}

  void start() { tellDriver(&FennelDriverRecords::add, "start"); }
  /// The caller must hold this object, because the engine drops it during this call.
  void stop() override;

  std::function<void()> leaveEngine;

 private:
  void tellDriver(void (FennelDriverRecords::*change)(FennelDriverRecords::Service, const DNSRecords::DNSRecord&),
                  std::string_view verb);

  FennelDriverRecords& driverRecords_;
  const DNSRecords::DNSRecord record_;
};

}  // namespace peerlink
