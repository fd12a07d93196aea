#pragma once

#include "PeerFabric/Channels/WiFiNetwork.h"

namespace peerlink {

/// What the two links may ask of the user's ordinary Wi-Fi connection, from any queue. The getters ask the driver; the
/// others return at once and act later.
class InfrastructureControls {
 public:
  virtual ~InfrastructureControls() = default;

  virtual std::optional<WiFiNetwork> currentNetwork() const = 0;
  /// Also gives the network to which the machine returns when it is off it only for the links' sake.
  virtual std::optional<WiFiNetwork> homeNetwork() const = 0;
  virtual bool power() const = 0;
  virtual WiFiAddress currentMACAddress() const = 0;

  virtual void stopInfrastructureConnectivity(InfrastructureDisableReason reason) = 0;
  /// The machine returns to its network once no reason is left.
  virtual void restartInfrastructureConnectivity(InfrastructureDisableReason reason) = 0;
  /// The calls are counted: link recovery stays off until each true has been matched by a false.
  virtual void updateDisableLinkRecovery(bool disable) = 0;
};

}  // namespace peerlink
