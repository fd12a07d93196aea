/*
 * Places measured network statistics in a reference distribution that is kept as a SQLite file in
 * the resource directory. `withGroup` picks the file by its name alone, and the descriptor that it
 * returns reads the table anew at each request, so a damaged table shows only then. Each number is
 * compared with the column that bears its name in lower case, and what can be placed goes into the
 * result.
 */
#include "radiostatd/Percentiles/DistributionStore.h"

#include "platform/database/SQLiteTable.h"
#include "platform/system/Directories.h"
#include "platform/text/Unicode.h"

namespace radiostatd {
namespace {

constexpr std::size_t topPercentile = 99;
constexpr std::int64_t allActivitiesGroup = 0;

// The quantiles fall from the 99th percentile at index 0, so the first one that the value reaches
// is the nearest below it. With the rows 10, 8 and 4, the value 5 stops at index 2: percentile 97,
// plus (5 - 4) / (8 - 4), gives 97.25.
std::optional<double> percentileOf(double value, const std::vector<double>& quantiles) {
  const auto reached = std::ranges::find_if(quantiles, [&](double quantile) { return value >= quantile; });
  if (reached == quantiles.end()) return std::nullopt;
  const auto percentile = static_cast<double>(topPercentile - (reached - quantiles.begin()));
  // No row stands above the first one to interpolate towards, so whatever reaches it counts as 99.
  if (reached == quantiles.begin()) return percentile;
  return percentile + (value - *reached) / (*std::prev(reached) - *reached);
}

}  // namespace

Path NWActivityDistributionStoreDescriptor::directory() { return resourceDirectory() / "radiostat/resources"; }

std::optional<NWActivityDistributionStoreDescriptor> NWActivityDistributionStoreDescriptor::withGroup(
    std::int64_t analysisGroup) {
  logger.log("Initiating store descriptor for {}", analysisGroup);
  logger.log("NWActivityDistributionStoreDescriptor is running in LEGACY MODE");
  if (analysisGroup != allActivitiesGroup) {
    logger.logError("Unsupported Group {}", analysisGroup);
    return std::nullopt;
  }
  try {
    for (const auto& name : Files::current().list(directory())) {
      const auto base = name.substr(0, name.find('.'));
      if (!name.ends_with("sqlite") || !base.starts_with("NWActivity_") || !base.ends_with("cdf_allActivities"))
        continue;
      logger.log("Found file {}", base);
      // The file's name up to its first dot is also the name of the table in it.
      return NWActivityDistributionStoreDescriptor{name, base};
    }
  } catch (const FileError& error) {
    logger.logError("Found no files in {}", error.what());
  }
  logger.logError("Failed to find distribution");
  return std::nullopt;
}

Outcome<Dictionary> NWActivityDistributionStoreDescriptor::findInterpolatedPercentileFromWiFiStats(
    const Dictionary& statistics) const {
  const auto columns = readSQLiteTable(directory() / backingStore_, sqlTable_, topPercentile);
  if (!columns) return {.error = ErrorCode::sqliteNotOK};

  Dictionary percentiles;
  for (const auto& [name, value] : statistics) {
    const auto column = columns->find(lowercased(name.description()));
    if (column == columns->end()) {
      logger.logInfo("Parameter {} not found in file {} table {}", name, backingStore_, sqlTable_);
      continue;
    }
    const auto number = value.number<double>();
    if (const auto percentile = number ? percentileOf(*number, column->second) : std::nullopt) {
      percentiles.set(name, *percentile);
    }
  }
  return {.result = std::move(percentiles)};
}

}  // namespace radiostatd
