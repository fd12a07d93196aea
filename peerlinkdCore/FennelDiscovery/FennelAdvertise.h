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
  void logRefusal(bool isWanted, const WiFiError& error) const override;
  void didStop() override;

  const DNSRecords::PTR service_;
};

}  // namespace peerlink
