#include <list>

#include <gmock/gmock.h>

#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "platform/drvbus/FennelRecords.h"
#include "testing/FennelNode.h"
#include "testing/Seeds.h"

namespace peerlink::activityCrowd {
namespace {

using standins::radio::Role;
using testing::IsEmpty, testing::SizeIs;

constexpr const char* registeredServices[] = {hopkit::services::tandem, hopkit::services::deskspan,
                                              hopkit::services::assistedDiscovery};

/// A program that holds and releases registrations without waiting for any answer.
struct Program : Node::Client {
  struct Request {
    std::optional<std::size_t> options;  ///< A release has none.
    std::vector<bool> answers;           ///< Each tells whether the request succeeded.
  };

  explicit Program(Node& node) : Client{node} {}
  ~Program() { process.kill(); }

  void request(const char* service, std::optional<std::size_t> options) {
    auto& request = requests[service].emplace_back(options);
    const auto answered = [&request](const auto& error) { request.answers.push_back(!error); };
    const auto call = options ? &hopkit::FennelServiceDiscoveryManager::setTrafficRegistration
                              : &hopkit::FennelServiceDiscoveryManager::clearTrafficRegistration;
    (traffic.*call)({service, neighborAddress(1).macAddressObject(), options.value_or(0)}, answered);
  }

  /// A holder that asks again with other options only changes them. A release takes a hold away even if the driver
  /// refuses it, because the daemon repeats it.
  bool holds(const char* service) {
    int count = 0;
    std::size_t latest = 0;
    for (const auto& [options, answers] : requests[service]) {
      EXPECT_THAT(answers, SizeIs(1));
      if (options && answers.at(0)) {
        if (std::exchange(latest, *options) == *options || count == 0) ++count;
      } else if (!options && count > 0) {
        --count;
      }
    }
    return count > 0;
  }

  std::map<std::string, std::list<Request>> requests;
  hopkit::FennelServiceDiscoveryManager traffic{queue};
};

/// Clients of one daemon, whose driver is busy now and then and makes its interface anew.
class ActivityCrowd : public testing::TestWithParam<std::uint64_t> {
 protected:
  ActivityCrowd() {
    EXPECT_EQ(node.registrationCount(), 0);  // This makes the Fennel interface.
    node.radio().script(platform::drvbus::Request::fennelPeerTrafficRegistration, standins::radio::Direction::set,
                        [this](const auto& call) { return changeRegistration(call.input); });
  }

  std::int32_t changeRegistration(ByteView input) {
    if (isDriverBusy && randomBelow(6) == 0) return platform::errors::busy;
    platform::drvbus::morvane80211_fennel_peer_traffic_registration record;
    std::memcpy(&record, input.data(), sizeof record);
    if (record.active != 0) {
      heldByDriver.insert(record.unique_id);
    } else {
      heldByDriver.erase(record.unique_id);
    }
    return 0;
  }

  void removeOrRestoreInterface() {
    isInterfaceAway = !isInterfaceAway;
    if (!isInterfaceAway) return node.radio().restoreInterface(Role::fennel);
    node.radio().removeInterface(Role::fennel);
    heldByDriver.clear();
  }

  void takeStep() {
    const auto program = std::next(programs.begin(), randomBelow(programs.size()));
    switch (randomBelow(16)) {
      case 0:
        programs.erase(program);
        programs.emplace_back(node);
        return;
      case 1:
        return removeOrRestoreInterface();
      default:
        return program->request(anyOf(registeredServices),
                                randomBelow(5) < 3 ? std::optional{randomBelow(2)} : std::nullopt);
    }
  }

  platform::Simulation simulation{GetParam()};
  FennelNode node{simulation, "alice", 36};
  std::list<Program> programs;
  std::set<std::string> heldByDriver;
  bool isDriverBusy = true, isInterfaceAway = false;
};
INSTANTIATE_TEST_SUITE_P(Seeds, ActivityCrowd, seeds(20));

TEST_P(ActivityCrowd, TheDriverHoldsWhatClientsHold) {
  for (int i = 0; i < 3; ++i) programs.emplace_back(node);
  for (int step = 0; step < 60; ++step) {
    takeStep();
    if (randomBelow(3) == 0) simulation.runFor(1ms * randomBelow(20));  // The other steps cross each other.
  }
  isDriverBusy = false;
  if (isInterfaceAway) removeOrRestoreInterface();
  simulation.runFor(40s);

  std::set<std::string> heldByClients;
  for (auto& program : programs) {
    for (const auto* service : registeredServices) {
      if (program.holds(service)) heldByClients.insert(service);
    }
  }
  EXPECT_EQ(heldByDriver, heldByClients);

  programs.clear();
  simulation.runFor(40s);
  EXPECT_THAT(heldByDriver, IsEmpty());
  EXPECT_EQ(node.registrationCount(), 0);
}

}  // namespace
}  // namespace peerlink::activityCrowd
