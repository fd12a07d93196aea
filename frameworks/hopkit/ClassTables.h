#pragma once

#include <memory>

#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "frameworks/hopkit/PeerlinkFennelState.h"
#include "frameworks/hopkit/PeerlinkSPITransactionType.h"
#include "platform/value/Value.h"

/// This is the interface for programs that load the framework by name instead of linking it. Each class is a table of
/// functions, exported under the table's `symbol`. A default-constructed table stands in for a missing class, and
/// returns false or nothing. Calls block until the daemon has answered; a query that fails returns an empty value.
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
  /// A method takes an instance from `make`, and returns no error on success.
  using Method = std::optional<platform::ErrorObject> (*)(FennelServiceDiscoveryManager&,
                                                          const FennelTrafficRegistrationConfiguration&);

  Instance (*make)() = [] { return Instance{}; };
  Method setTrafficRegistration = nullptr;
  Method clearTrafficRegistration = nullptr;
};

/// The one requestor that a process shares. Its calls return true on success.
struct TransactionRequestorClass {
  static constexpr auto symbol = "HopkitPeerlinkSPITransactionRequestor";

  bool (*beginTransaction)(PeerlinkSPITransactionType) = [](PeerlinkSPITransactionType) { return false; };
  bool (*endTransaction)(PeerlinkSPITransactionType) = [](PeerlinkSPITransactionType) { return false; };
};

}  // namespace hopkit
