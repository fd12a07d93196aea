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
      identifier_{service.identifier} {}

void FennelAdvertise::update(const DNSRecords::TXT& advertisementInfo) {
  if (!isActive()) return;
  auto& current = *std::ranges::find(records_, DNSRecords::RecordType::TXT, DNSRecords::recordType);
  const Record next = advertisementInfo;
  try {
    driverRecords_.remove(this, current);
    driverRecords_.addAll(this, {&next, 1});
    current = next;
  } catch (const WiFiError& error) {
    logger.logError("{} failed to update the TXT record: {}", *this, error);
    restore(current);
    throw;
  }
}

void FennelAdvertise::restore(const Record& record) {
  try {
    driverRecords_.add(this, record);
  } catch (const WiFiError& error) {
    logger.logError("{} failed to restore the TXT record: {}", *this, error);
  }
}

void FennelAdvertise::failedToUnregister(const WiFiError& error) const {
  logger.logError("Failed to unregister the advertise {} because {}", identifier_, error);
}

void FennelAdvertise::didStop() {
  logger.log("{} was terminated with reason {}", *this, hopkit::WiFiAwareTerminationReason::userRequested);
}

}  // namespace peerlink
