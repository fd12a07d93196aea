/*
 * Drives the daemon through the radio library's get and set calls, as a program that knows nothing
 * of the daemon would. The tests cover a node whose Fennel link is switched off, traffic
 * registrations that last as long as a handle, and a radio switch that several processes share.
 * Client code runs inside a simulated process, and the simulation must settle before the daemon's
 * or the radio's state is read.
 */
#include "platform/drvbus/FennelRecords.h"
#include "testing/FennelNode.h"
#include "testing/LibraryHandle.h"

namespace peerlink {
namespace {

TEST(CompatibilityMode, TheRadioLibraryReachesADaemonThatHasNoFennelLink) {
  platform::Simulation simulation;
  Node node{simulation, "alice", {.preferences = {{"fennel", false}}}};
  node.client.process.run([] {
    const wlanctl::LibraryHandle handle{"fennel0"};
    // Starts at 1 so that the 0 expected below proves that the call wrote an answer.
    std::int32_t isEnabled = 1;
    EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_FENNEL_SYNC_ENABLED, 0, &isEnabled, sizeof isEnabled), 0);
    EXPECT_EQ(isEnabled, 0);

    platform::drvbus::morvane80211_fennel_peer_traffic_registration traffic{.unique_id = "Tandem", .active = 1};
    morvane80211req request{
        .req_type = MORVANE80211_IOC_FENNEL_PEER_TRAFFIC_REGISTRATION, .req_len = sizeof traffic, .req_data = &traffic};
    EXPECT_EQ(Morvane80211RawSet(handle, &request), 0);
  });
}

class CompatibleFennel : public testing::Test {
 protected:
  // The record is taken by value because the request needs a pointer to data that it may change.
  template <class Record>
  static std::int32_t set(Morvane80211Ref handle, std::int32_t type, Record record) {
    morvane80211req request{.req_type = type, .req_len = sizeof record, .req_data = &record};
    return Morvane80211RawSet(handle, &request);
  }

  platform::Simulation simulation;
  FennelNode node{simulation, "alice"};
};

TEST_F(CompatibleFennel, TrafficIsRegisteredInTheDaemonUntilTheHandleIsClosed) {
  using Record = platform::drvbus::morvane80211_fennel_peer_traffic_registration;
  constexpr auto type = MORVANE80211_IOC_FENNEL_PEER_TRAFFIC_REGISTRATION;
  node.client.process.run([&] {
    const wlanctl::LibraryHandle handle{"fennel0"};
    const Record tandem{.address = neighborAddress(1).address, .unique_id = "Tandem", .active = 1};
    Record camera{.address = neighborAddress(2).address, .unique_id = "RemoteCamera", .active = 1};
    EXPECT_EQ(set(handle, type, tandem), 0);
    // Tandem is in force for another peer, so the camera is turned away until Tandem is withdrawn.
    EXPECT_EQ(set(handle, type, camera), platform::errors::busy);
    // Leaving out `active` makes it 0, which withdraws the registration with the same address and
    // name.
    EXPECT_EQ(set(handle, type, Record{.address = tandem.address, .unique_id = "Tandem"}), 0);
    EXPECT_EQ(set(handle, type, camera), 0);

    simulation.runFor(1s);
    std::int32_t isEnabled = 0;
    EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_FENNEL_SYNC_ENABLED, 0, &isEnabled, sizeof isEnabled), 0);
    EXPECT_EQ(isEnabled, 1);
  });
  // The handle was closed when the lambda ended. The daemon learns of that only as the simulation
  // runs on.
  simulation.settle();
  EXPECT_EQ(node.registrationCount(), 0);
}

TEST_F(CompatibleFennel, TheSocialTimeSlotsAreOnWhileAnyProgramWantsThem) {
  // The temporary handle is gone when the call returns, yet the wish stays in force. It belongs to
  // the process, and ends when that withdraws it or dies.
  const auto want = [&](Node::Client& client, bool isEnabled) {
    return client.process.run([&] {
      return set(wlanctl::LibraryHandle{"fennel0"}, MORVANE80211_IOC_FENNEL_SOCIAL_TIME_SLOTS,
                 platform::drvbus::morvane80211_fennel_social_time_slots{.enabled = isEnabled});
    });
  };
  // Gives every value sent since recording began, not only the new ones, so a later result
  // contains the earlier one.
  const auto switches = [&] {
    simulation.settle();
    std::vector<int> values;
    for (const auto& request : node.radio().requests()) {
      if (request.number == platform::drvbus::Request::fennelSocialTimeSlots) values.push_back(request.data.at(4));
    }
    return values;
  };
  EXPECT_EQ(node.registrationCount(), 0);  // This makes the Fennel interface.
  node.radio().recordRequests();
  Node::Client other{node};
  EXPECT_EQ(want(node.client, true), 0);
  EXPECT_EQ(want(other, true), 0);
  EXPECT_EQ(want(node.client, false), 0);
  // This process has already withdrawn its wish, so a second withdrawal is an error and must not
  // use up the other's.
  EXPECT_EQ(want(node.client, false), kM11GenericErr);
  EXPECT_EQ(switches(), std::vector{1});
  other.process.kill();
  EXPECT_EQ(switches(), (std::vector{1, 0}));
}

}  // namespace
}  // namespace peerlink
