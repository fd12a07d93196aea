/*
 * Rewrites a statistics report in place so that it holds the change since an earlier one. Two
 * tables of member pointers name the fields to process, and one helper does the subtraction for
 * counters and histogram bins alike. A field that is in neither table keeps its present value.
 */
#include "PeerFabric/ClientBridging/WiFiAwareDataSessionStatistics.h"

#include <algorithm>

namespace peerlink::WiFiAwareDataSessionStatistics {
namespace {

using Report = hopkit::WiFiAwareDataSessionStatisticsReport;

// A new running total has to be listed here to be turned into a difference.
constexpr Report::Number Report::* counters[] = {
    &Report::dfsChannelsCount,
    &Report::csaCount,
    &Report::quietIECount,
    &Report::txErrorCount,
    &Report::packetsOn2GCount,
    &Report::packetsNAVOn2GCount,
    &Report::packetsHOFOn2GCount,
    &Report::packetsOn5GCount,
    &Report::packetsOverridenOn5GCount,
    &Report::infraRelayRequestersCount,
    &Report::txExpiredCount,
    &Report::txNoACKCount,
    &Report::txFailedCount,
    &Report::txNoResourcesCount,
    &Report::txIOErrorCount,
    &Report::txMemoryErrorCount,
    &Report::txChipModeErrorCount,
    &Report::txNoRemotePeerCount,
    &Report::txInternalErrorCount,
    &Report::txDroppedCount,
    &Report::txFirmwareFreePacketCount,
    &Report::txMaxRetriesCount,
    &Report::txForceLifetimeExpiredCount,
    &Report::channelSequenceMismatchOn5GCount,
    &Report::channelSequenceMismatchOn2GCount,
    &Report::infraScanCount,
    &Report::infraAssocCount,
    &Report::infraDisassocCount,
};

constexpr Report::Histogram Report::* histograms[] = {
    &Report::txCCAHistogram,
    &Report::rxRSSIHistogram,
    &Report::rxFWDelayHistogram,
    &Report::rxIPCDelayHistogram,
    &Report::txConsecutiveErrorsHistogram,
    &Report::txPacketExpiryHistogram,
};

template <class T>
T growth(T present, T earlier) {
  // Compares before subtracting, so an unsigned type cannot wrap: 120 after 100 gives 20, but 3
  // after 100 gives 0.
  return present > earlier ? present - earlier : 0;
}

}  // namespace

void subtract(Report& report, const Report& earlier) {
  for (const auto counter : counters) {
    // The counter holds a value afterwards even if it had none. If only the earlier one is
    // missing, the whole present total counts as growth.
    report.*counter = growth((report.*counter).value_or(0), (earlier.*counter).value_or(0));
  }
  for (const auto histogram : histograms) {
    auto& bins = report.*histogram;
    const auto& earlierBins = earlier.*histogram;
    // The shorter histogram sets the limit, so no index runs past either one.
    for (std::size_t bin = 0; bin < std::min(bins.size(), earlierBins.size()); ++bin) {
      bins[bin].value = growth(bins[bin].value, earlierBins[bin].value);
    }
  }
}

}  // namespace peerlink::WiFiAwareDataSessionStatistics
