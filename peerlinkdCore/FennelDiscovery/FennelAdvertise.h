#pragma once

#include "peerlinkdCore/FennelDiscovery/FennelService.h"

namespace peerlink {

/// One client's service on the air, as a PTR, a TXT and an SRV record.
class FennelAdvertise final : public FennelService, public SonarOffloadDiscoveryEngine::AdvertiseHandle {
 public:
  FennelAdvertise(FennelDriverRecords& driverRecords, const DNSRecords::PTR& service,
                  const DNSRecords::TXT& advertisementInfo, const DNSRecords::SRV& datapathInfo);

  void update(const DNSRecords::TXT& advertisementInfo) override;

 private:
  void restore(const Record& record);
  void failedToUnregister(const WiFiError& error) const override;
  void didStop() override;

  const DNSRecords::Identifier identifier_;
};

}  // namespace peerlink
