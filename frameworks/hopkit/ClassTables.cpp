#include "frameworks/hopkit/ClassTables.h"

#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "frameworks/hopkit/PeerlinkClient.h"
#include "frameworks/hopkit/PeerlinkSPITransactionRequestor.h"
#include "platform/queue/Process.h"
#include "platform/queue/WaitForResult.h"

namespace hopkit {
namespace {

using platform::waitForResult;

/// Answers arrive on a private queue, because a caller blocks its own queue while it waits.
struct SharedClients {
  const platform::SerialQueue queue{"morvanesys.hopkit"};
  const PeerlinkClient client{queue};
  PeerlinkSPITransactionRequestor requestor{queue};
};

SharedClients& shared() { return platform::Process::current().the<SharedClients>(); }

template <class T>
T ask(void (PeerlinkClient::*query)(ResultHandler<T>) const) {
  auto result = waitForResult<Result<T>>([&](auto done) { (shared().client.*query)(done); });
  return result ? *std::move(result) : T{};
}

template <auto method>
std::optional<platform::ErrorObject> changeRegistration(FennelServiceDiscoveryManager& manager,
                                                        const FennelTrafficRegistrationConfiguration& configuration) {
  return waitForResult<std::optional<platform::ErrorObject>>(
      [&](auto done) { (manager.*method)(configuration, done); });
}

template <auto method>
bool changeTransaction(PeerlinkSPITransactionType type) {
  return !waitForResult<std::optional<Error>>([&](auto done) { (shared().requestor.*method)(type, done); });
}

}  // namespace

extern "C" constexpr MsgportConnectionClass HopkitPeerlinkMsgportConnection{
    .supportsPeerlink = PeerlinkMsgportConnection::supportsPeerlink,
};

extern "C" constexpr FennelStateClass HopkitPeerlinkFennelState{
    .currentState = [] { return ask(&PeerlinkClient::queryFennelState); },
};

extern "C" constexpr FennelStateMonitorClass HopkitPeerlinkFennelStateMonitor{
    .copyActiveServiceUniqueIdentifiers = [] { return ask(&PeerlinkClient::queryActiveServices); },
    .queryPeerDatabase = [] { return ask(&PeerlinkClient::queryFennelPeers); },
    .copyStatistics = [] { return ask(&PeerlinkClient::queryFennelStatistics); },
};

extern "C" constexpr FennelServiceDiscoveryManagerClass HopkitFennelServiceDiscoveryManager{
    .make = [] { return std::make_shared<FennelServiceDiscoveryManager>(shared().queue); },
    .setTrafficRegistration = changeRegistration<&FennelServiceDiscoveryManager::setTrafficRegistration>,
    .clearTrafficRegistration = changeRegistration<&FennelServiceDiscoveryManager::clearTrafficRegistration>,
};

extern "C" constexpr TransactionRequestorClass HopkitPeerlinkSPITransactionRequestor{
    .beginTransaction = changeTransaction<&PeerlinkSPITransactionRequestor::beginTransaction>,
    .endTransaction = changeTransaction<&PeerlinkSPITransactionRequestor::endTransaction>,
};

}  // namespace hopkit
