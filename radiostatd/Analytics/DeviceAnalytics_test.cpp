#include "radiostatd/Analytics/DeviceAnalytics.h"

#include <gmock/gmock.h>

#include "frameworks/radiostat/MessageForms.h"
#include "frameworks/radiostat/Templates.h"
#include "platform/queue/Simulation.h"
#include "radiostatd/Submission/MessageStore.h"

namespace radiostatd {
namespace {

using testing::ElementsAre;

struct RecordingProcessor : AnalyticsProcessor {
  void ageOutAnalytics(TimeInterval) override { ++passes; }
  void processRSMessageMetric(std::string_view name, const Value& data) override { metrics.set(name, data); }
  void processDatapathMetricStream(ByteView data, std::optional<Date> date) override {
    samples.emplace_back(copyOf(data), date);
  }
  void performPruneBasedOnStoreSizeAndSave() override {}
  Value summarizeAnalyticsForNetwork(std::string_view, std::uint64_t) override { return {}; }

  int passes = 0;
  Dictionary metrics;
  std::vector<std::pair<ByteString, std::optional<Date>>> samples;
};

class MessageFiles : public testing::Test {
 protected:
  void put(const std::string& name, std::string_view text) {
    Files::current().replace(directory / name, asBytes(text));
  }

  Simulation simulation;
  const Path directory = "/tmp/radiostat";
  UsageLedger usage;
  RecordingProcessor processor;
  DeviceAnalytics analytics{usage, directory, &processor};
};

TEST_F(MessageFiles, AreConsumedButNeverReachOutOfTheirDirectory) {
  auto sample = makeMessage("NWA");
  sample.set("NWA_apProfile", "home");
  put("sample.rsm", asText(archiveOf(sample)));
  put("radiostat_2001-01-01-000102500.json", R"({"RS_DEVICE_ANALYTICS_DATAPATH_METRIC_STREAM": "sample.rsm"})");
  put("roam.json", R"({"roam": [1, 2]})");
  put("two.json", R"({"a": 1, "b": 2})");
  put("list.json", "[]");
  put("folder/victim.rsm", asText(archiveOf(sample)));
  put("escape.json", R"({"RS_DEVICE_ANALYTICS_DATAPATH_METRIC_STREAM": "folder/victim.rsm"})");

  analytics.processMessageFiles(DeviceAnalytics::Pace::immediately);
  EXPECT_EQ(processor.metrics, (Dictionary{{"roam", Array{1, 2}}}));
  EXPECT_THAT(processor.samples, ElementsAre(std::pair{metricData(sample), std::optional{Date{62.5}}}));
  EXPECT_THAT(Files::current().list(directory), ElementsAre("folder", "list.json"));
  EXPECT_THAT(Files::current().list(directory / "folder"), ElementsAre("victim.rsm"));
}

TEST_F(MessageFiles, WaitForADayOrUntilThereAreFifty) {
  const auto passesAfterAttempt = [&] {
    analytics.processMessageFiles(DeviceAnalytics::Pace::throttled);
    return processor.passes;
  };
  EXPECT_EQ(passesAfterAttempt(), 1);
  simulation.runFor(23h);
  for (auto number = 0; number < 49; ++number) put(fmt::format("{}.json", number), "{}");
  EXPECT_EQ(passesAfterAttempt(), 1);
  put("last.json", "{}");
  EXPECT_EQ(passesAfterAttempt(), 2);
  simulation.runFor(61min);
  EXPECT_EQ(passesAfterAttempt(), 3);
}

}  // namespace
}  // namespace radiostatd
