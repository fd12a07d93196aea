#pragma once

#include "frameworks/wavekit/DaemonMsgport.h"
#include "standins/radiantd/AutoJoin.h"

namespace standins::radiantd {

/// Checks the requests of one connection against the rights of its user, and hands them on.
///
/// Anybody may read the state and scan. Anybody may join and leave networks, start automatic joining, and have a new
/// network remembered, unless the configuration requires an administrator. Only an administrator changes known
/// networks. A user's join can replace a password, though: that of a network which is theirs alone, unless another user
/// is at the machine, and one that the daemon has asked the user at the machine for. Only a client that may learn the
/// machine's location sees BSSIDs and makes ANQP queries.
class ClientSession final : public DaemonRequests, public AgentReports {
 public:
  struct DaemonMembers {
    const Settings& settings;
    KnownNetworks& known;
    Scanner& scanner;
    ANQPCache& anqp;
    JoinRecorder& recorder;
    Joiner& joiner;
    HotspotOffers& offers;
    AutoJoin& autoJoin;
    Worker& metrics;
  };

  ClientSession(DaemonMembers daemon, std::uint64_t number, const msgport::Peer& peer);

  bool seesBSSIDs() const { return seesBSSIDs_; }

  /// The client has gone. Its scans and queries go with it, and its association unless that has succeeded.
  void end() const;

  void scan(ScanRequest request, Reply<std::vector<RdNetwork>> reply) override;
  void queryANQPElements(RdNetwork network, std::int64_t maxAgeInNanoseconds, Reply<> reply) override;
  void associate(AssociationID association, AssociationRequest request, Reply<> reply) override;
  void connectToTetherDevice(AssociationID association, RdTetherDevice device, bool remember, Reply<> reply) override;
  void cancelAssociation(AssociationID association) override;
  void disassociate(std::optional<SSID> onlyFrom) override;
  void startEAPOL(AssociationID association, Credentials account, Reply<> reply) override;
  void startIBSSMode(SSID ssid, std::uint8_t channel, Reply<> reply) override;
  void performAutoJoin(std::uint32_t trigger) override;
  void rememberWiFiProfile(RdNetworkProfile profile, ProfileEvent event, Reply<> reply) override;
  void forgetWiFiProfile(SSID ssid, ProfileEvent event, Reply<> reply) override;
  void setSystemPassword(SSID ssid, std::optional<Password> password, Reply<> reply) override;
  void submitTelemMetric(ByteString metric, std::uint32_t metricID, Reply<> reply) override;

  void willShowJoinUI(std::optional<RdNetwork> network, double timestamp) override;
  void didEndJoin() override;
  void canShowDialogs() override;
  void foundTetherDevices(std::vector<RdTetherDevice> devices) override;
  void receivedAutoHotspotResponse(AutoHotspotResponse response, Reply<> reply) override;

 private:
  // Each returns why the client may not do that now.
  Outcome refusalToAssociate(const SSID& ssid = {}) const;
  Outcome refusalToEdit() const;
  /// Tells whether the daemon has asked this user for the network, and they are certainly the one at the machine.
  /// Anybody could otherwise set up a false access point and then answer.
  bool isInvitedTo(const SSID& ssid) const;

  const DaemonMembers daemon_;
  const Client client_;
  const bool seesBSSIDs_;
};

}  // namespace standins::radiantd
