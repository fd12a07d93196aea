/*
 * Checks the interface against a scripted driver that lists its calls and can be told to refuse
 * them by name. The controls are queued, so their effect on the driver shows only after the
 * simulation has settled.
 */
#include "peerlinkdCore/Infrastructure/InfrastructureWiFiInterface.h"

#include <gmock/gmock.h>

#include "PeerFabric/Queues/MainQueues.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "testing/ScriptedDriver.h"

namespace peerlink {
namespace {

using testing::ElementsAre;

struct InfrastructureWiFiInterfaceTest : testing::Test {
  auto make() {
    return InfrastructureWiFiInterface::make(driver, Preferences{std::make_shared<InMemoryPreferenceStorage>()});
  }

  platform::Simulation simulation;
  const std::shared_ptr<ScriptedDriver> driver = std::make_shared<ScriptedDriver>();
};

// With nothing readable, the options are the one setting written. The refused power handler does
// not keep the monitoring of events from starting.
TEST_F(InfrastructureWiFiInterfaceTest, LeavesUnreadableSettingsOfTheUsersConnectionAlone) {
  driver->link = {};
  driver->address = {};
  driver->country = {};
  driver->refusals["setPowerChangeHandler"] = 1;
  const auto infra = make();
  EXPECT_THAT(driver->calls, ElementsAre("setUserspaceP2POptions", "setPowerChangeHandler", "startMonitoringEvents"));
  // Without an address from the driver, the copy made at construction is given. Once the driver
  // has one, that takes precedence.
  EXPECT_EQ(infra->currentMACAddress(), infra->macAddress.get());
  driver->address = WiFiAddress::fennelMulticastAddress;
  EXPECT_EQ(infra->currentMACAddress(), driver->address);
}

TEST_F(InfrastructureWiFiInterfaceTest, LinkRecoveryIsOffWhileAnybodyHoldsIt) {
  const auto infra = make();
  // This release without a hold must not count. The next calls then give 1, 2 and 1, so recovery
  // is still off at the first check; the end of vidcasting gives 0.
  infra->updateDisableLinkRecovery(false);
  infra->updateDisableLinkRecovery(true);
  p2pMain().runAndWait([&] { infra->setVidcastingOverInfrastructure(true); });
  infra->updateDisableLinkRecovery(false);
  simulation.settle();
  EXPECT_TRUE(driver->isLinkRecoveryDisabled);
  p2pMain().runAndWait([&] { infra->setVidcastingOverInfrastructure(false); });
  simulation.settle();
  EXPECT_FALSE(driver->isLinkRecoveryDisabled);
  EXPECT_EQ(driver->count("setLinkRecoveryDisabled"), 2U);
}

TEST_F(InfrastructureWiFiInterfaceTest, ConnectivityChangesLaterAndInOrder) {
  platform::LogCapture log;
  const auto infra = make();
  // Making the interface has already called the driver, and those calls would spoil the exact list
  // below.
  driver->calls.clear();
  driver->refusals["enableInfrastructure"] = 1;
  infra->stopInfrastructureConnectivity(InfrastructureDisableReason::lowLatencyRequired);
  infra->restartInfrastructureConnectivity(InfrastructureDisableReason::lowLatencyRequired);
  EXPECT_TRUE(driver->calls.empty());
  simulation.settle();
  EXPECT_THAT(driver->calls, ElementsAre("disableInfrastructure", "enableInfrastructure"));
  EXPECT_TRUE(log.contains("Failed to enable infrastructure Wi-Fi: "));
}

TEST_F(InfrastructureWiFiInterfaceTest, TheDriverIsWatchedWhileThereAreMonitors) {
  const auto infra = make();
  std::string heard;
  const auto steady = infra->addNetworkMonitor([&](const auto&) { heard += "steady "; });
  // The token is declared first because the monitor refers to it, and it gets its value before the
  // driver reports anything.
  std::optional<InfrastructureWiFiInterface::MonitorToken> once;
  once = infra->addNetworkMonitor([&](const auto&) {
    heard += "once ";
    infra->removeNetworkMonitor(once);
  });
  // The first report reaches both monitors in the order of their tokens, and the second of them
  // removes itself while it is being called. The second report therefore reaches only the steady
  // one.
  driver->networkHandler(std::nullopt);
  driver->networkHandler(std::nullopt);
  EXPECT_EQ(heard, "steady once steady ");
  EXPECT_EQ(driver->count("setNetworkChangeHandler"), 1U);

  infra->removeNetworkMonitor(steady);
  infra->removeNetworkMonitor(steady);
  EXPECT_EQ(driver->count("removeNetworkChangeHandler"), 1U);
  // Tokens 0 and 1 are spent and do not come back. As the map was empty, this monitor also has the
  // handler installed again.
  EXPECT_EQ(infra->addNetworkMonitor([](const auto&) {}), 2U);
  EXPECT_TRUE(driver->networkHandler);
}

}  // namespace
}  // namespace peerlink
