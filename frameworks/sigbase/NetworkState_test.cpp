#include <gmock/gmock.h>

#include "frameworks/sigbase/ConfigurationStore.h"
#include "frameworks/sigbase/NetworkSymptoms.h"
#include "frameworks/sigbase/SgbInterface.h"
#include "platform/net/NetworkConfiguration.h"
#include "platform/queue/Simulation.h"
#include "testing/RadioHost.h"

namespace sigbase {
namespace {

using namespace platform;
using namespace standins::radio;
using configurationStore::Domain, configurationStore::Entity;

struct NetworkStateTest : testing::Test {
  std::optional<Dictionary> scores() {
    std::optional<Dictionary> info;
    symptoms::fetchScores([&](std::int32_t status, auto given) {
      EXPECT_EQ(status == 0, given.has_value());
      info = std::move(given);
    });
    simulation.settle();
    return info;
  }

  Simulation simulation;
  RadioHost host{simulation, {.networks = {{.ssid = "home", .channel = 36, .dnsServers = {"10.0.0.1", "::1"}}}}};
  Process::Scope scope{host.process};
  const SgbInterface wifi;
};

TEST_F(NetworkStateTest, AddressesAndServersComeAndGoWithTheNetwork) {
  const auto service = wifi.networkServiceID().value();
  host.radio.join("home");
  EXPECT_EQ(wifi.networkName(), "home");
  EXPECT_THAT(wifi.IPv4Addresses(), testing::ElementsAre("192.168.1.23"));
  EXPECT_EQ(wifi.IPv6Addresses().at(0), "fd00:0:0:1::23");
  EXPECT_EQ(wifi.globalIPv4NetworkServiceID(), service);
  EXPECT_EQ(copy(Domain::state, service, Entity::dns), (Dictionary{{"ServerAddresses", Array{"10.0.0.1", "::1"}}}));
  EXPECT_EQ(copy(Domain::setup, service, Entity::dns), std::nullopt);

  const Dictionary custom{{"ServerAddresses", Array{"9.9.9.9"}}};
  net::NetworkConfiguration configuration;
  configuration.establishDefaultService(service);
  configuration.services[service].protocols.set("DNS", custom);
  configuration.commit();
  host.radio.leave();
  EXPECT_EQ(wifi.networkName(), std::nullopt);
  EXPECT_EQ(wifi.globalIPv4NetworkServiceID(), std::nullopt);
  EXPECT_EQ(wifi.globalIPv6NetworkServiceID(), std::nullopt);
  EXPECT_EQ(copy(Domain::state, service, Entity::dns), std::nullopt);
  EXPECT_EQ(copy(Domain::setup, service, Entity::dns), custom);
}

TEST_F(NetworkStateTest, TheNetworkComesBackWhenNobodyDisablesItAnyMore) {
  const SgbActivity disabled{SgbActivity::Type::infrastructureDisabled};
  host.radio.join("home");
  wifi.beginActivity(disabled);
  wifi.disassociate(SgbDisassociationReason::lowLatency);
  Process other{host.process.machine, {"/other"}};
  other.run([&] { SgbInterface{}.beginActivity(disabled); });
  wifi.endActivity(disabled);
  EXPECT_EQ(wifi.networkName(), std::nullopt);
  other.kill();
  simulation.settle();
  EXPECT_EQ(wifi.networkName(), "home");

  wifi.beginActivity(disabled);
  wifi.disassociate(SgbDisassociationReason::lowLatency);
  host.radio.setPower(false);
  wifi.endActivity(disabled);
  host.radio.setPower(true);
  EXPECT_EQ(wifi.networkName(), "home");

  host.radio.leave();
  wifi.beginActivity(disabled);
  wifi.endActivity(disabled);
  EXPECT_EQ(wifi.networkName(), std::nullopt) << "the user had left it";
}

TEST_F(NetworkStateTest, ScoresFollowTheFault) {
  EXPECT_EQ(scores(), std::nullopt);
  host.radio.join("home");
  const struct {
    Fault fault;
    int net, stalls, impacted;
  } cases[] = {{{}, 100, 100, 0},
               {{.loss = 30}, 70, 70, 0},
               {{.stalled = {AccessCategory::voice}}, 100, 0, 0},
               {{.stalled = {AccessCategory::bestEffort}}, 0, 0, 2},
               {{.isDNSDead = true}, 0, 0, 2}};
  for (const auto& [fault, net, stalls, impacted] : cases) {
    host.radio.setFault("home", fault);
    const Dictionary dns{{"dns-total", 2}, {"dns-impacted", impacted}, {"data-stalls-score", stalls}};
    EXPECT_EQ(scores(), (Dictionary{{"net-score", net}, {"TELEM-info", dns}}));
  }
}

}  // namespace
}  // namespace sigbase
