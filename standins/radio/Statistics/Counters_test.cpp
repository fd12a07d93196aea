/*
 * Checks from a client's side what the statistics channels report. The fixture asks the radio for
 * the part of the legend that matches a group and subgroup, turns the reply into channels, and
 * reads samples of them through a subscription. Time passes in the simulation, so a test can
 * compare counted durations exactly.
 */
#include <gmock/gmock.h>

#include "platform/countertap/Legend.h"
#include "platform/countertap/Subscription.h"
#include "platform/queue/Simulation.h"
#include "platform/value/PropertyList.h"
#include "standins/radio/Base/Writer.h"
#include "testing/Hex.h"
#include "testing/RadioHost.h"

namespace standins::radio {
namespace {

using namespace drvbus;

struct CountersTest : testing::Test {
  static Service controller() { return Registry::current().matchingServices({classes::controller}).at(0); }

  /// Returns none if the radio refuses the query.
  std::optional<std::vector<countertap::Channel>> channels(std::string_view group, std::string_view subgroup) {
    // An empty text sets no condition, so a query for "Commander" and "" returns the channels of
    // that group whatever their subgroup.
    morvane80211_ctp_legend_query_t query{};
    setFixedFieldText(query.group.is, group);
    setFixedFieldText(query.subgroup.is, subgroup);
    const auto answer = host.get(Role::infrastructure, Request::legendQuery, query);
    if (!answer) return std::nullopt;
    const auto items = parsePropertyList(asText(answer->reply).substr(0, answer->replyLength)).value();
    return countertap::channelsOfLegend(*items.get<Array>(), countertap::identityOf(controller()).value());
  }

  // Samples the channels of this name and returns their raw words. A simple channel gives one
  // word. A state channel gives two for each state: its microseconds and its entries.
  std::vector<std::uint64_t> words(std::string_view group, std::string_view subgroup, std::string_view name) {
    auto wanted = channels(group, subgroup).value();
    std::erase_if(wanted, [&](const auto& channel) { return channel.name != name; });
    auto samples = countertap::Subscription{wanted}.createSamples();
    return {samples.words().begin(), samples.words().end()};
  }

  Simulation simulation;
  RadioHost host{simulation, {.networks = {{"home", {2, 1, 1, 1, 1, 1}, 36}}}};
  Process::Scope scope{host.process};
};

TEST_F(CountersTest, RefusesWhatItCannotAnswerInFull) {
  EXPECT_FALSE(channels("", "")) << "the whole legend does not fit into a reply";
  EXPECT_THAT(channels("Logsnare", "").value(), testing::IsEmpty()) << "that group is the log pipe's";

  Connection connection;
  ASSERT_EQ(controller().open(statistics::connectionType, connection), 0);
  // The output has room for one 64-bit value by default, so a room of 7 bytes is one too few.
  const auto sample = [&](ByteView ids, std::size_t room = 8) {
    ByteString output(room);
    return connection.call(statistics::sampleSelector, ids, output).status;
  };
  const auto known = channels("Commander", "").value().at(0).id;
  EXPECT_EQ(sample(bytesOf(known)), 0);
  EXPECT_NE(sample(bytesOf(known), 7), 0);
  EXPECT_NE(sample(bytesOf(known).first(7)), 0);
  // Identifiers count from 1, so 0 names no channel, and 2^20 is expected to lie beyond the
  // catalogue.
  for (const auto unknown : {std::uint64_t{0}, std::uint64_t{1} << 20}) EXPECT_NE(sample(bytesOf(unknown)), 0);

  host.radio.unplug();
  host.radio.plugIn();
  EXPECT_EQ(sample(bytesOf(known)), kernel::noDevice) << "the connection belongs to the old run of the driver";
}

TEST_F(CountersTest, ReassociationCuresOnlyTheFaultThatSaysSo) {
  host.radio.join("home");
  // The fault without a cure must come first. The count never falls, so frames sent after a cure
  // would spoil the check for zero.
  for (const bool isCured : {false, true}) {
    host.radio.setFault("home", {.stalled = {AccessCategory::voice}, .isCuredByReassociation = isCured});
    EXPECT_EQ(host.set(Role::infrastructure, Request::reassociate, 0), 0);
    simulation.runFor(1s);
    EXPECT_EQ(words("Interface en0", "Data Packets", "VO Tx Packets").at(0) > 0, isCured);
  }
}

TEST_F(CountersTest, FennelCountsItsTimeOnTheAirAndItsFrames) {
  host.setLinkUp(Role::fennel);
  simulation.runFor(2s);
  const auto question = Writer{}.attribute(1, Writer{}.u32(0).bytes("03 5f6162 c00c 000c 01"_hex)).take();
  // `data_len` covers the question alone, which follows the fixed part of the request.
  auto request =
      copyOf(bytesOf(morvane80211_peer_service_request{.data_len = static_cast<std::uint16_t>(question.size())}));
  append(request, question);
  ASSERT_EQ(host.send(setCommand, Role::fennel, Request::fennelPeerServiceRequest, request), 0);
  simulation.runFor(5s);

  // One state lasted the 2 s before the request and the other the 5 s after it, and each was
  // entered once.
  EXPECT_THAT(words("Interface fennel0", "Manager Config", "Enabled State"),
              testing::ElementsAre(2'000'000, 1, 5'000'000, 1));
  EXPECT_GE(words("Interface fennel0", "Data Packets", "Tx Packets").at(0), 5);
}

}  // namespace
}  // namespace standins::radio
