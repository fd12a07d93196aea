#pragma once

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Driver/NANEvents.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/NANService/NANSecurityConfiguration.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "PeerFabric/WiFiInterface/MutableDriverProperty.h"
#include "frameworks/hopkit/WiFiAwareDataSession.h"
#include "frameworks/hopkit/WiFiAwareDataSessionLinkStatus.h"
#include "peerlinkdCore/NANDatapath/NANDatapathState.h"
#include "peerlinkdCore/NANDatapath/NANNeighborEntry.h"
#include "peerlinkdCore/NANDatapath/NANStatisticsBaseline.h"
#include "peerlinkdCore/NANService/NANServiceInstance.h"

namespace peerlink {

class NANDatapathTable;

/// The events that concern one NAN datapath (NDP), which they name by its ID and the initiator's data address.
using NANDatapathEvent = std::variant<NANDataManagementFrameTransferCompleteEvent, NANDataRequestReceivedEvent,
                                      NANDataResponseReceivedEvent, NANDataConfirmReceivedEvent,
                                      NANDataEstablishedEvent, NANDataTerminationEvent, NANDataHostAssistRequest>;

/// What the initiator and the responder of a datapath share: the state with its time limit, the neighbour entry, the
/// reaction to a chip reset at either end, and the one routine through which every datapath ends.
class NANDatapathInstance : public NANServiceInstance, public std::enable_shared_from_this<NANDatapathInstance> {
 public:
  using State = NANDatapath::State;
  using Reason = hopkit::WiFiAwareTerminationReason;
  using StatisticsReport = NANStatisticsBaseline::Report;

  NANPeerServiceIdentifier identifier() const { return identity_.identifier; }
  WiFiAddress peerManagementAddress() const { return identity_.peerManagementAddress; }
  NANDatapath::ServiceType serviceType() const { return identity_.serviceType; }
  bool isSecure() const { return securityConfiguration().has_value(); }

  State state() const { return state_; }
  /// A datapath negotiates while it is set up or torn down.
  bool isNegotiating() const;
  bool isEstablished() const { return state_ == State::established; }

  void stop() final;
  void release(Reason reason) final;
  void watchdogResetCompleted() final;
  virtual void handle(const NANDatapathEvent& event) = 0;
  /// The frame is a keep-alive that lists this datapath, or the SOS frame with which the peer announces its reset.
  virtual void handleOutOfBandFrame(const NANGenericServiceProtocol& frame);
  /// Applies the time limit of the state. The supervisor calls this every few seconds.
  virtual void monitorDatapath();

  /// Moves the internet-sharing statistics that the datapath has gathered into a keep-alive for the peer.
  virtual void takeInternetSharingStatistics(NANGenericServiceProtocol& /*keepAlive*/) {}
  virtual void preferredChannelsDidChange() {}
  /// The internet sharing for which the datapath was set up cannot be had.
  virtual void unsatisfiablePolicy(std::string_view reason) = 0;

  void setLinkStatus(hopkit::WiFiAwareDataSessionLinkStatus status) { linkStatus_.set({{status, identifier()}}); }
  /// Gives the code for the client and, with `success`, the report.
  std::pair<PeerlinkError, std::optional<StatisticsReport>> statisticsReport(const WiFiAddress& peerDataAddress);

 protected:
  /// The facts that never change during the life of a datapath.
  struct Identity {
    NANPeerServiceIdentifier identifier;
    WiFiAddress peerManagementAddress;
    NANDatapath::ServiceType serviceType;
    NDIKind ndiKind;
    LogCategory logCategory;
    State firstState;
    State waitingState;  ///< A reset leads to this state.
  };

  NANDatapathInstance(NANDatapathTable& table, const Identity& identity);

  /// Every transition is made here. It starts the state's time limit anew, also when the state stays the same.
  void enter(State next, int retryCount = 0);
  int retryCount() const { return retryCount_; }
  bool isEnding() const { return state_ == State::terminating || state_ == State::ended; }
  /// Runs `work` after `delay`, unless there is a transition before.
  void scheduleInThisState(TimeInterval delay, std::function<void()> work);

  /// Runs a driver operation if NAN is usable. After a refusal by a busy driver, the handshake is run again. Any other
  /// failure ends the datapath, with `failure` and the error as the cause.
  bool attempt(std::string_view failure, const std::function<void()>& operation);
  /// Ends the datapath now, without a word to the driver. The object may be gone when this returns.
  void datapathWasTerminated(Reason reason, std::string_view reasonDescription);

  /// The interface is looked up at each use, because the driver may have re-created it.
  WiFiInterface& localDataInterface() const;
  void logUnexpected(const NANEvent& event) const;
  void logTransferStatus(const NANDataManagementFrameTransferCompleteEvent& report) const;
  void logIgnoredTermination(const NANDataTerminationEvent& end) const;
  void logEarlyTermination(const NANDataTerminationEvent& end) const;

  /// A sharing policy secures its own datapath with the key of this one.
  std::optional<NANPMK> key() const;

  NANDatapathTable& table_;
  NANLink& discoveryInterface_;
  const LogHandle logger;
  NANNeighborEntry neighborEntry_;

 private:
  virtual const std::optional<NANDatapath::SecurityConfiguration>& securityConfiguration() const = 0;
  /// The state is one of this side's own, and has lasted longer than its limit.
  virtual void timedOut(TimeInterval elapsed) = 0;
  /// Tells the clients of the end, while the engine still holds the datapath.
  virtual void tellTerminated(Reason reason) = 0;
  /// Undoes what this datapath has done for internet sharing, after the engine has dropped it.
  virtual void endInternetSharing() = 0;
  virtual void addSharingStatus(StatisticsReport& report) const = 0;

  struct LinkStatus {
    bool operator==(const LinkStatus&) const = default;
    std::string description() const { return fmt::format("{} for {}", rawValue(status), datapath); }

    hopkit::WiFiAwareDataSessionLinkStatus status;
    NANPeerServiceIdentifier datapath;
  };

  void finish(Reason reason, std::string_view reasonDescription);

  const Identity identity_;
  State state_;
  int retryCount_ = 0;
  TimePoint lastUpdatedAt_ = now();  // A keep-alive renews this too.
  P2PTimer stateTimer_;
  std::size_t interfaceGeneration_;
  NANStatisticsBaseline statisticsBaseline_;
  MutableDriverProperty<std::optional<LinkStatus>> linkStatus_;  ///< It is empty until the client has set it.
};

}  // namespace peerlink
