#include "peerlinkdCore/FennelDiscovery/FennelService.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {
namespace {

/// A driver that has no room is asked again after this long.
constexpr TimeInterval roomRetryDelay = 10s;
/// Any other refusal may last forever, and each attempt may switch the link on.
constexpr TimeInterval retryDelay = 60s;

}  // namespace

FennelService::FennelService(FennelDriverRecords& driverRecords, LogCategory category, std::string description,
                             std::vector<Record> records)
    : records_{std::move(records)},
      logger{loggerFor(category)},
      driverRecords_{driverRecords},
      description_{std::move(description)} {
  logger.logInfo("Created {}", description_);
}

FennelService::~FennelService() { logger.logInfo("Destroyed {}", description_); }

void FennelService::start() {
  fennelMain().assertCurrent();
  if (state_ == State::stopped) return;
  const auto former = heldRecords_;
  if (const auto refusal = giveDriver(records_)) {
    if (const auto loss = giveDriver(former)) return recordWasRefused(*loss);
    return startLater(*refusal);
  }
  retryTimer_ = {};
  if (isActive()) return;
  state_ = State::active;
  logger.log("{} was started", description_);
  didStart();
}

void FennelService::startLater(const WiFiError& refusal) {
  const bool hasNoRoom = refusal.is(Morvane80211Status{platform::errors::noSpace});
  retryTimer_ = {hasNoRoom ? roomRetryDelay : retryDelay, fennelMain(), [this] { start(); }};
}

/// A service must not stay on the air with a part of its records, such as without its text.
void FennelService::recordWasRefused(const WiFiError& error) {
  giveDriver({});
  state_ = State::waiting;
  startLater(error);
}

void FennelService::stop() {
  fennelMain().assertCurrent();
  if (state_ == State::stopped) return;
  state_ = State::stopped;
  retryTimer_ = {};
  leaveEngine();
  logger.log("{} will attempt to stop", description_);
  giveDriver({});
  didStop();
}

/// Makes the driver hold these records and no others of the service. Ends at the first one that it refuses.
std::optional<WiFiError> FennelService::giveDriver(const std::vector<Record>& records) {
  const auto isIn = [](const auto& list, const Record& record) {
    return std::ranges::find(list, record) != list.end();
  };
  for (const auto& record : std::vector{heldRecords_}) {
    if (isIn(records, record)) continue;
    std::erase(heldRecords_, record);
    driverRecords_.change(*this, record, /*isWanted=*/false);
  }
  for (const auto& record : records) {
    if (isIn(heldRecords_, record)) continue;
    heldRecords_.push_back(record);
    if (auto refusal = driverRecords_.change(*this, record, /*isWanted=*/true)) return refusal;
  }
  return std::nullopt;
}

}  // namespace peerlink
