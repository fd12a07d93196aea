#pragma once

#include <functional>

#include "PeerFabric/Logging/LogCategory.h"
#include "peerlinkdCore/FennelDiscovery/FennelDriverRecords.h"
#include "peerlinkdCore/SonarOffload/SonarOffloadDiscoveryEngine.h"

namespace peerlink {

/// The life cycle that Fennel's browses, advertises, host names and datapaths share. While a service is active, the
/// driver holds all of its records. The service is also its client's handle.
class FennelService : public virtual SonarOffloadDiscoveryEngine::Handle {
 public:
  ~FennelService() override;

  /// Gives the driver all records, or those that have changed. If it refuses one, it keeps what it had, and is asked
  /// again until it takes them all or the service stops.
  void start();
  /// The caller must hold the service, because the engine drops it during this call.
  void stop() final;

  /// Says in the words of its kind that the driver has refused to add or to remove a record.
  virtual void logRefusal(bool /*isWanted*/, const WiFiError&) const {}
  /// The driver has refused a record for good at a time when the service was not asking.
  void recordWasRefused(const WiFiError& error);

  bool isActive() const { return state_ == State::active; }
  const std::string& description() const { return description_; }

  std::function<void()> leaveEngine;

 protected:
  using Record = DNSRecords::DNSRecord;

  FennelService(FennelDriverRecords& driverRecords, LogCategory category, std::string description,
                std::vector<Record> records);

  std::vector<Record> records_;
  const LogHandle logger;

 private:
  enum class State {
    waiting,  ///< The driver has none of the records.
    active,
    stopped,
  };

  virtual void didStart() {}
  virtual void didStop() {}

  void startLater(const WiFiError& refusal);
  std::optional<WiFiError> giveDriver(const std::vector<Record>& records);

  FennelDriverRecords& driverRecords_;
  const std::string description_;
  State state_ = State::waiting;
  std::vector<Record> heldRecords_;
  P2PTimer retryTimer_;
};

}  // namespace peerlink
