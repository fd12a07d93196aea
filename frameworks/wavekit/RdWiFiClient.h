#pragma once

#include <functional>

#include "frameworks/wavekit/Error.h"
#include "frameworks/wavekit/RdInterface.h"
#include "frameworks/wavekit/Requests.h"
#include "platform/queue/SerialQueue.h"

namespace wavekit {

struct UserAgent;

/// A program's link to the system radio daemon. Use it on its queue only, on which its handlers also run. Nothing here
/// blocks: state is read from a copy that the daemon keeps current, and each request completes later, exactly once, and
/// with an error if the daemon is absent, dies or hangs. The daemon takes requests in the order in which they were
/// made. The client connects again by itself whenever the daemon starts.
///
///     RdWiFiClient wifi{queue, [](const Event& event) { ... }};
///     wifi.associate({.network = attic, .authentication = authentication::Personal{password}}, [](Outcome) { ... });
class RdWiFiClient {
 public:
  using EventHandler = std::function<void(const Event&)>;
  using ScanCompletion = platform::UniqueFunction<void(Outcome, std::vector<RdNetwork>)>;

  /// With a `userAgent`, the program serves the daemon's requests for its user.
  RdWiFiClient(const platform::SerialQueue& queue, EventHandler onEvent, std::shared_ptr<UserAgent> userAgent = {});

  RdWiFiClient(const RdWiFiClient&) = delete;
  /// Ends the link too, also from within a handler.
  ~RdWiFiClient();

  /// Ends the link. No handler runs after that.
  void invalidate();

  const RdInterface& interface() const;
  const std::vector<RdNetworkProfile>& allNetworkProfiles() const;
  std::vector<RdNetwork> cachedNetworks(const CacheQuery& query) const;
  const std::vector<RdANQPElements>& cachedANQPElements() const;

  void scan(ScanRequest request, ScanCompletion done);
  /// Asks for the domain names, NAI realms and roaming consortia, unless the cache has them from within `maxAge`. The
  /// answer is in the cache when `done` runs.
  void queryANQPElements(RdNetwork network, platform::TimeInterval maxAge, Completion done);

  // An association replaces the one that is under way, which ends with `errors::cancelled`.
  AssociationID associate(AssociationRequest request, Completion done);
  AssociationID connectToTetherDevice(RdTetherDevice device, bool remember, Completion done);
  /// Stops the association, with its 802.1X or WPS exchange. If it has succeeded meanwhile and its link still stands,
  /// the daemon undoes it: the machine leaves the network, and forgets it unless it was known before.
  void cancelAssociation(AssociationID association);
  /// Leaves the network. The daemon joins none automatically until somebody asks it to, or the radio or the machine
  /// comes back, as after a sleep.
  void disassociate();
  /// Does the same if the machine is on this network and joins no other.
  void disassociateFrom(SSID network);
  /// Answers the daemon's request for user-mode 802.1X. It fails if that association has ended.
  void startEAPOL(AssociationID association, Credentials account, Completion done);
  /// Starts an open computer-to-computer network.
  void startIBSSMode(SSID ssid, std::uint8_t channel, Completion done);
  void performAutoJoin(std::uint32_t trigger);

  void rememberWiFiProfile(RdNetworkProfile profile, ProfileEvent event, Completion done = {});
  void forgetWiFiProfile(SSID ssid, ProfileEvent event, Completion done = {});
  /// Without a password, the stored one is removed.
  void setWiFiPasswordInSystemCredstore(SSID ssid, std::optional<Password> password, Completion done = {});
  void submitTelemMetric(platform::ByteString metric, std::uint32_t metricID, Completion done);

  // A user agent tells the daemon these things.
  void userAgentWillShowJoinUI(std::optional<RdNetwork> network, double timestamp);
  /// The daemon can now ask the user about another network.
  void userAgentDidEndJoin();
  /// Nothing could draw a dialog before, so the daemon asks the user again.
  void userAgentCanShowDialogs();
  void foundTetherDevices(std::vector<RdTetherDevice> devices);
  void receivedAutoHotspotNotificationResponse(AutoHotspotResponse response, Completion done = {});

 private:
  struct State;
  std::shared_ptr<State> state_;
};

}  // namespace wavekit
