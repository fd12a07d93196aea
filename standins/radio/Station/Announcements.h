#pragma once

#include <span>
#include <vector>

#include "platform/drvbus/ScanRecords.h"
#include "standins/radio/Configuration/RadioConfiguration.h"

// These functions say what an access point tells stations that have not joined it.
namespace standins::radio {

drvbus::morvane80211_channel channelOf(const Network& network);

/// Returns the rates in units of 500 kbit/s, as the Supported Rates element counts them.
ByteView ratesOf(const Network& network);

/// Returns what the radio hears of an access point: a beacon or, if the scan named the network, a probe response. It
/// announces those of `neighbors` that are colocated with it.
drvbus::morvane80211_scan_result scanResultOf(const Network& network, std::span<const Network> neighbors,
                                              bool isProbed);

std::vector<ANQPElement> anqpElementsOf(const Network& network);

}  // namespace standins::radio
