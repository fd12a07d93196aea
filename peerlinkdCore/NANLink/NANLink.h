#pragma once

#include "PeerFabric/Driver/NANDriverCapabilities.h"
#include "PeerFabric/NAN/NANRole.h"
#include "PeerFabric/NANService/NANInternetSharingStatistics.h"
#include "PeerFabric/WiFiInterface/NANState.h"
#include "PeerFabric/WiFiInterface/WiFiInterface.h"
#include "peerlinkdCore/NANLink/NANResetRecovery.h"
#include "peerlinkdCore/NANLink/NANSecondaryInterfaces.h"
#include "platform/system/ActivityTransaction.h"

namespace peerlink {

class NANOutOfBoundActionFrameTransmitter;
class NANPeerTable;
class NANWiFiDriver;
struct Components;
struct NANDriverSettings;

/// The radio's NAN management interface (NMI) as the services that run on it see it. It switches NAN on and off in the
/// driver, and owns the driver's settings, the peers, the secondary interfaces and the recovery from a reset. It knows
/// no service: `NANInterface` adds those. It belongs to the NAN queue.
class NANLink : public WiFiInterface, private NANResetRecovery::Owner {
 public:
  ~NANLink() override;

  NANWiFiDriver& driver() const { return driver_; }
  NANDriverSettings& settings() const { return *settings_; }
  NANPeerTable& peers() const { return *peers_; }
  NANOutOfBoundActionFrameTransmitter& outOfBoundActionFrameTransmitter() const { return *transmitter_; }
  NANSecondaryInterfaces& secondaryInterfaces() { return secondaryInterfaces_; }

  /// This is the wanted state. After a change that the driver has refused, it is the driver's state.
  NANState state() const { return state_; }
  /// Each change to `enabled` brings new addresses. Each change to `disabled` ends the services that are left.
  void setState(NANState state);
  TimeInterval timeSinceLastStateChange() const { return now() - lastUpdatedStateAt_; }
  bool isWatchdogResetInProgress() const { return recovery_.state() != NANResetRecovery::State::running; }
  TimeInterval timeSinceLastWatchdogReset() const { return recovery_.timeSinceLastReset(); }
  /// Gives the time since NAN was switched on or the chip came back.
  TimeInterval timeSinceStart() const { return std::min(timeSinceLastStateChange(), timeSinceLastWatchdogReset()); }
  bool isUsable() const { return state_ == NANState::enabled && !isWatchdogResetInProgress(); }
  /// Throws `unavailable` unless the link is usable.
  void ensureEnabled() const;

  /// Counts how often the driver has re-created the interfaces, which loses all datapaths and neighbour entries.
  std::size_t interfaceGeneration() const { return interfaceGeneration_; }

  /// The device has no role in a cluster while NAN is off.
  std::optional<NANRole> deviceRole() const { return deviceRole_; }
  bool supportsDataTransfer() const;
  bool supportsSimultaneousDualBand() const;

  /// Asks the driver to save its log, at most once in 5 seconds.
  void triggerLogsnare(std::string_view reason);

  const std::shared_ptr<Components> components;
  const NANDriverCapabilities nanCapabilities;
  /// These statistics are submitted once, together with the driver's next NAN statistics.
  std::optional<NANInternetSharingStatistics> internetSharingStatistics;

 protected:
  NANLink(const std::shared_ptr<NANWiFiDriver>& driver, std::shared_ptr<Components> components,
          NANDriverCapabilities capabilities);

  /// Brings the driver and the links in line with the state.
  void updateDriverState();
  void handle(WatchdogResetStatus status) { recovery_.handle(status); }
  void handleMACAddressChanged();
  void handleRoleChanged(NANRole role);
  std::size_t timerCount() const;

 private:
  virtual bool hasServices() const = 0;
  virtual void endServices(hopkit::WiFiAwareTerminationReason reason) = 0;
  virtual void restoreServices() = 0;
  virtual void stateChanged() = 0;

  void restoreInterfaces() override;
  NANResetRecovery::Obstacle restoreDriver(bool mayWait) override;
  void restoreAfterReset() override;
  void giveUpRecovery(hopkit::WiFiAwareTerminationReason reason) override;

  void enter(NANState state);
  bool driverAgrees() const;
  void switchDriver();
  void switchOffAgain();
  void updateLinks();
  void clearNeighbors();

  NANWiFiDriver& driver_;
  const std::unique_ptr<NANDriverSettings> settings_;
  const std::unique_ptr<NANPeerTable> peers_;
  const std::unique_ptr<NANOutOfBoundActionFrameTransmitter> transmitter_;
  NANSecondaryInterfaces secondaryInterfaces_{*this};
  NANResetRecovery recovery_{*this};

  NANState state_ = NANState::disabled;
  TimePoint lastUpdatedStateAt_ = now();
  std::optional<platform::ActivityTransaction> transaction_;
  P2PTimer switchOffRetryTimer_;
  std::size_t interfaceGeneration_ = 0;
  std::optional<NANRole> deviceRole_;
  std::optional<TimePoint> lastHostTriggeredLogsnare_;
};

}  // namespace peerlink
