#include "peerlinkdCore/FennelDiscovery/FennelService.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

FennelService::FennelService(FennelDriverRecords& driverRecords, LogCategory category, std::string description,
                             std::vector<Record> records)
    : driverRecords_{driverRecords},
      records_{std::move(records)},
      logger{loggerFor(category)},
      description_{std::move(description)} {
  logger.logInfo("Created {}", description_);
}

FennelService::~FennelService() { logger.logInfo("Destroyed {}", description_); }

void FennelService::start() {
  fennelMain().assertCurrent();
  driverRecords_.addAll(this, records_);
  state_ = State::active;
  logger.log("{} was started", description_);
  didStart();
}

void FennelService::stop() {
  fennelMain().assertCurrent();
  if (!isActive()) return;
  state_ = State::stopped;
  leaveEngine();
  logger.log("{} will attempt to stop", description_);
  for (const auto& record : records_) {
    try {
      driverRecords_.remove(this, record);
    } catch (const WiFiError& error) {
      failedToUnregister(error);
    }
  }
  didStop();
}

}  // namespace peerlink
