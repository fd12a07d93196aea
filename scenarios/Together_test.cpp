// What one program of a machine does to the radio, as the others and their clients see it.

#include <gmock/gmock.h>

#include "scenarios/WholeMachine.h"
#include "testing/AwaitResult.h"

namespace scenarios {
namespace {

namespace uiState = wavekit::uiState;

class Together : public testing::Test {
 protected:
  Together() {
    for (auto* machine : {&alice, &bob}) EXPECT_EQ(machine->desk.join(machine->home), std::nullopt);
  }

  static bool showsLink(WholeMachine& machine) {
    const auto state = machine.desk.client.uiStates.back();
    return (state & uiState::anyBars) != 0 && (state & ~uiState::anyBars) == 0;
  }

  Simulation simulation;
  WholeMachine alice{simulation, "alice", zevovaze::attic()}, bob{simulation, "bob", cellar()};
};

TEST_F(Together, AStallIsCuredByAResetThatTheDatapathAndTheAgentSurvive) {
  peerlink::Publication offer{chatOffer(), bob.links.client.queue};
  peerlink::Subscription search{{.serviceName = "chat"}, alice.links.client.queue};
  ASSERT_TRUE(simulation.runUntil([&] { return !search.found.empty(); }));
  peerlink::DataLink link{{search.found.front()}, alice.links.client.queue};
  ASSERT_TRUE(simulation.runUntil([&] { return link.isUp(); }));
  simulation.runFor(10s);
  const auto before = alice.links.census();

  alice.stall();
  simulation.runFor(7s);
  alice.radio().recordRequests();
  EXPECT_FALSE(alice.analytics.program.ask(&radiostat::Client::triggerDatapathDiagnostics, stallNotice(),
                                           radiostat::ReplyStyle::atOnce));
  // This is longer than either radio keeps a datapath whose other end is silent.
  simulation.runFor(60s);

  const auto requests = alice.radio().requests();
  const auto isReset = [](const auto& request) {
    return asText(request.data).find("TrapOnQuickDPS") != std::string::npos;
  };
  EXPECT_EQ(std::ranges::count_if(requests, isReset), 1);
  ASSERT_TRUE(alice.isAtHome());
  EXPECT_EQ(alice.radio().network()->fault, standins::radio::Fault{});
  EXPECT_TRUE(showsLink(alice));

  // The chip has forgotten the datapath, so the daemon has had to ask for it again.
  EXPECT_TRUE(std::ranges::any_of(requests, [](const auto& request) {
    return request.number == drvbus::Request::nanDatapathRequest && request.status == 0;
  }));
  EXPECT_TRUE(search.isRunning());
  EXPECT_TRUE(link.isUp());
  EXPECT_EQ(offer.dataSessions.size(), 1);
  EXPECT_EQ(alice.links.census(), before);
  EXPECT_EQ(alice.links.neighborCount(), 1);
  EXPECT_EQ(bob.links.neighborCount(), 1);
}

TEST_F(Together, RetroModeIsShownToTheUserAndTheNetworkComesBackAfterIt) {
  const FennelPresence here{alice.links.client.queue}, there{bob.links.client.queue};
  simulation.runFor(2s);
  hopkit::FennelServiceDiscoveryManager traffic{alice.links.client.queue};
  const auto tandem = bob.trafficOf(hopkit::services::tandem);
  traffic.setTrafficRegistration(tandem);
  ASSERT_TRUE(simulation.runUntil([&] { return alice.showsRetroModeBanner() && !bob.links.isOnNetwork(); }, 2s));

  // Without the daemon's hold, `radiantd` would be back on a known network within seconds.
  EXPECT_FALSE(simulation.runUntil([&] { return bob.links.isOnNetwork(); }, 60s));
  EXPECT_EQ(bob.desk.client.uiStates.back(), uiState::notAssociated);
  EXPECT_THAT(bob.desk.presenter.shown, testing::IsEmpty());
  EXPECT_TRUE(showsLink(alice));

  traffic.clearTrafficRegistration(tandem);
  EXPECT_TRUE(simulation.runUntil([&] { return bob.isAtHome() && showsLink(bob); }, 10s));
}

TEST_F(Together, ARegistrationFailsWhileTheRadioIsAwayAndWorksOnceItIsBack) {
  hopkit::FennelServiceDiscoveryManager traffic{alice.links.client.queue};
  const auto set = [&] {
    return awaitResult<std::optional<ErrorObject>>(simulation, [&](auto done) {
      traffic.setTrafficRegistration(bob.trafficOf(hopkit::services::deskspan), done);
    });
  };
  alice.radio().unplug();
  simulation.settle();
  EXPECT_TRUE(set());
  alice.radio().plugIn();
  simulation.settle();
  EXPECT_FALSE(set());
  EXPECT_EQ(alice.links.registrationCount(), 1);
}

}  // namespace
}  // namespace scenarios
