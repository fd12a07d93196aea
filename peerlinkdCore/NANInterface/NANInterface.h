#pragma once

#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/WiFiInterface/NANState.h"
#include "PeerFabric/WiFiInterface/WiFiInterface.h"
#include "frameworks/hopkit/PeerlinkSPITransactionType.h"
#include "peerlinkdCore/Controller/Components.h"
#include "peerlinkdCore/NANInterface/NANCensus.h"
#include "peerlinkdCore/NANInterface/NANInterfaceHelpers.h"
#include "peerlinkdCore/NANInterface/NANPeerTable.h"
#include "platform/system/ActivityTransaction.h"

namespace peerlink {

class NANDiscoveryEngine;

/// The radio's NAN discovery interface. It switches NAN on and off as its engine needs it, keeps the peers and the
/// driver's NAN settings, takes all NAN events first, and brings everything back after a reset of the chip. The
/// controller makes one at the first NAN request; it and all that it owns belong to the NAN queue.
class NANInterface final : public WiFiInterface {
  NANWiFiDriver& driver_;

 public:
  using BeaconSchedule = std::optional<NANDiscoveryBeaconTransmissionSchedule>;
  using CustomAttributes = std::map<NANAttribute::AttributeType, NANAttribute::Attribute>;

  /// Null without a driver, or with one that does not answer.
  static std::shared_ptr<NANInterface> make(const std::shared_ptr<NANWiFiDriver>& driver,
                                            std::shared_ptr<Components> components);
  ~NANInterface() override;

  NANWiFiDriver& driver() const { return driver_; }
  NANDiscoveryEngine& discoveryEngine() const { return *discoveryEngine_; }
  const NANPeerTable& peers() const { return peers_; }
  NANCensus census() const;

  /// The state that is wanted; after a change that the driver has refused, the driver's.
  NANState state() const { return state_; }
  /// Each change to `enabled` brings new addresses. Each change to `disabled` ends the services that are left.
  void setState(NANState state);
  bool isUsable() const { return state_ == NANState::enabled && !isWatchdogResetInProgress(); }
  /// Throws `unavailable` unless it is usable.
  void ensureEnabled() const;
  TimeInterval timeSinceLastStateChange() const { return now() - lastUpdatedStateAt_; }

  bool isWatchdogResetInProgress() const { return static_cast<bool>(watchdogResetInProgressExpiryTimer_); }
  /// Since the last one was completed; `never` before the first.
  TimeInterval timeSinceLastWatchdogReset() const;

  void handle(const DriverEvent& event);

  /// None while NAN is off.
  const std::optional<NANRoleChangeEvent>& deviceRole() const { return deviceRole_; }
  bool hasDriverCapabilityFlag08() const { return driver_.capabilities().contains(WiFiDriverCapability::flag08); }
  /// Has the driver keep its log, at most once in 5 seconds.
  void triggerLogsnare(std::string_view reason);

  /// The two secondary interfaces are null until they are created, and are replaced when the driver re-creates them.
  WiFiInterface* dataInterface() const { return dataInterface_.get(); }
  WiFiInterface* companionLowLatencyInterface() const { return companionLowLatencyInterface_.get(); }
  WiFiInterface& createNANDataInterface();
  WiFiInterface& createCompanionLowLatencyInterface();
  /// The link of the data interface is up only while internet is shared over it.
  void setWantsDataLink(bool isWanted);

  /// A client holds the data interface's address. Any type but `infraRelayMACAddressInUse` is an `invalidRequest`.
  void activateTransaction(hopkit::PeerlinkSPITransactionType type);
  void deactivateTransaction(hopkit::PeerlinkSPITransactionType type);

  const std::shared_ptr<Components> components;
  const NANDriverCapabilities nanCapabilities;

  MutableDriverProperty<WiFiAddress> clusterID;
  MutableDriverProperty<NANAttribute::MasterIndication> electionMetric;
  MutableDriverProperty<BeaconSchedule> discoveryBeaconTransmissionSchedule;
  MutableDriverProperty<Channel> primaryChannel;
  MutableDriverProperty<Channel> secondaryChannel;
  MutableDriverProperty<NANAwakeDWPeriods> dwAwakePeriods;
  MutableDriverProperty<NANAttribute::DataCluster> dataCluster;
  MutableDriverProperty<CustomAttributes> customAttributes;

  /// Goes out once, with the next statistics of the driver.
  std::optional<NANInternetSharingStatistics> internetSharingStatistics;

  // Each is null when absent.
  std::unique_ptr<LocaleControls> localeManager;
  std::unique_ptr<NANInfraControls> infraManager;
  std::unique_ptr<NANOutOfBandControls> outOfBoundActionFrameTransmitter;

 private:
  static constexpr auto logger = loggerFor(LogCategory::interface);

  NANInterface(const std::shared_ptr<NANWiFiDriver>& driver, std::shared_ptr<Components> components,
               NANDriverCapabilities capabilities);

  // NANInterface.cpp
  static void dispatchDriverEvent(const std::weak_ptr<NANInterface>& interface, const DriverEvent& event);
  void adoptState(NANState state);
  void updateActivityHolds();
  bool driverAgrees() const { return driver_.isNANEnabled() == (state_ == NANState::enabled); }
  void updateDriverState();
  bool switchDriver();
  void followDriver();
  void updateLinks();

  // NANInterfaceEvents.cpp
  void handle(const NANEvent& nan, const DriverEvent& event);
  void heard(const WiFiAddress& sender, const auto&... frame);
  void checkSynchronization(const NANBeaconEvent& event) const;
  void submitStatistics(NANEventMetricsMetrics metrics);

  // NANInterfaceRecovery.cpp
  void handleWatchdogReset(WatchdogResetStatus status);
  void watchdogResetBegan();
  void watchdogResetCompleted();
  void interfaceWasRemoved();
  void interfaceWasRecreated();
  void recreate(std::unique_ptr<WiFiInterface>& interface, WiFiInterface& (NANInterface::*create)(),
                std::string_view kind);
  void restore();
  void giveUpRecovery(hopkit::WiFiAwareTerminationReason reason);

  // NANInterfaceAddresses.cpp
  WiFiInterface& createSecondaryInterface(std::unique_ptr<WiFiInterface>& interface, WiFiInterfaceRole role,
                                          std::string_view kind, void (NANInterface::*updateAddress)());
  void updateDiscoveryInterfaceMACAddress();
  void updateCompanionInterfaceMACAddress();
  void updateDataInterfaceMACAddress();
  void handleMACAddressChanged();

  NANState state_ = NANState::disabled;
  TimePoint lastUpdatedStateAt_ = now();
  std::optional<platform::ActivityTransaction> transaction_;  // held while enabled, as is link recovery
  P2PTimer switchOffRetryTimer_;

  NANPeerTable peers_;
  std::optional<NANRoleChangeEvent> deviceRole_;

  std::unique_ptr<WiFiInterface> companionLowLatencyInterface_;
  std::unique_ptr<WiFiInterface> dataInterface_;
  bool wantsDataLink_ = false;
  bool allowDataInterfaceAddressRotation_ = true;

  P2PTimer watchdogResetInProgressExpiryTimer_;
  std::optional<TimePoint> lastWatchdogResetCompletedAt_;
  std::optional<TimePoint> lastHostTriggeredLogsnare_;

  const std::unique_ptr<NANDiscoveryEngine> discoveryEngine_;
};

}  // namespace peerlink
