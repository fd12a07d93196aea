#include "peerlinkdCore/FennelDiscovery/FennelAdvertise.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "frameworks/hopkit/WiFiAwareTerminationReason.h"

namespace peerlink {

FennelAdvertise::FennelAdvertise(FennelDriverRecords& driverRecords, const DNSRecords::PTR& service,
                                 const DNSRecords::TXT& advertisementInfo, const DNSRecords::SRV& datapathInfo)
    : FennelService{driverRecords,
                    LogCategory::publish,
                    fmt::format("FennelAdvertise {}", service),
                    {service, advertisementInfo, datapathInfo}},
      service_{service} {}

void FennelAdvertise::update(const DNSRecords::TXT& advertisementInfo) {
  *std::ranges::find(records_, DNSRecords::RecordType::TXT, DNSRecords::recordType) = advertisementInfo;
  start();
}

void FennelAdvertise::logRefusal(bool isWanted, const WiFiError& error) const {
  if (!isWanted) {
    logger.logError("Failed to unregister the advertise {} because {}", service_.identifier, error);
  } else if (isActive()) {
    logger.logError("{} failed to update the TXT record: {}", *this, error);
  } else {
    logger.logError("Failed to start advertise for {} because {}", service_, error);
  }
}

void FennelAdvertise::didStop() {
  logger.log("{} was terminated with reason {}", *this, hopkit::WiFiAwareTerminationReason::userRequested);
}

}  // namespace peerlink
