/*
 * Declares the agent's side of the interface through which the radio daemon calls it. The class
 * keeps no state but a reference to the agent's subjects, and each override forwards to one of
 * them. Overrides with a `Reply` owe the daemon an answer, while the others are one-way.
 */
#pragma once

#include "frameworks/wavekit/UserAgent.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

// A forward declaration is enough for a reference. The source file includes the full type.
struct Subjects;

/// Hands each request of the radio daemon to the subject that serves it.
class UserAgentRequests final : public UserAgent {
 public:
  // Only the reference is kept, so the subjects must outlive this object.
  explicit UserAgentRequests(Subjects& subjects) : subjects_{subjects} {}

  // The reply comes by value, so that it can be moved to the code that answers, even after this
  // method has returned.
  void setWiFiPasswordForUserCredstore(Password password, SSID ssid, Reply<> reply) override;
  void startUserMode8021XWithSSID(AssociationID association, UserMode8021XRequest request, Reply<> reply) override;
  void startUserMode8021XWithPasspointDomainName(AssociationID association, std::string domainName,
                                                 std::string interfaceName, Reply<> reply) override;
  void startUserMode8021XWithProfile(AssociationID association, ByteString profile, std::string interfaceName,
                                     Reply<> reply) override;
  void stopUserMode8021X() override;
  void showAvailableWiFiNetworks() override;
  void showMICError(SSID network) override;
  void showDHCPMessage(std::string message, SSID network) override;
  void joinWiFiNetworkWithUserAgent(RdNetwork network, double timestamp, Reply<> reply) override;
  void startBrowsingForTetherDevices(Reply<> reply) override;
  void stopBrowsingForTetherDevices(Reply<> reply) override;
  void enableTetherDevice(RdTetherDevice device, Reply<std::optional<HotspotInfo>> reply) override;
  void showAutoHotspotNotification(RdTetherDevice device, bool isRetry, std::string interfaceName) override;
  void showLowBatteryNotification(RdTetherDevice device, std::string interfaceName) override;
  void dumpWiFiLogs(Reply<> reply) override;
  void addCloudProfile(RdNetworkProfile profile) override;
  void updateCloudProfile(RdNetworkProfile profile) override;

 private:
  Subjects& subjects_;
};

}  // namespace zevovaze
