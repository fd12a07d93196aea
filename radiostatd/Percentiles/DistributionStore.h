#pragma once

#include "platform/files/Files.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Tells where network-activity statistics stand in a reference distribution. The distribution is a SQLite table with
/// a column for each statistic, whose rows hold the values at the 99th, 98th, ... 1st percentile.
class NWActivityDistributionStoreDescriptor {
 public:
  /// /usr/share/morvane/radiostat/resources
  static Path directory();

  /// None unless a distribution of that analysis group is installed; only group 0 can have one.
  static std::optional<NWActivityDistributionStoreDescriptor> withGroup(std::int64_t analysisGroup);

  /// The percentile, from 1 to 99, of each number in `statistics`, under the same name. A statistic that the table
  /// lacks or that lies below all its rows is left out.
  Outcome<Dictionary> findInterpolatedPercentileFromWiFiStats(const Dictionary& statistics) const;

 private:
  NWActivityDistributionStoreDescriptor(std::string backingStore, std::string sqlTable)
      : backingStore_{std::move(backingStore)}, sqlTable_{std::move(sqlTable)} {}

  std::string backingStore_;
  std::string sqlTable_;
};

}  // namespace radiostatd
