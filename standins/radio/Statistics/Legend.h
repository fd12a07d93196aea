#pragma once

#include "standins/radio/Chip/RequestTable.h"
#include "standins/radio/Statistics/Catalogue.h"

namespace standins::radio {

/// A channel's identifier is its position in the catalogue, counted from 1.
inline constexpr std::uint64_t firstChannelID = 1;

/// Answers with the radio's items whose names match the query. It fails if they do not fit into the reply.
std::int32_t answerLegendQuery(Call& call);

/// Returns the whole legend of the log pipe, as a property list.
ByteString logPipeLegend();

}  // namespace standins::radio
