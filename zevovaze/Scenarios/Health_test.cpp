/*
 * Tests what the agent tells its clients about the health of the joined network, and what it
 * records as metrics. A test joins a simulated network, lets simulated time pass, then compares
 * the lists pushed to the client or returned by a query. Further tests cover user defaults and
 * assets that change the checks, the diagnostics report and the debug logging switch.
 */
#include <gmock/gmock.h>

#include "platform/sinks/Sink.h"
#include "platform/value/JSON.h"
#include "testing/AgentNode.h"
#include "testing/RadioAsset.h"

namespace zevovaze {
namespace {

struct HealthTest : testing::Test {
  // Keeps the order of the items, so callers can compare urgency, and checks the content of each
  // item on the way.
  static std::vector<IssueType> typesOf(const RecommendationItems& items) {
    std::vector<IssueType> types;
    for (const auto& item : items) {
      EXPECT_FALSE(item.title.empty() || item.description.empty() || item.recommendation.empty());
      // Works in both directions: a missing link fails for other issues, and a present one fails
      // for `noInternet`.
      EXPECT_EQ(item.externalLink.has_value(), item.issueType != IssueType::noInternet);
      types.push_back(item.issueType);
    }
    return types;
  }

  static std::vector<IssueType> query(AgentNode& node) {
    // Drops the error in element 0, so a test that cares about failure has to ask for itself.
    return typesOf(std::get<1>(node.client.ask<&UIProxyRequests::queryDiagnostics>()));
  }

  static std::vector<Dictionary> metrics(AgentNode& node) {
    return node.administer([] { return sinks::telem.records("radiantd"); });
  }

