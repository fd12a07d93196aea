/*
 * Checks the keep-alive exchange in simulated time. The fixture drives one engine with a scripted
 * driver: `establish` sets up datapaths, `framesAfter` acknowledges and collects what the engine
 * sends, and the `receive` helpers play the frames of `peer`. The tests then look at the frames
 * sent, at the states of the datapaths, and at the identifiers that the driver is told to keep
 * alive. The last test lets two whole nodes talk to each other instead.
 */
#include <gmock/gmock.h>

#include "peerlinkdCore/NANDatapath/NANDatapathInitiatorInstance.h"
#include "testing/Node.h"
#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

constexpr auto endsSilentDatapaths = PreferenceDefaults::UserspaceP2POption::keepAliveTermination;

/// One peer has a secure and an open datapath, and another peer has an open one.
struct KeepAlives : testing::Test, ScriptedNAN {
  using Datapath = std::shared_ptr<NANDatapath::InitiatorInstance>;
  using Identifiers = std::vector<NANPeerServiceIdentifier>;
  using Category = NANActionFrame::Category;

  // The subscribe must come first, because the discovery results and the requests in `establish`
  // name it by the ID 1.
  void SetUp() override {
    components->preferences.automaticallyUseEncryption.set(false);
    components->preferences.enableUserspaceP2POptions.set({endsSilentDatapaths});
    subscribe();
    secure = establish(peer, 1, /*isSecure=*/true);
    open = establish(peer, 2, /*isSecure=*/false);
    foreign = establish(otherPeer, 3, /*isSecure=*/false);
    // The open datapaths set off no round of their own. Collecting the frame here also means that
    // each test starts with an empty list.
    EXPECT_EQ(framesAfter(0s).size(), 1U);  // The peer of the secure datapath learns the UUID at once.
  }

  // Plays a whole setup: the peer's publish is discovered, a client asks for a datapath to it, and
  // the driver reports it as established. For a secure datapath the announcement demands security
  // and the request brings a key. The publish ID tells the two datapaths of `peer` apart.
  Datapath establish(WiFiAddress address, std::uint8_t publishID, bool isSecure) {
    NANServiceDescriptorExtensionControl control;
    control.set(NANServiceDescriptorExtensionFlag::securityRequired, isSecure);
    report(NANDiscoveryResultEvent{1, publishID, address, {}, announcement(publishID, 0, {}, control)});
    hopkit::WiFiAwareDatapathConfiguration wish;
    if (isSecure) wish.pmk.emplace(ByteString(32, 7));
    wish.discoveryResult = {.serviceName = "chat", .publishID = publishID, .subscribeID = 1};
    wish.discoveryResult.publisherAddress = address.macAddressObject();
    const auto client = std::make_shared<hopkit::WiFiAwareDatapathMsgportDelegate>();
    auto datapath = onQueue([&] { return engine().createDatapath(client, wish); });
    report(NANDataEstablishedEvent{datapath->identifier().instanceID, *driver->address, {}, address});
    return datapath;
  }

  /// Lets the time pass, acknowledges what the daemon has sent, and gives those frames.
  std::vector<ScriptedDriver::OutOfBandFrame> framesAfter(TimeInterval time) {
    simulation.runFor(time);
    // Three reports are more than a round of the fixture needs, which has two peers. The list is
    // taken only afterwards, so a frame that had to wait for an acknowledgement is included.
    for (int count = 0; count < 3; ++count) {
      report(NANOOBActionFrameTrasmitStatus{.result = NANOOBActionFrameTrasmitStatus::Result::success});
    }
    return std::exchange(driver->outOfBandFrames, {});
  }

