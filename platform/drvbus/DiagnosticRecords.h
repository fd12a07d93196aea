#pragma once

#include <array>
#include <cstdint>

namespace platform::drvbus {

/// Asks for the items of the statistics legend whose names match. The answer is a property list.
struct morvane80211_ctp_legend_query_t {
  /// Each pattern is a text with a closing zero. An empty one matches all names.
  struct Pattern {
    char beginsWith[48];
    char contains[48];
    char endsWith[48];
    char is[48];
  };

  std::uint32_t reserved;
  std::uint32_t replyLength;
  Pattern group;
  Pattern subgroup;
  std::array<std::uint8_t, 14'336> reply;
};
static_assert(sizeof(morvane80211_ctp_legend_query_t) == 14'728);

}  // namespace platform::drvbus
