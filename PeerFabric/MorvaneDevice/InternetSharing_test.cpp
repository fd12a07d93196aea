#include "PeerFabric/MorvaneDevice/InternetSharing.h"

#include "PeerFabric/MorvaneDevice/InfrastructureLink.h"
#include "platform/net/NetworkConfiguration.h"
#include "platform/sharing/SharingBroker.h"
#include "testing/DeviceTest.h"

namespace peerlink {
namespace {

namespace net = platform::net;
using platform::Dictionary, platform::SharingBroker;
using testing::ElementsAre, testing::IsEmpty;

const std::string failed = WiFiError{Morvane80211Status::genericError}.description();
const std::string occupied = WiFiError{Morvane80211Status::insufficientMemory}.description();

class Sharing : public DeviceTest {
 protected:
  Sharing() {
    device->createVirtualInterface(WiFiInterfaceRole::nanData);
    NetworkInterfaces::setLinkState("nandata0", WiFiInterfaceLinkState::linkUp);
    radio.join("cafe");
    simulation.settle();
  }

  void provide(const std::string& upstream) {
    sharing.startProvidingInternetSharing(upstream, "nandata0", onFailure, [this](const auto& statistics) {
      outcomes.push_back(textOf(statistics.sharingMode) + (statistics.onEthernet ? " on Ethernet" : ""));
    });
  }
  void request(const std::string& interface = "nandata0") {
    sharing.startRequestingInternetSharing(interface, onFailure, [this] { outcomes.push_back("satisfied"); });
  }
  std::vector<std::string> take() {
    simulation.settle();
    return std::exchange(outcomes, {});
  }
  static Dictionary protocols() { return net::NetworkConfiguration{}.services["nandata0"].protocols; }

  SharingBroker& broker = SharingBroker::current();
  InternetSharing& sharing = device->internetSharing();
  std::vector<std::string> outcomes;
  InternetSharing::FailureHandler onFailure = [this](const WiFiError& error) {
    outcomes.push_back(error.description());
  };
};

TEST_F(Sharing, BridgesTheInfrastructureLinkUntilItsAccessPointChanges) {
  provide("en0");
  request();
  EXPECT_THAT(take(), ElementsAre("bridged", occupied));
  const Dictionary options{{"sharebrokerClientInterfaceName", "nandata0"}, {"sharebrokerClientDeviceType", 2}};
  EXPECT_THAT(broker.runningServices(),
              ElementsAre(SharingBroker::Service{"en0", SharingBroker::Type{204}, SharingBroker::Mode{300}, options}));

  radio.join("cafe");
  EXPECT_THAT(take(), IsEmpty());
  radio.join("home", "secret");
  EXPECT_THAT(take(), ElementsAre(failed));
  EXPECT_TRUE(log.contains("Provider state changed: Terminated -> Bridging Failed"));
  EXPECT_THAT(broker.runningServices(), IsEmpty());
  provide("en0");
  EXPECT_THAT(take(), ElementsAre(occupied));
}

TEST_F(Sharing, GoesOnUntilABusyDriverSaysWhetherTheAccessPointHasChanged) {
  provide("en0");
  for (const auto* network : {"cafe", "home"}) {
    radio.refuse({.number = Request::bssid});
    radio.join(network, "secret");
    simulation.runFor(10s);
    radio.stopRefusing();
    EXPECT_EQ(broker.runningServices().size(), 1U);
    simulation.runFor(2s);
  }
  EXPECT_THAT(take(), ElementsAre("bridged", failed));
}

TEST_F(Sharing, BridgesEthernetWithoutAnAccessPoint) {
  radio.leave();
  provide("en0");
  EXPECT_THAT(take(), ElementsAre(failed));
  sharing.stopProvidingInternetSharing();
  stack.attach({.name = "eth0", .media = net::mediaEthernet});
  provide("en0");
  EXPECT_THAT(take(), ElementsAre("bridged on Ethernet"));
  EXPECT_EQ(broker.runningServices().at(0).externalInterface, "eth0");
}

TEST_F(Sharing, TranslatesForAnotherUpstreamWhateverTheAccessPointDoes) {
  provide("cell0");
  radio.leave();
  EXPECT_THAT(take(), ElementsAre("dhcpServer"));
  EXPECT_EQ(broker.runningServices().at(0).externalInterface, std::nullopt);
  sharing.stopRequestingInternetSharing();
  EXPECT_TRUE(log.contains("will automatically terminate because it was released"));
  EXPECT_THAT(broker.runningServices(), IsEmpty());
}

TEST_F(Sharing, EndsWhenTheBrokerFailsAndMayBeStoppedByItsHandler) {
  onFailure = [this](const WiFiError& error) {
    outcomes.push_back(error.description());
    sharing.stopProvidingInternetSharing();
  };
  for (const auto& event : platform::Array{{}, Dictionary{}, Dictionary{{"clientresponse", 5003}}}) {
    provide("en0");
    broker.report("no dictionary");
    EXPECT_THAT(take(), ElementsAre("bridged"));
    broker.report(event);
    EXPECT_THAT(take(), ElementsAre(failed));
  }
  broker.setAvailable(false);
  provide("en0");
  EXPECT_THAT(take(), ElementsAre(failed));
}

TEST_F(Sharing, GivesUpTheInfrastructureLinkWhileThePeersPathIsUsable) {
  request();
  EXPECT_THAT(take(), IsEmpty());
  EXPECT_EQ(protocols(), (Dictionary{{"IPv4", Dictionary{{"ConfigMethod", "DHCP"}}},
                                     {"IPv6", Dictionary{{"ConfigMethod", "Automatic"}}}}));
  radio.assignAddresses(Role::nanData, net::IPv4Bytes{192, 168, 2, 2}, {});
  simulation.runFor(20s);
  EXPECT_THAT(take(), ElementsAre("satisfied"));
  EXPECT_EQ(radio.network(), std::nullopt);

  radio.assignAddresses(Role::nanData, std::nullopt, {});
  EXPECT_THAT(take(), ElementsAre(failed));
  EXPECT_THAT(sigbase::SgbManager::current().activities(), IsEmpty());
  EXPECT_THAT(protocols(), IsEmpty());
}

TEST_F(Sharing, IsSatisfiedAtOnceByAnAddressThatIsThereAndCleansUpWhenStopped) {
  radio.assignAddresses(Role::nanData, std::nullopt, {{0x20, 0x01}});
  request();
  sharing.stopProvidingInternetSharing();
  EXPECT_THAT(take(), ElementsAre("satisfied"));
  EXPECT_THAT(sigbase::SgbManager::current().activities(), IsEmpty());
  EXPECT_THAT(protocols(), IsEmpty());
}

TEST_F(Sharing, TimesOutWithOnlyLinkLocalAddresses) {
  radio.assignAddresses(Role::nanData, net::IPv4Bytes{169, 254, 0, 1}, {{0xFE, 0x80}});
  request();
  simulation.runFor(14s);
  EXPECT_THAT(take(), IsEmpty());
  simulation.runFor(1s);
  EXPECT_THAT(take(), ElementsAre(failed));
  EXPECT_TRUE(radio.network());
  EXPECT_THAT(protocols(), IsEmpty());
}

TEST_F(Sharing, TriesSixTimesToConfigureTheInterface) {
  request("none0");
  EXPECT_THAT(take(), ElementsAre(failed));
  EXPECT_EQ(log.count("Failed to start DHCP on none0, retry "), 5U);
  EXPECT_FALSE(log.contains("Start monitoring"));
}

}  // namespace
}  // namespace peerlink
