#pragma once

#include "frameworks/wavekit/RdInterface.h"
#include "frameworks/wavekit/UserAgent.h"

/// The link between `RdWiFiClient` and the system radio daemon. No other program needs it.
namespace wavekit {

/// A client calls `DaemonRequests` here, and takes the calls of `DaemonObserver`.
inline constexpr std::string_view daemonServiceName = "morvanesys.radiantd.clients";
/// A user agent also connects here, calls `AgentReports`, and takes the calls of `UserAgent`.
inline constexpr std::string_view daemonAgentServiceName = "morvanesys.radiantd.agents";
/// The daemon posts this notice once it listens.
inline constexpr std::string_view daemonStartedNotice = "morvanesys.radiantd.started";

struct CachedNetwork {
  RdNetwork network;
  std::uint64_t heardAt = 0;    ///< The nanoseconds of a `platform::TimePoint`.
  std::uint32_t missCount = 0;  ///< How many scans in a row should have heard it and have not.
  bool isSinceLastWake = true;
};
BOOST_DESCRIBE_STRUCT(CachedNetwork, (), (network, heardAt, missCount, isSinceLastWake))

std::vector<RdNetwork> networksMatching(std::span<const CachedNetwork> cache, const CacheQuery& query);

/// Returns the events that tell a client how the interface has changed.
std::vector<Event> eventsBetween(const RdInterface& before, const RdInterface& after);

/// The parts of the daemon's state that have changed. The first update of a connection has all of them.
struct StateUpdate {
  std::optional<RdInterface> interface;
  std::optional<std::vector<RdNetworkProfile>> profiles;
  std::optional<std::vector<CachedNetwork>> scanCache;
  std::optional<std::vector<RdANQPElements>> anqpElements;
  std::optional<Event> event;  ///< An event that the client cannot tell from the changes.
};
BOOST_DESCRIBE_STRUCT(StateUpdate, (), (interface, profiles, scanCache, anqpElements, event))

struct DaemonObserver {
  static constexpr std::string_view protocolName = "RdDaemonObserver";
  virtual ~DaemonObserver() = default;

  virtual void update(StateUpdate update) = 0;
};
BOOST_DESCRIBE_STRUCT(DaemonObserver, (), (update))

/// `RdWiFiClient` explains these and the next calls. A reply follows the updates that its request has caused.
struct DaemonRequests {
  static constexpr std::string_view protocolName = "RdDaemonRequests";
  virtual ~DaemonRequests() = default;

  virtual void scan(ScanRequest request, Reply<std::vector<RdNetwork>> reply) = 0;
  virtual void queryANQPElements(RdNetwork network, std::int64_t maxAgeInNanoseconds, Reply<> reply) = 0;

  virtual void associate(AssociationID association, AssociationRequest request, Reply<> reply) = 0;
  virtual void connectToTetherDevice(AssociationID association, RdTetherDevice device, bool remember,
                                     Reply<> reply) = 0;
  virtual void cancelAssociation(AssociationID association) = 0;
  virtual void disassociate(std::optional<SSID> onlyFrom) = 0;
  virtual void startEAPOL(AssociationID association, Credentials account, Reply<> reply) = 0;
  virtual void startIBSSMode(SSID ssid, std::uint8_t channel, Reply<> reply) = 0;
  virtual void performAutoJoin(std::uint32_t trigger) = 0;

  virtual void rememberWiFiProfile(RdNetworkProfile profile, ProfileEvent event, Reply<> reply) = 0;
  virtual void forgetWiFiProfile(SSID ssid, ProfileEvent event, Reply<> reply) = 0;
  virtual void setSystemPassword(SSID ssid, std::optional<Password> password, Reply<> reply) = 0;
  virtual void submitTelemMetric(platform::ByteString metric, std::uint32_t metricID, Reply<> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(DaemonRequests, (),
                      (scan, queryANQPElements, associate, connectToTetherDevice, cancelAssociation, disassociate,
                       startEAPOL, startIBSSMode, performAutoJoin, rememberWiFiProfile, forgetWiFiProfile,
                       setSystemPassword, submitTelemMetric))

struct AgentReports {
  static constexpr std::string_view protocolName = "RdAgentReports";
  virtual ~AgentReports() = default;

  virtual void willShowJoinUI(std::optional<RdNetwork> network, double timestamp) = 0;
  virtual void didEndJoin() = 0;
  virtual void canShowDialogs() = 0;
  virtual void foundTetherDevices(std::vector<RdTetherDevice> devices) = 0;
  virtual void receivedAutoHotspotResponse(AutoHotspotResponse response, Reply<> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(AgentReports, (),
                      (willShowJoinUI, didEndJoin, canShowDialogs, foundTetherDevices, receivedAutoHotspotResponse))

}  // namespace wavekit
