/*
 * Gathers the frame counters of the radio's slices into one aggregate message and falls back on
 * the chip's own groups when no slice group was found. The run reads slices first and chip second,
 * because the second step depends on what the first has seen. It stops at the first required
 * subgroup that is missing. The flags it leaves behind go into the log message, and the failure is
 * then recorded in the population. Nothing here takes back what was written to the message before
 * the stop.
 */
#include "radiostatd/Population/Fills/Fill.h"
#include "radiostatd/Population/Fills/Population.h"

namespace radiostatd {
namespace {

constexpr Fill aggregateRx[] = {
    {"NWAAM_kRxDataErrors", "Rx Data Errors"},
    {"NWAAM_kRxFrames", "Rx Data Frames"},
    {"NWAAM_kRxRetryBitSet", "Rx Retry bit set"},
};

/// PLCP is the header of a frame on the air, and FCS its checksum.
constexpr Fill aggregateRxErrors[] = {
    {"NWAAM_kRxGoodPLCP", "Rx Good PLCP"},
    {"NWAAM_kRxBadPLCP", "Rx Bad PLCP"},
    {"NWAAM_kRxBadFCS", "Rx Bad FCS"},
    {"NWAAM_kRxCRCGlitch", "Rx CRC Glitch"},
    {"NWAAM_kRxBadOther", "Any Other Rx Errors", Fill::ifChannel},
};

constexpr Fill aggregateTx[] = {
    {"NWAAM_kTxFrames", "Tx Data Frames"},
    {"NWAAM_kTxRetransmission", "Tx Retransmissions"},
};

constexpr Fill aggregateMIB[] = {
    {"NWAAM_kdot11MultipleRetryCount", "MSDU successfully transmits >= 1 attempt"},
    {"NWAAM_kdot11RetryCount", "MSDU successfully transmits > 1 attempt"},
    {"NWAAM_kdot11RTSSuccessCount", "CTS Rxd in response to RTS"},
    {"NWAAM_kdot11RTSFailureCount", "CTS not Rxd in response to RTS"},
};

/// RA is a frame's receiver address.
constexpr Fill aggregateRxMAC[] = {
    {"NWAAM_kMACRxDataFrameMatchingRA", "Rx Data Frame matching RA"},
    {"NWAAM_kMACRxDataFrameOtherRA", "Rx Data Frame other RA"},
    {"NWAAM_kMACRxControlFrameMatchingRA", "Rx Control Frame matching RA"},
    {"NWAAM_kMACRxControlFrameOtherRA", "Rx Control Frame other RA"},
    {"NWAAM_kMACRxUnicastCTStoMAC", "Rx CTS to MAC"},
    {"NWAAM_kMACRxUnicastCTStoOther", "Rx CTS to Other"},
    {"NWAAM_kMACRxUnicastRTStoMAC", "Rx RTS to MAC"},
    {"NWAAM_kMACRxUnicastRTStoOther", "Rx RTS to Other"},
};

constexpr std::string_view txControlFrames = "Tx Control Frame Counters";
constexpr Fill aggregateRTS[] = {{"NWAAM_kCtlTxRTS", "Tx RTS"}};
constexpr Fill aggregateCTS[] = {{"NWAAM_kCtlTxCTS", "Tx CTS"}};

/// Sums the counters of the slices, or takes the chip's totals where the driver reports no slice.
struct Aggregation {
  // Both references are borrowed, so the message and the index must outlive the aggregation.
  Message& sums;
  const ChannelIndex& index;
  // Each flag starts false and holds the latest outcome for its subgroup. This one also decides
  // later whether the chip's totals are needed.
  bool hasRxCounters = false;
  bool hasRxErrorCounters = false;
  bool hasTxCounters = false;
  bool hasMIBCounters = false;
  bool hasRxMAC = false;
  bool hasTxCTS = false;
  bool hasTxRTS = false;

  /// A group may be absent, but one that lacks a subgroup ends the aggregation.
  bool add(const ChannelGroup& group, std::string_view subgroup, std::span<const Fill> rows) {
    // The check comes before any counter is touched, so a missing subgroup is logged and adds
    // nothing.
    if (!group.expect(subgroup)) return false;
    accumulate(sums, group, subgroup, rows);
    return true;
  }

  bool addFrameCounters(const ChannelGroup& group) {
    // The chain stops at the first failure and leaves the later flags as they were. If slice 0 is
    // complete and slice 1 lacks "Tx Counters", hasTxCounters turns false while hasMIBCounters
    // stays true from slice 0.
    return (hasRxCounters = add(group, "Rx Counters", aggregateRx)) &&
           (hasRxErrorCounters = add(group, "Rx Error Counters", aggregateRxErrors)) &&
           (hasTxCounters = add(group, "Tx Counters", aggregateTx)) &&
           (hasMIBCounters = add(group, "dot11 MIB Counters", aggregateMIB));
  }

  bool run() {
    for (std::size_t slice = 0; slice < sliceCount; ++slice) {
      const auto group = index.group(sliceName("Slice ", slice));
      if (group && !addFrameCounters(group)) return false;
    }
    for (std::size_t slice = 0; slice < sliceCount; ++slice) {
      const auto group = index.group(sliceName("Slice Frames: slice  ", slice));
      if (!group) continue;
      if (!add(group, txControlFrames, aggregateRTS)) return false;
      hasTxRTS = true;
    }

    const auto chip = index.group("Chip"), chipFrames = index.group("Chip Frames");
    // Asked without expect, so a missing subgroup is not logged here; it shows only in the result
    // at the end.
    hasTxCTS = chipFrames.subgroup(txControlFrames) != nullptr;
    if (hasTxCTS) fill(sums, chipFrames, txControlFrames, aggregateCTS);
    // Still false only if no slice group exists, since a slice without its Rx counters has already
    // returned. Only then is RTS taken from the chip as well.
    if (!hasRxCounters) {
      if (hasTxCTS) fill(sums, chipFrames, txControlFrames, aggregateRTS);
      hasTxRTS |= hasTxCTS;
      if (!addFrameCounters(chip)) return false;
    }
    hasRxMAC = add(chip, "Rx MAC Counters", aggregateRxMAC);
    // The other four flags need no test, as a failure of theirs has returned earlier.
    return hasRxMAC && hasTxCTS && hasTxRTS;
  }
};

}  // namespace

void populateNWActivityAggregateMetrics(Message& aggregate, Population& population) {
  Aggregation aggregation{aggregate, population.index};
  if (aggregation.run()) return;
  logger.logError(
      "hasRxCounters {:d} hasRxErrorCounters {:d} hasRxMAC {:d} hasTxCounters {:d} hasdot11 {:d} hasTxCTS {:d} "
      "hasTxRTS {:d}",
      aggregation.hasRxCounters, aggregation.hasRxErrorCounters, aggregation.hasRxMAC, aggregation.hasTxCounters,
      aggregation.hasMIBCounters, aggregation.hasTxCTS, aggregation.hasTxRTS);
  population.fail(ErrorCode::txRxFrameCountersMissing);
}

}  // namespace radiostatd
