// Radios on the host, each in a network namespace of its own.

#include <netinet/in.h>
#include <poll.h>

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "platform/net/AddressText.h"
#include "standins/radio/Air/AirFolder.h"
#include "standins/radio/Air/Frame.h"
#include "testing/BothWorlds.h"
#include "testing/LiveProgram.h"
#include "testing/NetworkNamespace.h"
#include "testing/RadioHost.h"

namespace standins::radio {
namespace {

using namespace drvbus;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr net::IPv6Bytes allNodes{0xFF, 0x02, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1};

/// A machine with NAN on, and with a UDP socket that hears all its interfaces.
struct Site {
  static constexpr std::uint16_t port = 4000;
  /// The text of a datagram, and the interface on which it came.
  using Arrival = std::pair<std::string, Role>;

  explicit Site(const Process::Identity& identity)
      : host{network.run([&] { return RadioHost{World::current(), {.carriesPackets = true}, identity}; })} {
    network.run([&] {
      address = host.enableNAN();
      host.radio.restoreInterface(Role::nanCompanion);
      socket = Descriptor{::socket(AF_INET6, SOCK_DGRAM | SOCK_CLOEXEC, 0)};
    });
    for (const auto role : {Role::nan, Role::nanCompanion}) bringUp(role);
    const int off = 0;
    setsockopt(socket.get(), IPPROTO_IPV6, IPV6_MULTICAST_LOOP, &off, sizeof off);
    const sockaddr_in6 any{.sin6_family = AF_INET6, .sin6_port = htons(port)};
    checked(bind(socket.get(), reinterpret_cast<const sockaddr*>(&any), sizeof any), "bind");
  }

  /// All interfaces get the same address, as if they were companions.
  void bringUp(Role role) {
    setAddress(role, address);
    control(role, net::ioctls::startLinkLocal, net::IPv6AliasRequest{.address{.address = linkLocalAddressOf(address)}});
    host.setLinkUp(role);
  }

  void enableFennel() {
    network.run([&] { host.radio.restoreInterface(Role::fennelCompanion); });
    for (const auto role : {Role::fennel, Role::fennelCompanion}) bringUp(role);
    host.set(Role::fennel, Request::fennelPeerTrafficRegistration,
             morvane80211_fennel_peer_traffic_registration{.unique_id = "TarnPolicy", .active = 1});
  }

  void control(Role role, std::uint32_t code, auto record) {
    setFixedFieldText(record.name, interfaceName(role));
    EXPECT_EQ(host.stack.ioctl(code, record), 0);
  }

  void setAddress(Role role, const MACAddress& mac) {
    control(role, net::ioctls::setLinkAddress, net::InterfaceRequest<net::BareLinkAddress>{.value{.address = mac}});
  }

  void addNeighbor(Role role, const MACAddress& peer) {
    net::NeighborMessage message{.type = net::NeighborMessage::Type::add,
                                 .destination{.address = linkLocalAddressOf(peer)},
                                 .gateway{.index = radioport::interfaceIndex(role)}};
    copyPrefix(message.gateway.data, peer);
    EXPECT_EQ(host.stack.changeNeighbor(message), 0);
  }

  void say(std::string_view text, const net::IPv6Bytes& destination, Role role = Role::nan) const {
    sockaddr_in6 to{
        .sin6_family = AF_INET6, .sin6_port = htons(port), .sin6_scope_id = radioport::interfaceIndex(role)};
    copyPrefix(to.sin6_addr.s6_addr, destination);
    checked(sendto(socket.get(), text.data(), text.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to),
            "send");
  }

  /// Waits for `count` datagrams, and a moment longer for any that should not come.
  std::vector<Arrival> hear(std::size_t count) const {
    constexpr int patienceMilliseconds = 20'000, momentMilliseconds = 200;
    std::vector<Arrival> arrivals;
    pollfd waited{.fd = socket.get(), .events = POLLIN};
    while (poll(&waited, 1, arrivals.size() < count ? patienceMilliseconds : momentMilliseconds) == 1) {
      std::string text(100, 0);
      sockaddr_in6 from{};
      socklen_t size = sizeof from;
      text.resize(recvfrom(socket.get(), text.data(), text.size(), 0, reinterpret_cast<sockaddr*>(&from), &size));
      arrivals.emplace_back(text, static_cast<Role>(from.sin6_scope_id - radioport::interfaceIndex(Role{})));
    }
    return arrivals;
  }

  void await(Event code) {
    ASSERT_TRUE(eventually([&] { return !host.take(code).empty(); }));
  }

  Path packetSocket(Role role = Role::nan) const {
    return airFolder() / fmt::format("{:02x}-{}.packets", fmt::join(address, ""), static_cast<int>(role));
  }

