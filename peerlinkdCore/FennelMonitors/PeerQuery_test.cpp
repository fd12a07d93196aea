/*
 * Checks through a client's query that only peers which are both registered for traffic and heard
 * are described, and that facts a peer has not sent are left out.
 */
#include <gmock/gmock.h>

#include "frameworks/hopkit/PeerlinkClient.h"
#include "testing/AwaitResult.h"
#include "testing/FennelTest.h"

namespace peerlink {
namespace {

using platform::Dictionary;
using testing::ElementsAre;
using FennelPeerQuery = FennelTest;

TEST_F(FennelPeerQuery, APeerQueryDescribesTheHeardPeersOfAssistedDiscovery) {
  switchOn();
  // Carol is registered but never heard, so she must be missing from the answer.
  for (const auto& peer : {bob, carol, neighborAddress(3)}) set(traffic("AssistedDiscovery", peer));
  const DNSRecords::PTR television{{"TV"}, DNSRecords::Identifier::vidcast};
  auto event = fennelFrameFrom(bob);
  event.frame.attributes = {{FennelActionFrame::Arpa{.hostname = "bob"}},
                            {FennelActionFrame::ServiceResponse{DNSRecords::SRV{television}}}};
  // Bob's frame carries a host name and a service without advertisement information, so his entry
  // has a PTR and an SRV string but no TXT.
  deliver(event);
  hear(neighborAddress(3));
  // This neighbour is heard but has no registration, so it must not appear either.
  hear(neighborAddress(4));

  const auto peers = platform::awaitResult<hopkit::Result<std::vector<Dictionary>>>(
      simulation, [&](auto done) { hopkit::PeerlinkClient{alice.client.queue}.queryFennelPeers(done); });
  EXPECT_THAT(peers.value(),
              ElementsAre(Dictionary{{"STATION_MAC", bob.address},
                                     {"STATION_RSSI", -50},
                                     {"STATION_HOSTNAME", "bob"},
                                     {"STATION_FENNEL_SERVICES",
                                      platform::Array{"TV._vidcast._tcp.local:PTR", "TV._vidcast._tcp.local:SRV"}}},
                          Dictionary{{"STATION_MAC", neighborAddress(3).address},
                                     {"STATION_RSSI", -50},
                                     {"STATION_FENNEL_SERVICES", platform::Array{}}}));
}

}  // namespace
}  // namespace peerlink
