#pragma once

#include "frameworks/wavekit/Error.h"
#include "frameworks/wavekit/Requests.h"
#include "platform/msgport/Reply.h"

namespace wavekit {

/// Answers a call with its outcome, and after that with its results if it has any.
template <class... Result>
using Reply =
    platform::msgport::Reply<std::conditional_t<sizeof...(Result) == 0, Outcome, std::tuple<Outcome, Result...>>>;

/// What the radio daemon asks of the user's agent, because it has neither a display nor the user's secrets.
struct UserAgent {
  static constexpr std::string_view protocolName = "RdUserAgent";
  virtual ~UserAgent() = default;

  virtual void setWiFiPasswordForUserCredstore(Password password, SSID ssid, Reply<> reply) = 0;

  // The agent authenticates this association with `RdWiFiClient::startEAPOL`.
  virtual void startUserMode8021XWithSSID(AssociationID association, UserMode8021XRequest request, Reply<> reply) = 0;
  virtual void startUserMode8021XWithPasspointDomainName(AssociationID association, std::string domainName,
                                                         std::string interfaceName, Reply<> reply) = 0;
  /// `profile` is a property list that names the account under `eapolProfileAccountKey`.
  virtual void startUserMode8021XWithProfile(AssociationID association, platform::ByteString profile,
                                             std::string interfaceName, Reply<> reply) = 0;
  /// The association of the last such request has ended without an account.
  virtual void stopUserMode8021X() = 0;

  virtual void showAvailableWiFiNetworks() = 0;
  virtual void showMICError(SSID network) = 0;
  virtual void showDHCPMessage(std::string message, SSID network) = 0;
  virtual void joinWiFiNetworkWithUserAgent(RdNetwork network, double timestamp, Reply<> reply) = 0;

  virtual void startBrowsingForTetherDevices(Reply<> reply) = 0;
  virtual void stopBrowsingForTetherDevices(Reply<> reply) = 0;
  virtual void enableTetherDevice(RdTetherDevice device, Reply<std::optional<HotspotInfo>> reply) = 0;
  virtual void showAutoHotspotNotification(RdTetherDevice device, bool isRetry, std::string interfaceName) = 0;
  virtual void showLowBatteryNotification(RdTetherDevice device, std::string interfaceName) = 0;

  virtual void dumpWiFiLogs(Reply<> reply) = 0;
  virtual void addCloudProfile(RdNetworkProfile profile) = 0;
  virtual void updateCloudProfile(RdNetworkProfile profile) = 0;
};
BOOST_DESCRIBE_STRUCT(UserAgent, (),
                      (setWiFiPasswordForUserCredstore, startUserMode8021XWithSSID,
                       startUserMode8021XWithPasspointDomainName, startUserMode8021XWithProfile, stopUserMode8021X,
                       showAvailableWiFiNetworks, showMICError, showDHCPMessage, joinWiFiNetworkWithUserAgent,
                       startBrowsingForTetherDevices, stopBrowsingForTetherDevices, enableTetherDevice,
                       showAutoHotspotNotification, showLowBatteryNotification, dumpWiFiLogs, addCloudProfile,
                       updateCloudProfile))

/// The daemon takes only a program with this entitlement as a user's agent.
inline constexpr std::string_view userAgentEntitlement = "morvanesys.wifi.agent";
inline constexpr auto eapolProfileAccountKey = "ProfileID";

}  // namespace wavekit
