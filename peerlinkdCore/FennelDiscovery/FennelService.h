#pragma once

#include <functional>

#include "PeerFabric/Logging/LogCategory.h"
#include "peerlinkdCore/FennelDiscovery/FennelDriverRecords.h"
#include "peerlinkdCore/SonarOffload/SonarOffloadDiscoveryEngine.h"

namespace peerlink {

class WiFiError;

/// The life cycle that Fennel's browses, advertises and datapaths share. While a service is active, the driver holds
/// its records. The service is also its client's handle.
class FennelService : public virtual SonarOffloadDiscoveryEngine::Handle {
 public:
  ~FennelService() override;

  /// Throws `WiFiError` when the driver refuses a record. None of the records is then left.
  void start();
  /// The caller must hold the service, because the engine drops it during this call.
  void stop() final;

  const std::string& description() const { return description_; }

  std::function<void()> leaveEngine;

 protected:
  using Record = DNSRecords::DNSRecord;

  FennelService(FennelDriverRecords& driverRecords, LogCategory category, std::string description,
                std::vector<Record> records);

  bool isActive() const { return state_ == State::active; }

  FennelDriverRecords& driverRecords_;
  std::vector<Record> records_;
  const LogHandle logger;

 private:
  enum class State { created, active, stopped };

  virtual void didStart() {}
  virtual void failedToUnregister(const WiFiError&) const {}
  virtual void didStop() = 0;

  const std::string description_;
  State state_ = State::created;
};

}  // namespace peerlink
