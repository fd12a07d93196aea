/*
 * Joins a simulated router that has a different network name on each band, and checks when the
 * agent offers the names of the other bands after a join on 6 GHz. The fixture puts the three
 * networks on the air; joinSix makes the join and reads the candidates from the dialog, answer
 * acts on that dialog and lets time pass, and events reads back what was stored for reporting. A
 * derived fixture repeats the join as the setup user and expects a metric in place of the dialog.
 * The bucketing of setup durations is checked separately.
 */
#include "testing/JoinScenario.h"
#include "zevovaze/Joining/SetupMetrics.h"

namespace zevovaze {
namespace {

using wavepanes::RdLimitedNetworkOptionDialog;

/// One router has a network of its own name on each band.
class LimitedNetworkOption : public testing::Test, protected JoinScenario {
 protected:
  explicit LimitedNetworkOption(const AgentSetup& setup = {}) : JoinScenario{1, setup} {}

  Network band(std::string ssid, std::uint8_t channel, bool is6GHz = false) {
    return put({.ssid = std::move(ssid),
                .channel = channel,
                .password = "password",
                .security = RadioSecurity::wpa3Personal,
                .is6GHz = is6GHz,
                .device = "router"});
  }
  void offerAllBands() {
    node.configure("system.json", {{"FeatureFlags", Dictionary{{"LegacySSIDTransition", true}}}});
  }
  /// Joins on 6 GHz, and returns the names on offer.
  std::vector<std::string> joinSix() {
    EXPECT_EQ(node.join(six), std::nullopt);
    std::vector<std::string> names;
    if (const auto* option = node.presenter.displayed<RdLimitedNetworkOptionDialog>()) {
      for (const auto& candidate : option->candidates) names.push_back(candidate.displayName);
    }
    return names;
  }
  void answer(Action action) {
    node.presenter.perform(std::move(action));
    // The time covers the join that an accepted offer starts, and a second attempt if the first
    // name fails.
    simulation.runFor(20s);
  }
  std::vector<Dictionary> events(std::string_view name) {
    std::vector<Dictionary> payloads;
    for (auto& event : node.asUser([] { return eventSink::storedEvents("zevovaze"); })) {
      if (event.name == name) payloads.push_back(std::move(event.payload));
    }
    return payloads;
  }

  // The initialisers call band, which works because the JoinScenario base is constructed before
  // these members.
  Network two = band("Two", 1), five = band("Five", 40), six = band("Six", 37, true);
};

TEST_F(LimitedNetworkOption, IsOfferedAtTheFirstJoinOnlyUntilTheNetworkIsRemoved) {
  // Without the feature flag that offerAllBands sets, the 2.4 GHz name "Two" is left out.
  EXPECT_THAT(joinSix(), testing::ElementsAre("Five"));
  answer({});
  EXPECT_EQ(node.joinedSSID(), "Six");
  EXPECT_THAT(events("morvanesys.wifi.6eNotification"),
              testing::ElementsAre(Dictionary{{"UserAction", "dismissed"}, {"BannerType", "limitednetworkjoin"}}));
  EXPECT_THAT(joinSix(), testing::IsEmpty());

  // With its profile gone, the next join of "Six" counts as a first one again.
  node.client.ask<&UIProxyRequests::removeCloudWiFiProfile>(ssidOf("Six"));
  offerAllBands();
  EXPECT_THAT(joinSix(), testing::ElementsAre("Five", "Two"));
  answer(accept());
  EXPECT_EQ(node.joinedSSID(), "Five");
  EXPECT_EQ(known("Two"), nullptr) << "The first success is the last join";
}

TEST_F(LimitedNetworkOption, GoesOnToTheNextBandAfterAFailure) {
  offerAllBands();
  five.deniesAssociation = true;
  // The changed copy has no effect on the air until it is put there again.
  node.radio().putNetwork(five);
  joinSix();
  answer(accept());
  EXPECT_EQ(node.joinedSSID(), "Two");
}

TEST_F(LimitedNetworkOption, CountsAsDeclinedWhenNobodyPresentsIt) {
  node.presenter.disconnect();
  joinSix();
  EXPECT_EQ(node.joinedSSID(), "Six");
  EXPECT_EQ(events("morvanesys.wifi.6eNotification").size(), 1U);
}

TEST_F(LimitedNetworkOption, ReplacesNoDialogOfAPendingJoin) {
  const auto network = node.client.find("Six").network.value();
  // This join stays open at its password dialog while the daemon joins "Six", which would
  // otherwise bring up an offer.
  const auto join = node.client.join(rowOf(attic()));
  node.presenter.awaitDialog<wavepanes::RdJoinDialog>();
  withDaemon([&](RdWiFiClient& wifi) {
    wifi.associate({.network = network, .authentication = authentication::Personal{passwordOf("password")}}, {});
  });
  simulation.runFor(20s);
  EXPECT_EQ(node.joinedSSID(), "Six");
  node.presenter.perform(accept(typed(atticPassword)));
  EXPECT_EQ(node.client.await(join), std::nullopt);
}

struct LimitedNetworkInSetup : LimitedNetworkOption {
  LimitedNetworkInSetup() : LimitedNetworkOption{{.environment = {{"USER", "morvane-setup"}}}} {}
};

TEST_F(LimitedNetworkInSetup, IsReportedAndNotOffered) {
  node.join(five);
  EXPECT_THAT(joinSix(), testing::IsEmpty());
  EXPECT_THAT(events("morvanesys.wifi.setup"),
              testing::ElementsAre(Dictionary{{"infraBand", "6"}, {"isSplitSSID", true}, {"suppressedBanner", true}}));
}

TEST(SetupMetrics, DurationsAreRoundedUpIntoBuckets) {
  // A negative duration has no bucket. Below a minute the fraction is dropped, so 59.9 gives 59.
  // From there on a limit belongs to the next bucket: 299 gives 300, but 300 gives 600.
  const std::pair<double, std::optional<std::uint64_t>> rows[] = {
      {-0.5, std::nullopt}, {59.9, 59}, {60, 120}, {299, 300}, {300, 600}, {899, 900}, {900, 1800}, {1800, 3600}};
  for (const auto& [seconds, bucket] : rows) EXPECT_EQ(setupMetrics::numberWithDuration(seconds), bucket) << seconds;
}

}  // namespace
}  // namespace zevovaze