  /// The radio opens its socket a moment after it has got its first peer, and nobody repeats a datagram.
  void awaitListening(Role role = Role::nan) const {
    ASSERT_TRUE(eventually([&] { return connectInAir(newAirSocket(SOCK_SEQPACKET), packetSocket(role)) == 0; }));
  }

  const NetworkNamespace network;
  RadioHost host;
  MACAddress address{};
  Descriptor socket;
};

struct Packets : testing::Test, TestMachine {
  using Arrival = Site::Arrival;

  Packets() : TestMachine{/*isSimulated=*/false} {}

  void SetUp() override {
    if (!NetworkNamespace::offersTapDevices()) GTEST_SKIP() << "this user cannot make TAP devices";
  }

  static void request(Site& initiator, Site& responder, bool isLowLatency = false) {
    responder.host.set(Role::nan, Request::nanPublish,
                       morvane80211_nan_publish_data{.publish_id = 1, .qos{.low_latency_required = isLowLatency}});
    initiator.host.set(Role::nan, Request::nanDatapathRequest,
                       morvane80211_nan_dp_request{.responder_publish_id = 1,
                                                   .initiator_data_address = initiator.address,
                                                   .responder_nan_addr = responder.address,
                                                   .qos{.low_latency_required = isLowLatency}});
    responder.await(Event::nanDatapathHostAssist);
  }

  static void accept(Site& initiator, Site& responder) {
    responder.host.set(Role::nan, Request::nanDatapathResponse,
                       morvane80211_nan_dp_response{.status = morvane80211_nan_dp_status::accepted,
                                                    .initiator_data_address = initiator.address,
                                                    .responder_data_address = responder.address});
    for (auto* site : {&initiator, &responder}) {
      site->await(Event::nanDatapathEstablished);
      site->awaitListening();
    }
  }