  Simulation simulation;
};

TEST_F(HealthTest, FindingsReachTheClientsInOrderOfUrgencyAndFollowTheNetwork) {
  using enum IssueType;
  // Each oddity is there to cause a finding: no password, a common name, only 11b rates and,
  // without DHCP, no internet.
  const Network poor{
      .ssid = "default", .bssid = {2, 0, 0, 0, 0, 9}, .channel = 1, .hasOnly11bRates = true, .hasDHCP = false};
  AgentNode node{simulation, {.networks = {poor, attic()}}};
  ASSERT_EQ(node.join(poor), std::nullopt);
  EXPECT_THAT(typesOf(node.client.diagnostics.back()),
              testing::ElementsAre(noSecurity, commonNetworkName, rates80211b));
  // Lack of internet is not among the findings right after the join; it takes time to show. Though
  // found last, it must then come first.
  simulation.runFor(25s);
  EXPECT_THAT(typesOf(node.client.diagnostics.back()),
              testing::ElementsAre(noInternet, noSecurity, commonNetworkName, rates80211b));

  EXPECT_EQ(query(node).size(), 4);
  simulation.settle();
  // One record is expected, although the findings were pushed more than once and also queried.
  ASSERT_EQ(metrics(node).size(), 1);
  const auto metric = parseJSON(asText(metrics(node)[0]["metric"]["Data"].as<ByteString>().value())).value();
  EXPECT_EQ(metric["eventType"], 1);
  EXPECT_EQ(metric["healthIssues"], 1 | 8 | 16 | 32);

  // Leaving must push an empty list, or clients would go on showing the findings of the old
  // network.
  node.radio().leave();
  simulation.settle();
  EXPECT_THAT(node.client.diagnostics.back(), testing::IsEmpty());
  EXPECT_THAT(query(node), testing::IsEmpty());
  ASSERT_EQ(node.join(attic()), std::nullopt);
  EXPECT_THAT(node.client.diagnostics.back(), testing::IsEmpty());
}

TEST_F(HealthTest, ACheckThatHasFailedIsNoSignOfHealth) {
  AgentNode node{simulation};
  ASSERT_EQ(node.join(cafe()), std::nullopt);
  node.radio().refuse({});  // The radio daemon still shows the link that the check does not find.
  node.radio().leave();
  node.startAgent();
  // The query has to return an error here, since an empty list without one would look like a
  // healthy network.
  EXPECT_NE(std::get<0>(node.client.ask<&UIProxyRequests::queryDiagnostics>()), std::nullopt);

  node.radio().stopRefusing();
  simulation.runFor(1s);
  EXPECT_EQ(std::get<0>(node.client.ask<&UIProxyRequests::queryDiagnostics>()), std::nullopt);
}

TEST_F(HealthTest, WhatTheUserDoesWithARecommendationIsReported) {
  using Kind = wavepanes::Action::Kind;
  AgentNode node{simulation};
  ASSERT_EQ(node.join(cafe()), std::nullopt);
  const auto item = node.client.diagnostics.back().at(0);
  ASSERT_EQ(item.issueType, IssueType::noSecurity);
  EXPECT_EQ(node.client.ask<&UIProxyRequests::displayWiFiRecommendationItem>(std::optional{item}), std::nullopt);
  EXPECT_TRUE(node.presenter.awaitDialog<wavepanes::RdAssistantDialog>().items == RecommendationItems{item});
  // Three actions follow, but only two records are expected below, so one of the actions goes
  // unreported.
  for (const auto kind : {Kind::displayItem, Kind::selectLink, Kind::accept})
    node.presenter.perform({.kind = kind, .issueType = item.issueType});
  simulation.settle();

  std::vector<Value> eventTypes;
  for (const auto& record : metrics(node)) {
    const auto metric = parseJSON(asText(record["metric"]["Data"].as<ByteString>().value())).value();
    EXPECT_EQ(metric["healthIssues"], 8);
    eventTypes.push_back(metric["eventType"]);
  }
  EXPECT_THAT(eventTypes, testing::ElementsAre(2, 3));
}

TEST_F(HealthTest, AForcedIssueIsListedOnceAndNeverReported) {
  using enum IssueType;
  // The defaults are set before the node exists, so its agent starts with them.
  AgentSetup setup;
  for (const std::string issue : {"no_internet", "wep_security", "wpa_security", "no_security", "11b_rates",
                                  "common_network_name", "hidden_network"}) {
    setup.userDefaults.set("morvanesys.wifi_health." + issue, true);
  }
  AgentNode node{simulation, setup};
  ASSERT_EQ(node.join(cafe()), std::nullopt);
  EXPECT_THAT(query(node), testing::ElementsAre(noInternet, noSecurity, wepSecurity, wpaSecurity, hiddenNetwork,
                                                commonNetworkName, rates80211b));
  simulation.settle();
  EXPECT_THAT(metrics(node), testing::IsEmpty());

  node.setUserDefault("morvanesys.wifi_health.user_notifications", true);
  EXPECT_THAT(query(node), testing::IsEmpty());
}

TEST_F(HealthTest, TheNewestInstalledAssetCanSwitchTheChecksOffForThisBuild) {
  // The machine runs build 7B2. In the first row the newer asset names it, so checks are off. In
  // the second only the older one does, which no longer counts. In the third the newer asset is
  // not installed, so the older one decides.
  const struct {
    Array older, newer;
    bool isNewerInstalled, isChecked;
  } rows[] = {
      {{}, {"7A1", "7B2"}, true, false},
      {{"7B2"}, {"7A1"}, true, true},
      {{"7B2"}, {}, false, false},
  };
  for (const auto& row : rows) {
    AgentNode node{simulation};
    node.administer([&] {
      const Dictionary version{{"BuildVersion", "7B2"}};
      Files::current().replace(resourceDirectory() / "SystemVersion.plist", asBytes(*propertyListText(version)));
      installRadioAsset(9, row.older);
      // Compared as text, 10 would sort before 9, and the wrong asset would win.
      installRadioAsset(10, row.newer, row.isNewerInstalled);
    });
    ASSERT_EQ(node.join(cafe()), std::nullopt);
    EXPECT_EQ(!node.client.diagnostics.empty(), row.isChecked);
  }
}

TEST_F(HealthTest, AReportIsPrivateAndNeverReplacesAFile) {
  AgentNode node{simulation};
  std::vector<std::string> urls;
  for (int count = 0; count < 2; ++count) {
    const auto [error, url] = node.client.ask<&UIProxyRequests::createDiagnosticsReport>();
    ASSERT_EQ(error, std::nullopt);
    urls.push_back(url.value());
    const auto status =
        node.administer([&] { return Files::current().status(urls.back().substr(std::strlen("file://"))); });
    EXPECT_EQ(status.value().mode, Files::privateFile);
  }
  EXPECT_THAT(urls[0], testing::MatchesRegex("file:///var/tmp/WiFiDiagnostics_[-0-9T]+Z[.]json[.]gz"));
  // The second report has the same time stamp, so its name gets a suffix before the extensions:
  // `...Z.json.gz` is followed by `...Z-2.json.gz`.
  EXPECT_EQ(urls[1], urls[0].substr(0, urls[0].find('.')) + "-2.json.gz");
}

TEST_F(HealthTest, TheDebugLevelOutlastsTheAgent) {
  AgentNode node{simulation};
  // Turning it off comes second, so that false has to replace a stored true and cannot pass as a
  // mere default.
  for (const bool isEnabled : {true, false}) {
    EXPECT_EQ(node.client.ask<&UIProxyRequests::setWiFiDebugLoggingEnabled>(isEnabled), std::nullopt);
    node.startAgent();
    EXPECT_EQ(std::get<1>(node.client.ask<&UIProxyRequests::queryWiFiDebugLoggingEnabled>()), isEnabled);
  }
}

}  // namespace
}  // namespace zevovaze
