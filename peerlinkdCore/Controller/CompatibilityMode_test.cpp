#include "platform/drvbus/FennelRecords.h"
#include "testing/LibraryHandle.h"
#include "testing/Node.h"

namespace peerlink {
namespace {

TEST(CompatibilityMode, TheRadioLibraryReachesADaemonThatHasNoFennelLink) {
  platform::Simulation simulation;
  Node node{simulation, "alice", {.preferences = {{"fennel", false}}}};
  node.client.process.run([] {
    const wlanctl::LibraryHandle handle{"fennel0"};
    std::int32_t isEnabled = 1;
    EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_FENNEL_SYNC_ENABLED, 0, &isEnabled, sizeof isEnabled), 0);
    EXPECT_EQ(isEnabled, 0);

    platform::drvbus::morvane80211_fennel_peer_traffic_registration traffic{.unique_id = "Tandem", .active = 1};
    morvane80211req request{
        .req_type = MORVANE80211_IOC_FENNEL_PEER_TRAFFIC_REGISTRATION, .req_len = sizeof traffic, .req_data = &traffic};
    EXPECT_EQ(Morvane80211RawSet(handle, &request), 0);
  });
}

}  // namespace
}  // namespace peerlink