  const Process::Identity identity = identityOf("/host");
};

TEST_F(Packets, CrossOnlyWhileBothEndsHaveTheDatapath) {
  Site alice{identity}, bob{identity};
  const auto toAlice = linkLocalAddressOf(alice.address);
  bob.addNeighbor(Role::nan, alice.address);
  request(bob, alice);
  bob.say("too early", toAlice);
  EXPECT_THAT(alice.hear(0), IsEmpty());

  accept(bob, alice);
  bob.say("hello", toAlice);
  EXPECT_THAT(alice.hear(1), ElementsAre(Arrival{"hello", Role::nan}));

  alice.host.radio.setPower(false);
  bob.say("unheard", toAlice);
  EXPECT_THAT(alice.hear(0), IsEmpty());
  alice.host.radio.setPower(true);
  alice.awaitListening();
  bob.say("again", toAlice);
  EXPECT_THAT(alice.hear(1), ElementsAre(Arrival{"again", Role::nan}));

  // Alice keeps listening for Carol, and Bob is not told that his datapath has ended.
  Site carol{identity};
  request(carol, alice);
  accept(carol, alice);
  alice.host.radio.losePeer(bob.address);
  alice.say("gone", allNodes);
  EXPECT_THAT(carol.hear(1), ElementsAre(Arrival{"gone", Role::nan}));
  bob.say("too late", toAlice);
  EXPECT_THAT(alice.hear(0), IsEmpty());
  EXPECT_THAT(bob.hear(0), IsEmpty());
}

TEST_F(Packets, ReachEachPeerOnTheInterfaceOfItsDatapath) {
  Site alice{identity}, bob{identity}, carol{identity};
  request(bob, alice, /*isLowLatency=*/true);
  accept(bob, alice);
  request(carol, alice);
  accept(carol, alice);

  bob.awaitListening(Role::nanCompanion);
  alice.say("media", allNodes, Role::nanCompanion);
  EXPECT_THAT(bob.hear(1), ElementsAre(Arrival{"media", Role::nanCompanion}));
  alice.say("all", allNodes);
  for (const auto* site : {&bob, &carol}) EXPECT_THAT(site->hear(1), ElementsAre(Arrival{"all", Role::nan}));
  alice.say("only you", linkLocalAddressOf(carol.address));
  EXPECT_THAT(carol.hear(1), ElementsAre(Arrival{"only you", Role::nan}));
  EXPECT_THAT(bob.hear(0), IsEmpty());
}

TEST_F(Packets, CrossBetweenFennelPeersWhileTheyHearEachOther) {
  Site alice{identity}, bob{identity};
  for (auto* site : {&alice, &bob}) site->enableFennel();
  const auto toAlice = linkLocalAddressOf(alice.address);
  for (const auto role : {Role::fennel, Role::fennelCompanion}) {
    for (const auto* site : {&alice, &bob}) site->awaitListening(role);
    bob.addNeighbor(role, alice.address);
    bob.say("hello", toAlice, role);
    EXPECT_THAT(alice.hear(1), ElementsAre(Arrival{"hello", role}));
  }

  alice.host.radio.losePeer(bob.address);
  bob.say("too late", toAlice, Role::fennel);
  EXPECT_THAT(alice.hear(0), IsEmpty());
}

TEST_F(Packets, AreNotHeldUpByStrangersWhoConnect) {
  Site alice{identity}, bob{identity};
  request(bob, alice);
  accept(bob, alice);
  bob.say("before", allNodes);
  EXPECT_THAT(alice.hear(1), ElementsAre(Arrival{"before", Role::nan}));

  std::vector<Descriptor> strangers;
  for (int count = 0; count < 50; ++count) {
    ASSERT_EQ(connectInAir(strangers.emplace_back(newAirSocket(SOCK_SEQPACKET)), alice.packetSocket()), 0);
    send(strangers.back().get(), "short", 5, MSG_NOSIGNAL);
  }
  pollfd first{.fd = strangers.front().get(), .events = POLLRDHUP};
  EXPECT_EQ(poll(&first, 1, 20'000), 1) << "the radio keeps only a few of them";
  bob.say("after", allNodes);
  EXPECT_THAT(alice.hear(1), ElementsAre(Arrival{"after", Role::nan}));
}

TEST_F(Packets, TheKernelHasTheRadiosTableWhenARequestReturns) {
  const LogCapture log;
  Site alice{identity};
  const auto addresses = [&] {
    return alice.network.outputOf("ip -brief address show nan0 | grep -o '[^ ]*/.*' | xargs");
  };
  const auto neighbors = [&] { return alice.network.outputOf("ip neighbour show dev nan0 | xargs"); };
  const auto own = ipv6AddressText(linkLocalAddressOf(alice.address)) + "/64\n";
  const auto entry = "fe80::ff:fe00:7 lladdr 02:00:00:00:00:07 PERMANENT\n";
  alice.addNeighbor(Role::nan, {2, 0, 0, 0, 0, 7});
  EXPECT_EQ(addresses(), own);
  EXPECT_EQ(neighbors(), entry);
  EXPECT_EQ(alice.network.outputOf("cat /proc/sys/net/ipv6/conf/nan0/accept_ra"), "0\n");

  alice.host.setLinkUp(Role::nan, false);
  EXPECT_EQ(addresses(), "\n");
  alice.host.setLinkUp(Role::nan);
  EXPECT_EQ(addresses(), own);
  EXPECT_EQ(neighbors(), entry);

  alice.setAddress(Role::nan, {2, 0, 0, 0, 0, 9});
  EXPECT_THAT(alice.network.outputOf("ip link show nan0"), HasSubstr("02:00:00:00:00:09"));
  EXPECT_EQ(neighbors(), entry);
  alice.control(Role::nan, net::ioctls::stopLinkLocal, net::IPv6Request{});
  alice.host.radio.assignAddresses(Role::nan, net::IPv4Bytes{192, 168, 2, 2}, {});
  EXPECT_EQ(addresses(), "192.168.2.2/24\n");

  alice.network.outputOf("echo 1 > /proc/sys/net/ipv6/conf/default/disable_ipv6");  // Some machines are set up so.
  alice.network.run([&] {
    alice.host.radio.removeInterface(Role::nan);
    alice.host.radio.restoreInterface(Role::nan);
  });
  EXPECT_EQ(alice.network.outputOf("ip -oneline link | cut -d: -f1,2 | sort | xargs"),
            "1: lo 30001: fennel0 30002: nan0\n");
  alice.bringUp(Role::nan);
  EXPECT_EQ(addresses(), own);
  for (const auto& line : log.entries()) EXPECT_LT(line.level, LogLevel::error) << line.message;
}

TEST_F(Packets, ASecondRadioInANamespaceSaysWhyItHasNoDevicesAndKeepsItsTables) {
  const LogCapture log;
  const Site alice{identity};
  alice.network.run([&] {
    RadioHost second{World::current(), {.carriesPackets = true}, identity};
    second.setLinkUp(Role::fennel);
    EXPECT_TRUE(second.stack.isUp("fennel0"));
  });
  EXPECT_TRUE(log.contains("fennel0 will carry no packets"));
  EXPECT_THAT(alice.network.outputOf("ip -brief link show fennel0"), HasSubstr("DOWN"));
}

}  // namespace
}  // namespace standins::radio
