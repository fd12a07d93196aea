#include "PeerFabric/MorvaneDevice/InfrastructureLink.h"

#include "platform/queue/Condition.h"
#include "testing/DeviceTest.h"
#include "testing/Failures.h"

namespace peerlink {
namespace {

using Activity = sigbase::SgbActivity::Type;
using testing::ElementsAre, testing::IsEmpty;

class Infrastructure : public DeviceTest {
 protected:
  Infrastructure() { simulation.settle(); }

  std::set<Activity> activities() {
    simulation.settle();
    return manager.activities();
  }

  sigbase::SgbManager& manager = sigbase::SgbManager::current();
  InfrastructureLink& link = device->infrastructure();
};

TEST_F(Infrastructure, JoinsAndTellsOfNetworkAndPower) {
  std::optional<WiFiNetwork> network;
  std::vector<bool> powers;
  link.setNetworkChangeHandler([&](const auto& changed) {
    EXPECT_TRUE(p2pMain().isCurrent());
    network = changed;
  });
  link.setPowerChangeHandler([&](bool isOn) { powers.push_back(isOn); });

  EXPECT_THAT([&] { link.associate("elsewhere", {}); }, failsWith(Morvane80211Status::noNetworkFound));
  EXPECT_THAT([&] { link.associate("home", "guess"); }, failsWith(Morvane80211Status{platform::errors::accessDenied}));
  link.associate("home", "secret");
  simulation.settle();
  ASSERT_TRUE(network);
  EXPECT_EQ(network->ssid, "home");
  EXPECT_EQ(network->bssid, (WiFiAddress{{2, 0, 0, 0, 0, 1}}));
  EXPECT_EQ(network->channelInfo.number(), 52U);

  for (const bool isOn : {false, true}) {
    radio.setPower(isOn);
    simulation.settle();
  }
  EXPECT_THAT(powers, ElementsAre(false, true));
  link.removeNetworkChangeHandler();
  link.associate("cafe", {});
  simulation.settle();
  EXPECT_EQ(network, std::nullopt);
}

TEST_F(Infrastructure, LooksAtTheNetworkOnceForAllChangesThatComeMeanwhile) {
  std::vector<std::string> networks;
  link.setNetworkChangeHandler([&](const std::optional<WiFiNetwork>& network) {
    networks.push_back(network.value().ssid);
    if (networks.size() > 1) return;
    for (const auto* ssid : {"cafe", "home", "cafe", "home", "cafe"}) radio.join(ssid, "secret");
    platform::sleepFor(1s);
  });
  radio.join("home", "secret");
  simulation.runFor(2s);
  EXPECT_THAT(networks, ElementsAre("home", "cafe", "cafe"))
      << "the names and the addresses change by events of their own";
}

TEST_F(Infrastructure, KeepsAllOfAnSSID) {
  for (const auto& [bytes, text] : {std::pair{std::string(32, 'x'), std::string(32, 'x')}, {"caf\xE9", "café"}}) {
    radio.configure([ssid = bytes](auto& configuration) { configuration.networks = {{ssid, {2}, 1}}; });
    radio.join(bytes);
    EXPECT_EQ(link.currentNetwork().value().ssid, text);
  }
}

TEST_F(Infrastructure, ADriverThatIsBusyOnceDoesNotHideTheNetwork) {
  radio.join("cafe");
  for (const auto number : {Request::bssid, Request::ssid, Request::channel}) {
    radio.refuse({.number = number, .times = 1});
  }
  EXPECT_TRUE(link.currentNetwork());
}

TEST_F(Infrastructure, HoldsEachActivityOnce) {
  radio.join("cafe");
  for (const auto reason :
       {InfrastructureDisableReason::lowLatencyRequired, InfrastructureDisableReason::unspecified}) {
    link.disableInfrastructure(reason);
    link.setLinkRecoveryDisabled(true);
    link.setVidcastingOverInfrastructure(true);
  }
  EXPECT_THAT(activities(), ElementsAre(Activity::infrastructureDisabled, Activity::vidcastOverInfrastructure,
                                        Activity::linkRecoveryDisabled));
  EXPECT_EQ(manager.lastDisassociationReason(), sigbase::SgbDisassociationReason::lowLatency);
  EXPECT_EQ(link.currentNetwork(), std::nullopt);

  link.enableInfrastructure(InfrastructureDisableReason::lowLatencyRequired);
  link.setLinkRecoveryDisabled(false);
  link.setVidcastingOverInfrastructure(false);
  EXPECT_THAT(activities(), ElementsAre(Activity::infrastructureDisabled));  // The second reason still holds.
  const auto endSecondReason = [&] { link.enableInfrastructure(InfrastructureDisableReason::unspecified); };
  endSecondReason();
  EXPECT_THAT(activities(), IsEmpty());
  EXPECT_TRUE(link.currentNetwork());
  EXPECT_THAT(endSecondReason, failsWith(PeerlinkError::invalidRequest));
  EXPECT_THAT([&] { link.setLinkRecoveryDisabled(false); }, failsWith(PeerlinkError::invalidRequest));
}

TEST_F(Infrastructure, LogsAnActivityThatDoesNotBegin) {
  radio.join("cafe");
  manager.setReachable(false);
  link.disableInfrastructure(InfrastructureDisableReason::unspecified);
  link.setVidcastingOverInfrastructure(true);
  EXPECT_THAT(activities(), IsEmpty());
  EXPECT_TRUE(log.contains("Failed to stop infrastructure connectivity: "));
  EXPECT_TRUE(link.currentNetwork());
  EXPECT_NO_THROW(link.enableInfrastructure(InfrastructureDisableReason::unspecified));

  manager.setReachable(true);
  link.setVidcastingOverInfrastructure(true);
  EXPECT_THAT(activities(), ElementsAre(Activity::vidcastOverInfrastructure));
}

}  // namespace
}  // namespace peerlink
