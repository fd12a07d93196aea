#pragma once

#include "platform/value/Value.h"

namespace peerlink::FennelStatistics {

/// A histogram as clients get it: bounds and value of each bin, with the widths that the driver gives them.
template <class Bin, std::size_t count, class Number>
platform::Array binDictionaries(const std::array<Bin, count>& bins, Number Bin::* value) {
  platform::Array dictionaries;
  for (const auto& bin : bins) {
    dictionaries.emplace_back(platform::Dictionary{
        {"FENNEL_STATS_HISTOGRAM_BIN_START", bin.binStart},
        {"FENNEL_STATS_HISTOGRAM_BIN_END", bin.binEnd},
        {"FENNEL_STATS_HISTOGRAM_BIN_VALUE", bin.*value},
    });
  }
  return dictionaries;
}

}  // namespace peerlink::FennelStatistics
