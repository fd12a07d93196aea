#include "PeerFabric/MorvaneDevice/NetworkInterfaces.h"

#include "testing/DeviceTest.h"
#include "testing/Failures.h"

namespace peerlink {
namespace {

namespace net = platform::net;
using testing::ElementsAre, testing::IsEmpty, testing::Pair;

class Interfaces : public DeviceTest {
 protected:
  NetworkInterfaces& interfaces = device->networkInterfaces();
  const WiFiAddress peer{{2, 1, 2, 3, 4, 5}};
  const IPv6Address peerIP = peer.ipv6LinkLocalAddress();
};

TEST_F(Interfaces, ChangeTheLinkStateAndNoOtherFlag) {
  stack.attach({.name = "eth0", .flags = net::interfaceFlags::up | net::interfaceFlags::multicast});
  EXPECT_EQ(interfaces.linkState("eth0"), WiFiInterfaceLinkState::linkDown);
  interfaces.setLinkState("eth0", WiFiInterfaceLinkState::linkUp);
  EXPECT_EQ(interfaces.linkState("eth0"), WiFiInterfaceLinkState::linkUp);
  interfaces.setLinkState("eth0", WiFiInterfaceLinkState::linkDown);
  EXPECT_EQ(stack.interface("eth0")->flags, net::interfaceFlags::multicast);

  EXPECT_EQ(interfaces.linkState("none0"), std::nullopt);
  EXPECT_THAT([&] { interfaces.setLinkState("none0", WiFiInterfaceLinkState::linkUp); },
              failsWith(Morvane80211Status{platform::errors::deviceNotConfigured}));
}

TEST_F(Interfaces, SetAndRemoveAddresses) {
  interfaces.setMACAddress("fennel0", peer);
  interfaces.setIPv4Address("fennel0", IPv4Address{{10, 0, 0, 7}});
  interfaces.setIPv6Addresses("fennel0", {peerIP, IPv6Address::zero});
  interfaces.addMulticastAddress("fennel0", WiFiAddress::fennelMulticastAddress);
  EXPECT_EQ(interfaces.macAddress("fennel0"), peer);
  EXPECT_EQ(interfaces.ipv4Address("fennel0"), (IPv4Address{{10, 0, 0, 7}}));
  EXPECT_THAT(interfaces.ipv6Addresses("fennel0"), ElementsAre(peerIP));
  EXPECT_THAT(stack.interface("fennel0")->multicastAddresses, ElementsAre(WiFiAddress::fennelMulticastAddress.address));

  interfaces.setIPv4Address("fennel0", std::nullopt);
  interfaces.setIPv6Addresses("fennel0", {});
  interfaces.removeMulticastAddress("fennel0", WiFiAddress::fennelMulticastAddress);
  EXPECT_EQ(interfaces.ipv4Address("fennel0"), std::nullopt);
  EXPECT_THAT(interfaces.ipv6Addresses("fennel0"), IsEmpty());
  EXPECT_THAT(stack.interface("fennel0")->multicastAddresses, IsEmpty());
}

TEST_F(Interfaces, AddAndRemoveANeighbourAsOftenAsAsked) {
  for (int time = 0; time < 2; ++time) interfaces.addNeighbor("en0", peer, {peerIP.address, "fennel0"});
  EXPECT_THAT(stack.interface("fennel0")->neighbors, ElementsAre(Pair(peerIP.address, peer.address)));
  for (int time = 0; time < 2; ++time) interfaces.removeNeighbor("fennel0", peer, peerIP);
  EXPECT_THAT(stack.interface("fennel0")->neighbors, IsEmpty());
  EXPECT_THAT([&] { interfaces.addNeighbor("none0", peer, peerIP); },
              failsWith(Morvane80211Status{platform::errors::networkUnreachable}));
}

TEST_F(Interfaces, FlushOnlyThePeersOfOneInterface) {
  const auto own = interfaces.macAddress("fennel0").value();
  interfaces.addNeighbor("fennel0", own, own.ipv6LinkLocalAddress());
  interfaces.addNeighbor("fennel0", peer, peerIP);
  interfaces.addNeighbor("en0", peer, peerIP);
  interfaces.removeAllNeighborEntries("fennel0");
  interfaces.removeAllNeighborEntries("none0");
  EXPECT_THAT(stack.interface("fennel0")->neighbors, ElementsAre(Pair(testing::_, own.address)));
  EXPECT_EQ(stack.interface("en0")->neighbors.size(), 1U);
}

}  // namespace
}  // namespace peerlink