  void receive(bool isProtected, NANCustomAttributes attributes) {
    report(NANOOBActionFrameReceivedEvent{
        peer, {}, NANActionFrame::vendorSpecific(isProtected, {.vendorAttribute = std::move(attributes)})});
  }
  void receiveKeepAlive(bool isProtected, platform::UUID uuid) {
    // Only `secure` is listed, so such a frame does not refresh `open`, although both belong to
    // the same peer.
    receive(isProtected, {.keepAliveUUID = uuid, .keepAliveDatapathIdentifiers = Identifiers{secure->identifier()}});
  }
  void receiveSOS(std::optional<platform::UUID> uuid) {
    receive(false, {.flags = {NANCustomAttributes::Flag::watchdogResetTriggered}, .keepAliveUUID = uuid});
  }

  static const NANCustomAttributes& contentOf(const ScriptedDriver::OutOfBandFrame& sent) {
    return sent.frame.serviceSpecificInfo.customAttributes();
  }

  const WiFiAddress peer = peerAddress(1), otherPeer = peerAddress(2);
  Datapath secure, open, foreign;
};

TEST_F(KeepAlives, EachPeerGetsOneAndOnlyAProtectedOneCarriesTheUUIDThatTheSOSRepeats) {
  const auto first = framesAfter(7s);
  ASSERT_EQ(first.size(), 2U);
  EXPECT_EQ(first[0].peer, peer);
  EXPECT_EQ(first[0].frame.category, Category::pdpaActionCategory);
  // One frame lists both datapaths of `peer`, and the secure one makes the whole frame protected.
  EXPECT_EQ(contentOf(first[0]).keepAliveDatapathIdentifiers, (Identifiers{secure->identifier(), open->identifier()}));
  const auto uuid = contentOf(first[0]).keepAliveUUID;
  EXPECT_TRUE(uuid);
  EXPECT_EQ(first[1].frame.category, Category::publicActionCategory);
  // Comparing the complete attributes also proves that the unprotected frame carries no UUID.
  EXPECT_TRUE(contentOf(first[1]) ==
              NANCustomAttributes{.keepAliveDatapathIdentifiers = Identifiers{foreign->identifier()}});
  EXPECT_TRUE(framesAfter(4s).empty());
  // The second round repeats the UUID of the first, because only a reset replaces it.
  EXPECT_EQ(contentOf(framesAfter(2s).at(0)).keepAliveUUID, uuid);

  report(WatchdogResetStatus::inProgress);
  report(WatchdogResetStatus::complete);
  const auto sos = framesAfter(0s);
  // `otherPeer` has only an open datapath and gets no SOS.
  ASSERT_EQ(sos.size(), 1U);
  EXPECT_EQ(sos[0].frame.category, Category::publicActionCategory);
  EXPECT_TRUE(contentOf(sos[0]) == (NANCustomAttributes{.flags = {NANCustomAttributes::Flag::watchdogResetTriggered},
                                                        .keepAliveUUID = uuid}));
  EXPECT_TRUE(framesAfter(4s).empty());
  // The reset has cleared the UUID, so the peer counts as untold once its secure datapath is
  // established again, and it is given a new one.
  report(NANDataEstablishedEvent{secure->identifier().instanceID, *driver->address, {}, peer});
  const auto renewed = contentOf(framesAfter(4s).at(0)).keepAliveUUID;
  EXPECT_TRUE(renewed && renewed != uuid);
}

TEST_F(KeepAlives, EachPeerHasItsTurnHoweverLongOneFrameTakes) {
  // No keep-alives arrive in this test, so the datapaths must not end for being silent.
  components->preferences.enableUserspaceP2POptions.set({});
  establish(peerAddress(3), 4, /*isSecure=*/false);
  std::set<WiFiAddress> served;
  // An acknowledgement comes only every three seconds, so the frames for three peers take nine,
  // which is longer than the least interval of five. If rounds did not wait for the queue to
  // empty, newer frames would keep overtaking the oldest.
  for (int second = 0; second < 27; second += 3) {
    simulation.runFor(3s);
    report(NANOOBActionFrameTrasmitStatus{.result = NANOOBActionFrameTrasmitStatus::Result::success});
    for (const auto& sent : std::exchange(driver->outOfBandFrames, {})) {
      // The first four turns are left out. The five from second 12 to second 24 are enough for a
      // frame to each of the three peers.
      if (second >= 12) served.insert(sent.peer);
    }
  }
  EXPECT_EQ(served.size(), 3U);
}

