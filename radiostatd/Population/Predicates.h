#pragma once

#include <span>

#include "radiostatd/Driver/RSMorvane80211.h"

namespace radiostatd {

/// Selects groups and subgroups of the driver's legend.
struct Predicate {
  enum Flags : unsigned {
    mutates = 1 << 0,  ///< More channels may appear later, so every rescan asks again.
    rare = 1 << 1,     ///< It often matches nothing.
  };

  LegendQuery::Pattern group;
  LegendQuery::Pattern subgroup;
  unsigned flags = 0;

  /// Gives "G: <four group texts> g: <four subgroup texts>", which names it in usage counters and in a cache file.
  std::string description() const;
};

/// Only the channels that one of these selects are ever sampled, in this order.
std::span<const Predicate> predicates();

}  // namespace radiostatd
