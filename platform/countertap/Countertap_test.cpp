/*
 * Follows statistics from a driver's legend to readable values: legend items become channels,
 * channels lay out the words of a sample set, and a subscription fills those words. Scripted
 * services play the drivers, so a test can change their words or restart them between two samples.
 */
#include <gmock/gmock.h>

#include "platform/countertap/Subscription.h"
#include "platform/queue/Simulation.h"
#include "testing/ScriptedStatistics.h"

namespace platform::countertap {
namespace {

using ::testing::ElementsAre;
using ::testing::Field;

TEST(Legend, AMalformedItemOrChannelCostsOnlyItself) {
  const Simulation simulation;
  const auto item = [](Value group, Value info, Array channels) {
    return Dictionary{{"CountertapGroupName", group},
                      {"CountertapSubGroupName", "Counters"},
                      {"CountertapChannelInfo", info},
                      {"CountertapChannels", channels}};
  };
  // Both channels are well formed, so only a fault in the item around them can lose them.
  const Array lost{Array{9, "Lost"}, Array{10, "Lost"}};
  // In the first item only "Plain" has both a valid id and a text as its name. The second item
  // fails because it has a subgroup without a group, and the one with 129 states is one over the
  // limit.
  const Array legend{
      item("Chip", {}, {Array{1, "Plain"}, Array(1, 2), Array{-3, "Negative"}, Array{4, 4}, "text"}),
      item({}, {}, lost),
      item(7, {}, lost),
      item("Chip", Dictionary{{"Format", 4}}, lost),
      item("Chip", Dictionary{{"Format", 2}, {"States", Array(129, "On")}}, lost),
      item("Chip", Dictionary{{"Format", 3}, {"Buckets", Array{1, 2}}}, lost),
      "text",
      Dictionary{{"CountertapChannels", Array(1, Array{5, "Without a group"})}},
  };
  // The channel with id 5 survives because its item has neither group nor subgroup, which is
  // allowed.
  EXPECT_THAT(channelsOfLegend(legend, {}), ElementsAre(Field(&Channel::name, "Plain"), Field(&Channel::id, 5U)));
}

TEST(SampleSet, ScalesResidenciesAndCutsThem) {
  SampleSet samples{{{.format = Format::state, .unit = Unit::microseconds, .states = {"On", "Off"}},
                     {.format = Format::state, .unit = Unit::seconds, .states = {"On", "Off"}}}};
  // Each state takes two words, its residency and then its transitions. "On" of the first channel
  // has 1'999 microseconds, which are cut to 1 millisecond, and 1'999 of 7'996 in total is a
  // quarter.
  std::ranges::copy(std::vector<std::uint64_t>{1'999, 4, 5'997, 3, 2, 0, ~0ULL, 0}, samples.words().begin());
  const auto &fine = samples.channels()[0], &coarse = samples.channels()[1];
  EXPECT_EQ(fine.residencyInMilliseconds(0), 1U);
  EXPECT_EQ(fine.transitions(1), 3U);
  EXPECT_EQ(fine.dutyCycle(0), 0.25);
  EXPECT_EQ(fine.simpleValue(), 0);
  EXPECT_EQ(coarse.residencyInMilliseconds(0), 2'000U);
  // A thousand times this residency does not fit 64 bits, so the result stops at the largest
  // value.
  EXPECT_EQ(coarse.residencyInMilliseconds(1), ~0ULL);
}

TEST(Subscription, SamplesEachDriverInOneCallAndNeverPassesOverAFailure) {
  const Simulation simulation;
  ScriptedStatistics radio{"WLAN", "Radio"}, pipe{"LSPipe", "Pipe"};
  auto& level = radio.add({.name = "Level"}, {static_cast<std::uint64_t>(-50)});
  radio.add({.name = "Latency", .format = Format::histogram, .buckets = {{0, 9}, {10, 99}}}, {7, 8});
  pipe.add({.name = "Captures"}, {3});
  radio.start(100);
  pipe.start(101);
  auto channels = channelsOf(*radio.service);
  // The pipe's channel goes between the two of the radio. The samples below still list both radio
  // channels first, because a subscription groups by driver.
  channels.insert(channels.begin() + 1, channelsOf(*pipe.service).at(0));

  const Subscription subscription{channels};
  auto samples = subscription.createSamples();
  EXPECT_EQ(radio.sampleCalls, 1);
  EXPECT_EQ(samples.channels()[0].simpleValue(), -50);
  EXPECT_EQ(samples.channels()[1].hits(1), 8U);
  EXPECT_EQ(samples.channels()[2].simpleValue(), 3);

  // With no words for one channel the driver returns fewer bytes than the subscription expects.
  // The next update shows that the sample set stays usable after the failure.
  level.words = {};
  EXPECT_THROW(subscription.updateSamples(samples), Error) << "a short sample";
  level.words = {6};
  subscription.updateSamples(samples);
  EXPECT_EQ(samples.channels()[0].simpleValue(), 6);

  // The restart gives the driver a new identity, so neither the open connection nor a new
  // subscription to the old channels works.
  radio.start(102);
  EXPECT_THROW(subscription.updateSamples(samples), Error);
  EXPECT_THROW(Subscription{channels}, Error);
}

}  // namespace
}  // namespace platform::countertap
