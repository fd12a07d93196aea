/*
 * Checks the percentile lookup against a sample distribution, first on the descriptor itself and
 * then through a client's request to a running node. The fixture installs the sample before each
 * test, so a test may damage or remove the file without harm to the next.
 */
#include "radiostatd/Percentiles/DistributionStore.h"

#include <cmath>
#include <fstream>

#include "testing/AnalyticsNode.h"
#include "testing/BothWorlds.h"

namespace radiostatd {
namespace {

using Descriptor = NWActivityDistributionStoreDescriptor;

// The sample keeps its own file name, which must therefore fit the pattern that `withGroup` looks
// for.
Path installedDistribution() { return Descriptor::directory() / Path{SAMPLE_DISTRIBUTION}.filename(); }

void installDistribution() {
  std::ifstream built{SAMPLE_DISTRIBUTION, std::ios::binary};
  Files::current().replace(installedDistribution(), ByteString(std::istreambuf_iterator<char>{built}, {}));
}

struct PercentilesTest : testing::Test, TestMachine {
  // The base classes are constructed before this body runs, so the machine exists by the time the
  // file is installed.
  PercentilesTest() : TestMachine{true} { installDistribution(); }

  static Outcome<Dictionary> percentilesOf(const Dictionary& statistics) {
    return Descriptor::withGroup(0).value().findInterpolatedPercentileFromWiFiStats(statistics);
  }

  const Path file = installedDistribution();
};

// The expected values fit an even fall of 12 dB over nine rows, or 4/3 dB a row. The value -31
// lies between -30 and -31.33, a quarter of a row above the 98th percentile, hence 98.25. The
// first and last cases hold the ends of the range.
TEST_F(PercentilesTest, InterpolatesBetweenRows) {
  // The sample falls from -30 dBm at the 99th percentile to -42 dBm at the 90th.
  const std::pair<Value, double> cases[] = {{-10, 99}, {-30, 99}, {-31.0, 98.25}, {-36, 94.5}, {-58, 50}, {-85, 1}};
  for (const auto& [rssi, percentile] : cases) {
    EXPECT_NEAR(percentilesOf({{"rssi", rssi}}).result.value()["rssi"].as<double>().value(), percentile, 1e-9);
  }
}

// The value -86 is below the last row, a NaN compares false with each quantile, and a text holds
// no number. The name with the quotation mark is only looked up among the columns, and matches
// none. The one result keeps the capitals of its name, although its column was sought in lower
// case.
TEST_F(PercentilesTest, LeavesOutWhatItCannotPlace) {
  const auto outcome = percentilesOf({{"rssi", -86},
                                      {"snr", std::nan("")},
                                      {"cca", "high"},
                                      {"unknown", 5},
                                      {"rssi\" FROM about --", 5},
                                      {"txPhyRate", 300}});
  EXPECT_FALSE(outcome.error);
  EXPECT_EQ(outcome.result, (Dictionary{{"txPhyRate", 50.0}}));
}

TEST_F(PercentilesTest, ReadsADatabaseThatWasWrittenWithAWriteAheadLog) {
  auto image = Files::current().read(file).value();
  image[18] = image[19] = 2;  // As "PRAGMA journal_mode = WAL" leaves the header.
  Files::current().replace(file, image);
  EXPECT_EQ(percentilesOf({{"rssi", -58}}).result, (Dictionary{{"rssi", 50.0}}));
}

// Both contents leave the file's name as it was, so `withGroup` still finds a descriptor and the
// error comes from reading the table.
TEST_F(PercentilesTest, ADamagedOrMissingTableIsAnError) {
  EXPECT_FALSE(Descriptor::withGroup(1));
  for (const auto* content : {"", "This is no database, but it is long enough to be taken for the start of one."}) {
    Files::current().replace(file, asBytes(content));
    EXPECT_EQ(percentilesOf({{"rssi", -50}}).error, RSError{ErrorCode::sqliteNotOK});
  }
  Files::current().remove(file);
  EXPECT_FALSE(Descriptor::withGroup(0));
}

TEST(PercentileRequest, IsAnsweredFromTheInstalledTable) {
  Simulation simulation;
  AnalyticsNode node{simulation};
  node.administer(installDistribution);
  node.program.ask(&Client::registerMessageGroup, GroupType::networkActivity);

  const Dictionary statistics{{"rssi", -58}, {"unknown", 5}};
  const auto [percentiles, error] = node.program.ask(&Client::convertWiFiStatsIntoPercentile, statistics, 0);
  EXPECT_FALSE(error);
  EXPECT_EQ(percentiles, (Dictionary{{"rssi", 50.0}}));
  EXPECT_EQ(node.program.ask(&Client::convertWiFiStatsIntoPercentile, statistics, 1).error, ErrorCode::internalError);
}

}  // namespace
}  // namespace radiostatd
