#pragma once

#include "PeerFabric/Channels/WiFiNetwork.h"
#include "PeerFabric/Driver/WiFiDriver.h"
#include "PeerFabric/Preferences/PreferenceDefaults.h"

namespace peerlink {

/// The hooks on the radio's infrastructure connection. They act on that connection whatever this driver's interface is.
class InfrastructureWiFiDriver : public virtual WiFiDriver {
 public:
  /// Each replaces the handler before it. They are called on the infrastructure interface's queue.
  virtual void setNetworkChangeHandler(std::function<void(const std::optional<WiFiNetwork>&)> handler) = 0;
  virtual void removeNetworkChangeHandler() = 0;
  virtual void setPowerChangeHandler(std::function<void(bool isOn)> handler) = 0;

  virtual bool power() const = 0;
  virtual std::optional<WiFiNetwork> currentNetwork() const = 0;
  virtual void associate(const std::string& ssid, const std::optional<std::string>& password) = 0;

  virtual void disableInfrastructure(InfrastructureDisableReason reason) = 0;
  virtual void enableInfrastructure() = 0;
  virtual void setLinkRecoveryDisabled(bool isDisabled) = 0;
  virtual void setVidcastingOverInfrastructure(bool isVidcasting) = 0;

  /// Empty when the driver does not answer.
  virtual PreferenceDefaults::EnableUserspaceP2POptions userspaceP2POptions() const = 0;
  virtual void setUserspaceP2POptions(PreferenceDefaults::EnableUserspaceP2POptions options) = 0;
};

}  // namespace peerlink
