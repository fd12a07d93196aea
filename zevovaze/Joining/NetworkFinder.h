#pragma once

#include "zevovaze/Base/Base.h"

namespace zevovaze {

class Join;

/// A scan that fails finds nothing.
using NetworkHandler = UniqueFunction<void(std::optional<RdNetwork>)>;

enum class SecurityMatch {
  openOrNot,  ///< The network may have changed its kind of security, as long as it has not gained or lost it.
  sameType,
};

/// Finds the network of the join's scan result as it is now: the same access point if it is still there, and otherwise
/// the strongest with that name, if possible with the same security. `done` runs only if the join still wants the
/// answer, and may run at once.
void findNetworkAgain(RdWiFiClient& wifi, Join& join, SecurityMatch match, NetworkHandler done);

struct NamedNetwork {
  SSID name;
  Security security = Security::unknown;  ///< With `unknown`, any will do.
  std::optional<std::int32_t> minRSSI;
  bool allowsIBSS = false;
};

/// Scans for a network by its name, which also finds a hidden one. Of several, `done` gets the most secure.
void findNamedNetwork(RdWiFiClient& wifi, NamedNetwork wanted, NetworkHandler done);

}  // namespace zevovaze
