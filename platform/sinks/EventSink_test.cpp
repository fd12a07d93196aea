/*
 * Checks which events get stored, and that neither a torn line nor a full file costs more than it
 * must. `testing::Bool()` runs each case twice, once for each value of the parameter.
 */
#include "platform/sinks/EventSink.h"

#include "testing/BothWorlds.h"

namespace platform::eventSink {
namespace {

using EventSinkTest = InBothWorlds;
INSTANTIATE_TEST_SUITE_P(, EventSinkTest, testing::Bool(), worldName);

TEST_P(EventSinkTest, StoresOnlyWhatIsAskedFor) {
  EXPECT_FALSE(send("wanted", {}));
  collect({"wanted"});
  // The newline inside the value must not split the record, as the file holds one record to a
  // line.
  EXPECT_TRUE(send("wanted", {{"name", "two\nlines"}}));
  EXPECT_FALSE(sendLazy("wanted", [] { return std::nullopt; }));
  // The builder throws, so the case fails if it is ever called for a name that nobody collects.
  EXPECT_FALSE(sendLazy("other", []() -> Dictionary { throw std::logic_error{"built for nobody"}; }));
  collect();
  EXPECT_TRUE(send("other", {{"count", 2}}));

  EXPECT_EQ(storedEvents("tester"),
            (std::vector<AnalyticsEvent>{{"wanted", {{"name", "two\nlines"}}}, {"other", {{"count", 2}}}}));
}

TEST_P(EventSinkTest, ATornLineCostsNoOtherRecord) {
  collect();
  for (const auto* name : {"first", "second"}) {
    Files::current().append(stateDirectory() / "analytics/tester.jsonl", asBytes(R"({"event":"to)"));
    EXPECT_TRUE(send(name, {}));
  }
  EXPECT_EQ(storedEvents("tester"), (std::vector<AnalyticsEvent>{{"first", {}}, {"second", {}}}));
}

TEST_P(EventSinkTest, AFullFileMakesRoom) {
  collect();
  const auto file = stateDirectory() / "analytics/tester.jsonl";
  // The file is exactly 8,388,608 bytes long and ends with a whole line, so the next event has to
  // start a new file.
  Files::current().replace(file, ByteString(8 << 20, '\n'));
  EXPECT_TRUE(send("event", {}));
  EXPECT_LT(Files::current().status(file)->size, 100);
  EXPECT_EQ(Files::current().status(file.string() + ".old")->size, 8 << 20);

  // The text alone takes up the whole limit, so the line around it is too long.
  EXPECT_FALSE(send("event", {{"text", std::string(8 << 20, 'x')}}));
  EXPECT_EQ(storedEvents("tester").size(), 1);
}

}  // namespace
}  // namespace platform::eventSink
