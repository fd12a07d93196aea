#pragma once

#include "PeerFabric/Channels/WiFiNetwork.h"
#include "PeerFabric/Driver/WiFiDriver.h"
#include "PeerFabric/Preferences/PreferenceDefaults.h"

namespace peerlink {

/// The operations on the radio's infrastructure connection. They act on it whichever interface this driver belongs to.
class InfrastructureWiFiDriver : public virtual WiFiDriver {
 public:
  /// A new handler replaces the previous one. The handlers are called on the infrastructure interface's queue.
  virtual void setNetworkChangeHandler(std::function<void(const std::optional<WiFiNetwork>&)> handler) = 0;
  virtual void removeNetworkChangeHandler() = 0;
  virtual void setPowerChangeHandler(std::function<void(bool isOn)> handler) = 0;

  virtual bool power() const = 0;
  virtual std::optional<WiFiNetwork> currentNetwork() const = 0;
  /// Also gives the network that the machine has only left until `enableInfrastructure`.
  virtual std::optional<WiFiNetwork> homeNetwork() const = 0;
  virtual void associate(const std::string& ssid, const std::optional<std::string>& password) = 0;

  virtual void disableInfrastructure(InfrastructureDisableReason reason) = 0;
  virtual void enableInfrastructure(InfrastructureDisableReason reason) = 0;
  virtual void setLinkRecoveryDisabled(bool isDisabled) = 0;
  virtual void setVidcastingOverInfrastructure(bool isVidcasting) = 0;

  /// Gives no options when the driver does not answer.
  virtual PreferenceDefaults::EnableUserspaceP2POptions userspaceP2POptions() const = 0;
  virtual void setUserspaceP2POptions(PreferenceDefaults::EnableUserspaceP2POptions options) = 0;
};

}  // namespace peerlink
