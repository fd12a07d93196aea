/*
 * Checks which queue a role gets and that two processes do not share their queues.
 */
#include "PeerFabric/Queues/MainQueues.h"

#include <gtest/gtest.h>

#include "platform/queue/Simulation.h"

namespace peerlink {
namespace {

TEST(MainQueues, EachProcessHasItsOwnThree) {
  const platform::Simulation simulation;
  platform::Process other{platform::Machine::current(), {"/bin/other"}};
  EXPECT_EQ(mainQueueForRole(WiFiInterfaceRole::nanData), nanMain());
  EXPECT_EQ(mainQueueForRole(WiFiInterfaceRole::lowLatency).label(), "peerlinkd.p2p-main");
  // The first `nanMain()` runs inside `other`, the second in the test's own process.
  EXPECT_NE(other.run([] { return nanMain(); }), nanMain());
}

}  // namespace
}  // namespace peerlink