TEST_F(KeepAlives, OneRefreshesOnlyTheListedDatapathsOfItsSender) {
  const NANPeerServiceIdentifier unknown{9, peer};
  // At the end `secure` has been silent for 10 seconds and the other two for 20, so the limit must
  // lie between these.
  simulation.runFor(10s);
  receive(false, {.keepAliveDatapathIdentifiers = Identifiers{secure->identifier(), foreign->identifier(), unknown}});
  // `foreign` is dropped because its peer is not the sender, while the identifier that the table
  // does not know is passed on.
  EXPECT_EQ(driver->keptAlive, (Identifiers{secure->identifier(), unknown}));
  simulation.runFor(10s);
  EXPECT_TRUE(secure->isEstablished());
  EXPECT_FALSE(open->isEstablished());
  EXPECT_FALSE(foreign->isEstablished());
}

TEST_F(KeepAlives, AnSOSReachesASecureDatapathOnlyWithTheUUIDOfTheLastProtectedKeepAlive) {
  const auto uuid = platform::UUID::random(), forged = platform::UUID::random();
  // Without a UUID the SOS reaches `open` alone. That `secure` has ignored it shows in the check
  // after the wrong guess.
  receiveSOS(std::nullopt);
  EXPECT_EQ(open->state(), NANDatapath::State::waitingToRequest);
  receiveKeepAlive(/*isProtected=*/true, uuid);
  // This frame is unprotected, so the forged UUID does not replace the stored one, and the SOS
  // that repeats it fails.
  receiveKeepAlive(/*isProtected=*/false, forged);
  receiveSOS(forged);
  receiveSOS(uuid);  // The wrong guess has used the UUID up.
  EXPECT_TRUE(secure->isEstablished());

  // A new protected keep-alive stores the UUID again, after which the same SOS is accepted.
  receiveKeepAlive(/*isProtected=*/true, uuid);
  receiveSOS(uuid);
  EXPECT_EQ(secure->state(), NANDatapath::State::waitingToRequest);
  EXPECT_TRUE(foreign->isEstablished());
}

TEST(KeepAlivesOnTheAir, HoldADatapathThroughAResetOfTheResponderUntilTheyStop) {
  platform::Simulation simulation;
  const Node::Setup setup{.preferences = {{"enableUserspaceP2POptions", rawValue(endsSilentDatapaths)}}};
  Node alice{simulation, "alice", setup}, bob{simulation, "bob", setup};
  const Publication chat{{.serviceName = "chat"}, alice.client.queue};
  const Subscription search{{.serviceName = "chat"}, bob.client.queue};
  ASSERT_TRUE(simulation.runUntil([&] { return !search.found.empty(); }, 15s));
  const DataLink link{{.discoveryResult = search.found[0]}, bob.client.queue};
  simulation.runFor(60s);
  // The link has to be up a minute later, with still just one data session at the publisher.
  alice.radio().reset();
  simulation.runFor(60s);
  EXPECT_TRUE(link.isUp());
  EXPECT_EQ(chat.dataSessions.size(), 1U);

  // From here on only alice's out-of-band frames are refused. Her silence must end the datapath at
  // both ends within 21 seconds.
  alice.radio().refuse(
      {.status = platform::errors::busy, .number = platform::drvbus::Request::nanOutOfBandActionFrame});
  simulation.runFor(21s);
  EXPECT_FALSE(link.isUp());
  EXPECT_TRUE(chat.dataSessions.empty());
}

}  // namespace
}  // namespace peerlink
