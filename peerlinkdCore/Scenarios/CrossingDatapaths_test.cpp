#include <list>

#include <gmock/gmock.h>

#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "testing/Node.h"
#include "testing/Seeds.h"

namespace peerlink::crossingDatapaths {
namespace {

using hopkit::WiFiAwarePublishDatapathConfiguration, platform::drvbus::Request;
using Identifiers = std::set<std::pair<WiFiAddress, int>>;

constexpr const char* serviceNames[] = {"chat", "game", "print"};

struct Link : DataLink {
  Link(const hopkit::WiFiAwareDiscoveryResult& result, const SerialQueue& queue)
      : DataLink{hopkit::WiFiAwareDatapathConfiguration{result}, queue}, publisher{result.publisherAddress} {}

  const hopkit::WiFiMACAddress publisher;
};

/// A machine whose client offers every service, and opens datapaths to those of the others.
struct Device {
  Device(platform::Simulation& simulation, std::string name) : node{simulation, std::move(name)} {
    for (const auto* service : serviceNames) {
      hopkit::WiFiAwarePublishConfiguration offer{.serviceName = service};
      offer.datapathConfiguration = WiFiAwarePublishDatapathConfiguration{};
      offers.emplace_back(std::move(offer), node.client.queue);
      searches.emplace_back(hopkit::WiFiAwareSubscribeConfiguration{service}, node.client.queue);
    }
  }

  void act() {
    auto& offer = anyOf(offers);
    switch (randomBelow(12)) {
      case 0:
      case 1:
        return node.radio().refuse(
            {.status = platform::errors::busy, .number = Request::nanDatapathTerminate, .times = 3});
      case 2:
      case 3:
        if (!offer.dataSessions.empty()) offer.publisher.terminateDataSession(anyOf(offer.dataSessions));
        return;
      case 4:
      case 5:
      case 6:
      case 7:
        if (!links.empty()) anyOf(links).datapath.cancel();
        return;
      default:
        links.emplace_back(anyOf(anyOf(searches).found), node.client.queue);
    }
  }

  /// Adds the datapaths that the daemon has, all of which must be established, to the set of their side.
  void collectDatapaths(Identifiers& initiated, Identifiers& answered) {
    node.daemon().run(nanMain).runAndWait([&] {
      const auto& table = P2PMain::current()->controller().nanInterface()->discoveryEngine().datapaths();
      for (const auto& datapath : table.snapshot()) {
        EXPECT_TRUE(datapath->isEstablished()) << datapath->description();
        const auto [id, address] = datapath->identifier();
        (table.findResponder({id, address}) ? answered : initiated).emplace(address, id);
      }
    });
  }

  Node node;
  std::list<Publication> offers;
  std::list<Subscription> searches;
  std::list<Link> links;
};

/// The clients of three machines open and end datapaths, mostly before the last call has had its effect, and the chips
/// are often too busy to obey.
struct CrossingDatapaths : testing::TestWithParam<std::uint64_t> {
  platform::Simulation simulation{GetParam()};
  std::list<Device> devices;
};
INSTANTIATE_TEST_SUITE_P(Seeds, CrossingDatapaths, seeds(8));

TEST_P(CrossingDatapaths, ReachThePeerThatWasMeantAndEndAtBothEnds) {
  for (const auto* name : {"alice", "bob", "carol"}) devices.emplace_back(simulation, name);
  simulation.runFor(5s);
  for (int step = 0; step < 300; ++step) {
    anyOf(devices).act();
    if (randomBelow(8) == 0) simulation.runFor(1ms * randomBelow(100));
  }
  for (auto& device : devices) device.node.radio().stopRefusing();
  simulation.runFor(60s);

  Identifiers initiated, answered, believedUp;
  for (auto& device : devices) {
    device.collectDatapaths(initiated, answered);
    for (const auto& link : device.links) {
      EXPECT_TRUE(link.isUp() || link.ending);
      EXPECT_EQ(link.peerAddress.value_or(link.publisher), link.publisher);
      if (link.isUp()) believedUp.emplace(WiFiAddress::fromMacAddress(*link.ownAddress), link.instanceID);
    }
  }
  EXPECT_EQ(initiated, answered);
  EXPECT_EQ(initiated, believedUp);

  for (auto& device : devices) device.links.clear();
  simulation.runFor(10s);
  for (auto& device : devices) {
    EXPECT_EQ(device.node.census().datapaths, 0U);
    EXPECT_EQ(device.node.census().instanceIDs, 2 * std::size(serviceNames));
    EXPECT_EQ(device.node.neighborCount(), 0U);
    for (const auto& offer : device.offers) EXPECT_THAT(offer.dataSessions, testing::IsEmpty());
  }
}

}  // namespace
}  // namespace peerlink::crossingDatapaths
