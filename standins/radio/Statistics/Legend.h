#pragma once

#include "standins/radio/Statistics/Catalogue.h"

namespace standins::radio {

/// A channel's identifier is its position in the catalogue, counted from 1.
inline constexpr std::uint64_t firstChannelID = 1;

/// Returns the property list that describes those items of the catalogue for which `isWanted` holds.
std::string legendText(const std::function<bool(const LegendItem&)>& isWanted);

}  // namespace standins::radio
