/*
 * Holds the figures for the link of one data session as plain values: counters, histograms and a
 * few facts about the radio's surroundings. A report travels as one flat record, and two reports
 * are equal only if every field is. Both structs are described to Boost.Describe, so generic code
 * can walk their fields by name.
 */
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "frameworks/hopkit/WiFiMACAddress.h"

namespace hopkit {

// One bar of a histogram: `value` belongs to the range from `binStart` to `binEnd`. Nothing here
// enforces that the start lies below the end or that neighbouring bins meet.
struct WiFiAwareDataSessionStatisticsHistogramBin {
  double binStart = 0;
  double binEnd = 0;
  double value = 0;

  // The doubles are compared exactly, so a bin that holds a NaN is unequal even to itself.
  bool operator==(const WiFiAwareDataSessionStatisticsHistogramBin&) const = default;
};
BOOST_DESCRIBE_STRUCT(WiFiAwareDataSessionStatisticsHistogramBin, (), (binStart, binEnd, value))

/// The statistics of the link to the peer of a data session. A number is absent if the driver does not keep it.
struct WiFiAwareDataSessionStatisticsReport {
  using Number = std::optional<std::uint64_t>;
  using Histogram = std::vector<WiFiAwareDataSessionStatisticsHistogramBin>;

  WiFiMACAddress peerAddress;
  Number infrastructureChannel;
  // A histogram has no absent state of its own: without bins it is an empty vector, whereas a
  // `Number` tells none from 0.
  Histogram txCCAHistogram;
  Histogram rxRSSIHistogram;
  Number preferred2GChannelsCount;
  Number preferred5GChannelsCount;
  Number dfsChannelsCount;
  Number csaCount;
  Number quietIECount;
  Number txErrorCount;
  Number packetsOn2GCount;
  Number packetsNAVOn2GCount;
  Number packetsHOFOn2GCount;
  Number packetsOn5GCount;
  Number packetsOverridenOn5GCount;
  // None is a third state here, so test for presence before reading the flag as false.
  std::optional<bool> infraRelayOperationStatus;
  Number infraRelayRequestersCount;
  Number txExpiredCount;
  Number txNoACKCount;
  Number txFailedCount;
  Number txNoResourcesCount;
  Number txIOErrorCount;
  Number txMemoryErrorCount;
  Number txChipModeErrorCount;
  Number txNoRemotePeerCount;
  Number txInternalErrorCount;
  Number txDroppedCount;
  Number txFirmwareFreePacketCount;
  Number txMaxRetriesCount;
  Number txForceLifetimeExpiredCount;
  Number channelSequenceMismatchOn5GCount;
  Number channelSequenceMismatchOn2GCount;
  Number infraScanCount;
  Number infraAssocCount;
  Number infraDisassocCount;
  std::string countryCode;
  Histogram txConsecutiveErrorsHistogram;
  Histogram rxFWDelayHistogram;
  Histogram rxIPCDelayHistogram;
  Histogram txPacketExpiryHistogram;

  bool operator==(const WiFiAwareDataSessionStatisticsReport&) const = default;
};
// A field added above must be named here too: `==` picks it up by itself, but code that walks the
// description would pass over it.
BOOST_DESCRIBE_STRUCT(WiFiAwareDataSessionStatisticsReport, (),
                      (peerAddress, infrastructureChannel, txCCAHistogram, rxRSSIHistogram, preferred2GChannelsCount,
                       preferred5GChannelsCount, dfsChannelsCount, csaCount, quietIECount, txErrorCount,
                       packetsOn2GCount, packetsNAVOn2GCount, packetsHOFOn2GCount, packetsOn5GCount,
                       packetsOverridenOn5GCount, infraRelayOperationStatus, infraRelayRequestersCount, txExpiredCount,
                       txNoACKCount, txFailedCount, txNoResourcesCount, txIOErrorCount, txMemoryErrorCount,
                       txChipModeErrorCount, txNoRemotePeerCount, txInternalErrorCount, txDroppedCount,
                       txFirmwareFreePacketCount, txMaxRetriesCount, txForceLifetimeExpiredCount,
                       channelSequenceMismatchOn5GCount, channelSequenceMismatchOn2GCount, infraScanCount,
                       infraAssocCount, infraDisassocCount, countryCode, txConsecutiveErrorsHistogram,
                       rxFWDelayHistogram, rxIPCDelayHistogram, txPacketExpiryHistogram))

}  // namespace hopkit
