#pragma once

#include <memory>

#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "frameworks/hopkit/PeerlinkFennelState.h"
#include "frameworks/hopkit/PeerlinkSPITransactionType.h"
#include "platform/value/Value.h"

/// The framework for those who load it by name instead of linking it: each class is a table of functions, exported
/// under the table's `symbol`. A table as it is declared here stands in for a class that is missing, and gives false or
/// nothing. Calls block until the daemon has answered; a question without an answer gives an empty value.
///
/// Nothing that this header declares or includes may need the framework at link time.
namespace hopkit {

class FennelServiceDiscoveryManager;

struct MsgportConnectionClass {
  static constexpr auto symbol = "HopkitPeerlinkMsgportConnection";

  bool (*supportsPeerlink)() = [] { return false; };
};

struct FennelStateClass {
  static constexpr auto symbol = "HopkitPeerlinkFennelState";

  PeerlinkFennelState (*currentState)() = [] { return PeerlinkFennelState{}; };
};

struct FennelStateMonitorClass {
  static constexpr auto symbol = "HopkitPeerlinkFennelStateMonitor";
  using Services = std::vector<FennelTrafficRegistrationService>;
  using Peers = std::vector<platform::Dictionary>;

  Services (*copyActiveServiceUniqueIdentifiers)() = [] { return Services{}; };
  Peers (*queryPeerDatabase)() = [] { return Peers{}; };
  platform::Dictionary (*copyStatistics)() = [] { return platform::Dictionary{}; };
};

struct FennelServiceDiscoveryManagerClass {
  static constexpr auto symbol = "HopkitFennelServiceDiscoveryManager";
  using Instance = std::shared_ptr<FennelServiceDiscoveryManager>;
  /// Only for what `make` has given. It gives no error when all went well.
  using Method = std::optional<platform::ErrorObject> (*)(FennelServiceDiscoveryManager&,
                                                          const FennelTrafficRegistrationConfiguration&);

  Instance (*make)() = [] { return Instance{}; };
  Method setTrafficRegistration = nullptr;
  Method clearTrafficRegistration = nullptr;
};

/// The one requestor that a process shares. Its calls give true when all went well.
struct TransactionRequestorClass {
  static constexpr auto symbol = "HopkitPeerlinkSPITransactionRequestor";

  bool (*beginTransaction)(PeerlinkSPITransactionType) = [](PeerlinkSPITransactionType) { return false; };
  bool (*endTransaction)(PeerlinkSPITransactionType) = [](PeerlinkSPITransactionType) { return false; };
};

}  // namespace hopkit
