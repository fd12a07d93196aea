#include "PeerFabric/WlanCtlDriver/DeviceBackedDriver.h"

#include <gmock/gmock.h>

#include "PeerFabric/Driver/FennelEvents.h"
#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"
#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"
#include "platform/net/Stack.h"
#include "platform/queue/Simulation.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using standins::radio::VirtualRadio;
using ::testing::ElementsAre, ::testing::IsEmpty;

/// A driver object on the real device and the virtual radio.
class DeviceBackedDriverTest : public ::testing::Test {
 protected:
  static constexpr WiFiAddress peer{{0x02, 0, 0, 0, 0, 0x07}};

  static auto neighborsOf(const WiFiDriver& driver) {
    return platform::net::Stack::current().interface(driver.interfaceName()).value().neighbors;
  }

  std::vector<ByteString> presenceRequests() const {
    std::vector<ByteString> records;
    for (const auto& request : radio.requests()) {
      if (request.number == platform::drvbus::Request::postPresenceDone) records.push_back(request.data);
    }
    return records;
  }

  platform::Simulation simulation;
  VirtualRadio& radio = VirtualRadio::start({.networks = {{.ssid = "Home", .channel = 36, .password = "secret"}}});
  std::shared_ptr<RadioDriver> infrastructure = makeInfrastructureDriver<WlanCtlDriver>(MorvaneDevice::make());
};

TEST_F(DeviceBackedDriverTest, ChangesItsOwnInterfaceOnly) {
  const auto data = infrastructure->createVirtualInterface(WiFiInterfaceRole::nanData);
  data->setMACAddress(peer);
  data->setLinkState(WiFiInterfaceLinkState::linkUp);
  data->setIPv6Addresses({peer.ipv6LinkLocalAddress()});

  EXPECT_EQ(data->macAddress(), peer);
  EXPECT_EQ(data->linkState(), WiFiInterfaceLinkState::linkUp);
  EXPECT_EQ(data->ipv6Addresses().size(), 1);
  EXPECT_NE(infrastructure->macAddress(), peer);

  data->deleteVirtualInterface();
  simulation.settle();
  EXPECT_EQ(data->linkState(), std::nullopt);
  EXPECT_THAT([&] { data->setNANEnabled(true); }, failsWith(PeerlinkError::invalidRequest));
}

TEST_F(DeviceBackedDriverTest, OnlyTheFennelDriverIsToldOfANeighbor) {
  const auto data = infrastructure->createVirtualInterface(WiFiInterfaceRole::nanData);
  const auto fennel = infrastructure->createVirtualInterface(WiFiInterfaceRole::fennel);
  radio.recordRequests();

  data->postPeerPresence(peer, peer.ipv6LinkLocalAddress());
  EXPECT_EQ(neighborsOf(*data).size(), 1);
  EXPECT_THAT(presenceRequests(), IsEmpty());
  fennel->postPeerPresence(peer, peer.ipv6LinkLocalAddress());
  EXPECT_THAT(presenceRequests(), ElementsAre("01000000 020000000007 0000"_hex));

  data->postPeerAbsence(peer, peer.ipv6LinkLocalAddress());
  EXPECT_THAT(neighborsOf(*data), IsEmpty());
  EXPECT_EQ(neighborsOf(*fennel).size(), 1);
  fennel->removeAllNeighborEntries();
  EXPECT_THAT(neighborsOf(*fennel), IsEmpty());

  radio.refuse({.number = platform::drvbus::Request::postPresenceDone});
  EXPECT_ANY_THROW(fennel->postPeerPresence(peer, peer.ipv6LinkLocalAddress()));
  EXPECT_THAT(neighborsOf(*fennel), IsEmpty());
}

TEST_F(DeviceBackedDriverTest, ReachesTheInfrastructureLinkFromAnyInterface) {
  const auto nan = infrastructure->createVirtualInterface(WiFiInterfaceRole::nanManagement);
  EXPECT_THAT([&] { nan->associate("Elsewhere", std::nullopt); }, failsWith(Morvane80211Status::noNetworkFound));
  nan->associate("Home", "secret");
  EXPECT_EQ(nan->currentNetwork().value().ssid, "Home");

  nan->disableInfrastructure(InfrastructureDisableReason::lowLatencyRequired);
  simulation.settle();
  EXPECT_EQ(infrastructure->currentNetwork(), std::nullopt);
}

}  // namespace
}  // namespace peerlink
