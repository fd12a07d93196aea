#include "PeerFabric/Driver/FennelPeerTraffic.h"

#include <algorithm>

namespace peerlink {
namespace {

using Transaction = hopkit::PeerlinkSPITransactionType;

/// How a transaction is registered with the driver.
struct TransactionTraffic {
  Transaction transaction;
  std::string_view service = hopkit::services::tarnPolicy;
  std::uint32_t latencyClass = 0;
};

constexpr TransactionTraffic transactionTraffic[] = {
    {Transaction::tarnLowLatency, hopkit::services::tarnPolicy, 1},
    {Transaction::tarnForeground, hopkit::services::tarnPolicy, 2},
    {Transaction::tarnBackground, hopkit::services::tarnPolicy, 3},
    {Transaction::fastFennelDiscovery, hopkit::services::tarnPolicy, 4},
    {Transaction::tarnUltraLowLatency, hopkit::services::tarnPolicy, 5},
    {Transaction::vidcastSinkMode, hopkit::services::vidcastSinkMode},
    {Transaction::dashcastActive, hopkit::services::dashcast},
    {Transaction::assistedDiscovery, hopkit::services::assistedDiscovery},
    {Transaction::meetwire, hopkit::services::meetwire},
    {Transaction::activeCallview, hopkit::services::callview},
    {Transaction::activeWiFiCall, hopkit::services::wifiCall},
};

}  // namespace

auto FennelPeerTraffic::record() const -> Record {
  const auto address = peer.value_or(WiFiAddress::zero);
  if (!transaction) return {service, 0, address};
  const auto* row = std::ranges::find(transactionTraffic, *transaction, &TransactionTraffic::transaction);
  const auto known = row != std::end(transactionTraffic) ? *row : TransactionTraffic{*transaction};
  return {std::string{known.service}, known.latencyClass, address};
}

}  // namespace peerlink
