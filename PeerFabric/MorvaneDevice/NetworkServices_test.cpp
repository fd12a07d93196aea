/*
 * Runs both operations and reads the outcome back through a fresh NetworkConfiguration. One test
 * enables an interface that sits below a VLAN service; the other holds the configuration lock
 * while a Fennel interface is created, and checks that the removal waits for the lock without
 * delaying the creation.
 */
#include "PeerFabric/MorvaneDevice/NetworkServices.h"

#include "platform/net/NetworkConfiguration.h"
#include "testing/DeviceTest.h"

namespace peerlink {
namespace {

using platform::Dictionary, platform::net::NetworkConfiguration;
using testing::ElementsAre, testing::IsEmpty;

using NetworkServices = DeviceTest;

TEST_F(NetworkServices, KeepTheOtherSettingsOfALayeredService) {
  NetworkConfiguration before;
  before.services["vlan"] = {{"vlan0", "en0"}, {{"IPv4", Dictionary{{"ConfigMethod", "Manual"}, {"Router", "x"}}}}};
  before.sets[before.currentSet] = {"vlan"};
  before.commit();
  // The second pass starts from the result of the first, so enabling twice must neither add a
  // service nor lose the Router.
  for (int time = 0; time < 2; ++time) EXPECT_EQ(configureInterfaceNetworkService("en0", true), std::nullopt);

  const NetworkConfiguration after;
  EXPECT_EQ(after.services.size(), 1U);
  EXPECT_EQ(after.services.at("vlan").protocols["IPv4"], (Dictionary{{"ConfigMethod", "DHCP"}, {"Router", "x"}}));
}

TEST_F(NetworkServices, OfFennelLeaveEverySetWithoutHoldingUpRequests) {
  std::optional<NetworkConfiguration> otherProgram{std::in_place};
  ASSERT_TRUE(otherProgram->lock());
  otherProgram->services = {{"old", {{"fennel0"}}}, {"wifi", {{"en0"}}}};
  otherProgram->sets = {{"Automatic", {"wifi", "old"}}, {"Office", {"old"}}};
  otherProgram->commit();

  radio.removeInterface(Role::fennel);
  EXPECT_EQ(device->createVirtualInterface(WiFiInterfaceRole::fennel), "fennel0");
  EXPECT_FALSE(log.contains("Removing fennel0"));
  // Destroying the other configuration gives up its lock, and the simulated second lets the
  // pending removal run.
  otherProgram.reset();
  simulation.runFor(1s);

  const NetworkConfiguration after;
  EXPECT_THAT(after.sets.at("Automatic"), ElementsAre("wifi"));
  EXPECT_THAT(after.sets.at("Office"), IsEmpty());
}

}  // namespace
}  // namespace peerlink
