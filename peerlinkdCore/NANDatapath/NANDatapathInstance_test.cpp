// Both state machines on a scripted driver, which reports only what a test makes it report.

#include <gmock/gmock.h>

#include "peerlinkdCore/NANDatapath/NANDatapathInitiatorInstance.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "platform/log/Log.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/Failures.h"
#include "testing/ScriptedNAN.h"

namespace peerlink::NANDatapath {
namespace {

using testing::ElementsAre, testing::IsEmpty;
using Reason = hopkit::WiFiAwareTerminationReason;
using Address = hopkit::WiFiMACAddress;
using PortInfo = std::optional<hopkit::WiFiAwarePublishDatapathServiceSpecificInfo>;
using Handle = hopkit::WiFiAwarePublisherDataSessionHandle;
using Frame = NANActionFrameSubtype;

// Turns every callback into one line of text, so that a test can compare both the content and the
// order of what a client hears. The expectations rely on news() giving just the lines that have
// come since the last call.
struct DatapathClient : ToldClient, hopkit::WiFiAwareDatapathMsgportDelegate {
  void datapathStarted(std::uint8_t id, const Address&, std::uint32_t) override { subscribeStarted(id); }
  void datapathConfirmed(const Address& peer, const PortInfo&) override {
    // The number is the last byte of the peer's data address, not a datapath ID. An initiator test
    // with datapath 1 to responder address 2 therefore expects "started 1" and then "confirmed 2".
    told.push_back(fmt::format("confirmed {}", peer.data.back()));
  }
  void datapathUpdatedPeerRSSI(std::int32_t dBm) override { told.push_back(fmt::format("{} dBm", dBm)); }
  void datapathUpdatedInternetSharingPolicy(hopkit::PeerlinkInternetSharingPolicy policy) override {
    told.push_back(textOf(policy));
  }
  void datapathTerminated(Reason reason) override { told.push_back(textOf(reason)); }
  void publishDataConfirmed(const Handle& handle, std::uint32_t, const PortInfo&) override {
    // On the publishing side the number is the datapath ID, so "confirmed 1" means something else
    // here than it does for an initiator.
    told.push_back(fmt::format("confirmed {}", handle.datapathID));
  }
  void publishDataTerminated(const Handle& handle, Reason) override {
    // The reason is dropped, so the responder tests show that a session has ended and in which
    // order, but not why.
    told.push_back(fmt::format("terminated {}", handle.datapathID));
  }
};

struct ScriptedDatapaths : testing::Test, ScriptedNAN {
  void allowOpenDatapaths() { components->preferences.automaticallyUseEncryption.set(false); }

  // Both reports come back to back. A test that has to act in the middle of a reset reports the
  // two steps itself.
  void resetChip() {
    report(WatchdogResetStatus::inProgress);
    report(WatchdogResetStatus::complete);
  }

  // Without the SOS flag the same frame counts as a plain keep-alive, which renews the time limit
  // instead of restarting the datapath.
  static void tellFrame(NANDatapathInstance& datapath, bool isSOS) {
    NANGenericServiceProtocol frame;
    frame.setCustomFlag(NANCustomAttributes::Flag::watchdogResetTriggered, isSOS);
    onQueue([&] { datapath.handleOutOfBandFrame(frame); });
  }

  // The peer has two addresses: `peer` is the one for management frames, and `peerData` is the one
  // that its data interface uses. Mixing them up makes an event miss its datapath.
  const WiFiAddress peer = peerAddress(1), peerData = peerAddress(2);
  const std::shared_ptr<DatapathClient> client = std::make_shared<DatapathClient>();
  platform::LogCapture log;
};

struct InitiatorTest : ScriptedDatapaths {
  /// Lets a subscribe find the peer's publish 7, which requires security unless it is open.
  void discover(bool isOpen = false) {
    // The subscribe has to come first, because the discovery result below names it by its instance
    // ID, 1.
    subscribe();
    NANServiceDescriptorExtensionControl control;
    control.set(NANServiceDescriptorExtensionFlag::securityRequired, !isOpen);
    report(NANDiscoveryResultEvent{1, 7, peer, {}, announcement(7, 0, {}, control)});
    wish.discoveryResult = {.serviceName = "CHAT", .publishID = 7, .subscribeID = 1};
    wish.discoveryResult.publisherAddress = peer.macAddressObject();
  }

  std::shared_ptr<InitiatorInstance> request(
      const std::shared_ptr<InternetSharingAutomaticProviderPolicy>& policy = nullptr) {
    return onQueue([&] { return engine().createDatapath(client, wish, {}, policy); });
  }

  // The address is read from the driver at each call. After a test has changed it, the events
  // built here carry the new one and no longer match a datapath that was requested under the old
  // one.
  WiFiAddress own() const { return *driver->address; }
  void establish(std::uint8_t id = 1, std::uint16_t responder = 2) {
    // Events name a datapath by its ID and the initiator's data address. Here we are the
    // initiator, so that address is our own, and the responder's address is only the content of
    // the report.
    report(NANDataEstablishedEvent{id, own(), {}, peerAddress(responder)});
  }
  void endAtDriver(std::uint8_t id = 1) { report(NANDataTerminationEvent{id, own(), {}, Reason::timedOut}); }
  void failToSend(Frame frame) {
    report(NANDataManagementFrameTransferCompleteEvent{1, own(), frame, NANTransferCompleteStatus::dropped});
  }

  // The key has 32 bytes. A key of 31 is among the refused cases below.
  hopkit::WiFiAwareDatapathConfiguration wish{.pmk = platform::crypto::SecretBytes{ByteString(32, 7)}};
};

TEST_F(InitiatorTest, ARefusedRequestLeavesNothingBehind) {
  discover();
  const auto good = wish;
  // Each case starts again from the good wish, so that exactly one thing is wrong with it and the
  // errors cannot mask each other.
  const auto expectRefusal = [&](auto error, const std::function<void()>& spoil) {
    wish = good;
    spoil();
    EXPECT_THAT([&] { request(); }, failsWith(error));
  };
  expectRefusal(PeerlinkError::invalidRequest, [&] { wish.discoveryResult.serviceName = ""; });
  expectRefusal(PeerlinkError::invalidHandle, [&] { wish.discoveryResult.serviceName = "other"; });
  expectRefusal(PeerlinkError::invalidHandle, [&] { wish.discoveryResult.subscribeID = 2; });
  expectRefusal(PeerlinkError::invalidHandle, [&] { wish.discoveryResult.publishID = 8; });
  expectRefusal(PeerlinkError::invalidSecurityParameters, [&] { wish.pmk.reset(); });
  expectRefusal(PeerlinkError::invalidSecurityParameters, [&] {
    wish.pmk.reset();
    // The passphrase is present but empty, which must not pass for a key.
    wish.passphrase.emplace();
  });
  expectRefusal(PeerlinkError::invalidSecurityParameters, [&] { wish.pmk.emplace(31); });
  expectRefusal(PeerlinkError::invalidSecurityParameters, [&] {
    wish.pmk.reset();
    // A key ID alone does not replace the key.
    wish.pmkID.emplace(16);
  });
  // All parameters are valid in this case. The error is the driver's own, and it must reach the
  // client unchanged.
  expectRefusal(ScriptedDriver::refusal, [&] { driver->refusals["requestDatapath"] = 1; });
  // A publisher that does not ask for security gets no datapath by default, and never one from a client with a key.
  report(NANDiscoveryResultEvent{1, 7, peer, {}, announcement(7)});
  expectRefusal(PeerlinkError::invalidSecurityParameters, [&] { wish.pmk.reset(); });
  allowOpenDatapaths();
  // Nothing is spoiled here, so the wish still holds its key. Even with open datapaths allowed, a
  // client that asks for security must not get a datapath with a publisher that offers none.
  expectRefusal(PeerlinkError::invalidSecurityParameters, [] {});
  EXPECT_THAT(client->news(), IsEmpty());
  EXPECT_EQ(census().datapaths, 0U);
  simulation.runFor(4s);  // A driver that has refused a request may hold its datapath all the same.
  // The one ID left is that of the subscribe. The ID used for the request that the driver refused
  // has been given back by now.
  EXPECT_EQ(census().instanceIDs, 1U);
}

TEST_F(InitiatorTest, ARequestAlwaysNamesItsSubscribe) {
  discover();
  const NANCustomAttributes own{.datapathSubscribeID = 1, .publicKey = driver->lastSubscribe->oweKeys.publicKey()};
  request();
  // The client has given no service info, yet the request carries the subscribe ID and the public
  // key of the subscribe.
  EXPECT_EQ(driver->lastRequest->serviceSpecificInfo, NANGenericServiceProtocol{.vendorAttribute = own});
  // Datapaths with one peer negotiate in turn, so the next request would not reach the driver
  // before this one is established.
  establish();
  wish.serviceSpecificInfo = {{hopkit::WiFiAwareProtocolType::tcp, 80, "*"}};
  request();
  EXPECT_EQ(driver->lastRequest->serviceSpecificInfo,
            (NANGenericServiceProtocol{.port = 80, .transportProtocol = Layer3Protocol::tcp, .vendorAttribute = own}));
}

// Three kinds of failure share one retry count: a frame that was not sent, an end reported by the
// driver, and silence. One request and three repetitions make four calls to the driver, whatever
// the mix.
TEST_F(InitiatorTest, ARequestIsRepeatedThreeTimesWhateverMakesItFail) {
  discover();
  request();
  failToSend(Frame::datapathRequest);
  simulation.runFor(1ms);
  EXPECT_EQ(driver->count("requestDatapath"), 2U);
  failToSend(Frame::datapathRequest);
  // The second failure has left a repetition pending, and the transition made here must cancel it.
  // Otherwise the count after nine seconds would be 4 instead of 3.
  endAtDriver();  // This repeats the request at once, so the timer of the failure above must not.
  simulation.runFor(9s);
  EXPECT_EQ(driver->count("requestDatapath"), 3U);
  // Nothing has answered the third request, so the time limit of the state brings the fourth.
  // Eleven seconds have passed since the transition that started that limit.
  simulation.runFor(2s);
  EXPECT_EQ(driver->count("requestDatapath"), 4U);
  simulation.runFor(17s);
  EXPECT_EQ(driver->count("terminateDatapath"), 1U);
  // The repetitions are invisible to the client, which hears of one start and one end.
  EXPECT_THAT(client->news(), ElementsAre("started 1", "User Requested"));
  simulation.runFor(2s);
  EXPECT_EQ(census().instanceIDs, 1U);
}

TEST_F(InitiatorTest, AConfirmationRejectsAndIsRepeatedThreeTimes) {
  discover();
  request();
  report(NANDataHostAssistRequest{1, 7, own(), own()});
  // The assist request has caused the first confirmation. Failures one to three each repeat it,
  // and the fourth ends the datapath, which gives four confirmations in all.
  for (int failures = 0; failures < 4; ++failures) failToSend(Frame::datapathConfirm);
  EXPECT_EQ(driver->count("confirmDatapath"), 4U);
  EXPECT_THAT(client->news(), ElementsAre("started 1", "Timed Out"));
}

TEST_F(InitiatorTest, AFailureLetsThePublisherThroughTheFilterBecauseItsKeyMayHaveChanged) {
  discover();
  const auto datapath = request();
  EXPECT_TRUE(driver->lastSubscribe->bloomFilter);
  onQueue([&] { datapath->cancel(); });
  endAtDriver();
  // The subscribe must have been handed to the driver again, this time without a filter, for
  // otherwise the last one would still have the filter seen above.
  EXPECT_FALSE(driver->lastSubscribe->bloomFilter);
}

TEST_F(InitiatorTest, DatapathsWithOnePeerNegotiateInTurnUpToTheDriversLimit) {
  driver->limits.maximumDatapathSessionCount = 3;
  discover();
  // All three requests are accepted, but only the first goes to the driver. The others wait, and
  // they count towards the limit all the same, so a fourth is refused.
  for (int count = 0; count < 3; ++count) request();
  EXPECT_THAT([&] { request(); }, failsWith(PeerlinkError::insufficientResources));
  EXPECT_THAT(client->news(), ElementsAre("started 1"));
  simulation.runFor(1ms);
  establish(1);
  simulation.settle();
  // The first 2 is the last byte of the responder's address, the second is the ID of the next
  // datapath. The end of one negotiation lets the next begin.
  EXPECT_THAT(client->news(), ElementsAre("confirmed 2", "started 2"));
  simulation.runFor(17s);
  EXPECT_THAT(client->news(), IsEmpty());
  simulation.runFor(1s);
  // Waiting is limited too. One datapath has timed out, and the third was never started, as no
  // "started 3" has been told.
  EXPECT_THAT(client->news(), ElementsAre("Timed Out"));
}

TEST_F(InitiatorTest, AnIDIsTakenForAsLongAsTheDriverHoldsItsDatapath) {
  discover();
  const auto abandoned = request();
  // The driver refuses to end the datapath once, so it may go on using ID 1 although the client
  // has already been told of the end.
  driver->refusals["terminateDatapath"] = 1;
  onQueue([&] { abandoned->cancel(); });
  request();
  // This event belongs to the abandoned datapath. If ID 1 had been given to the second request,
  // the event would wrongly confirm it.
  establish(1);
  EXPECT_THAT(client->news(), ElementsAre("started 1", "Chip Failure", "started 2"));
  simulation.runFor(2s);
  // The withdrawal that was refused has been tried again.
  EXPECT_EQ(driver->count("terminateDatapath"), 2U);
  // Only this report frees ID 1, which is why the last request below starts as 1 and not as 3.
  endAtDriver(1);
  establish(2);
  wish.serviceType = hopkit::WiFiAwareServiceType::realtime;
  request();
  EXPECT_THAT(client->news(), ElementsAre("confirmed 2", "started 1"));
}

TEST_F(InitiatorTest, NoLateEventRevivesADatapathThatWasStopped) {
  discover();
  const auto datapath = request();
  onQueue([&] { datapath->cancel(); });
  // A handshake can still be under way in the driver when the client stops. None of the three
  // steps reported here may bring the datapath back, and a second cancel must not tell the client
  // of a second end.
  report(NANDataResponseReceivedEvent{1, 7, own(), peerData, peer});
  report(NANDataHostAssistRequest{1, 7, own(), own()});
  establish();
  endAtDriver();
  onQueue([&] { datapath->cancel(); });
  EXPECT_THAT(client->news(), ElementsAre("started 1", "User Requested"));
  EXPECT_EQ(driver->count("postPeerPresence"), 0U);
}

TEST_F(InitiatorTest, AResponseThatComesAgainDoesNotEndAnOpenDatapath) {
  discover();
  request();
  establish();
  report(NANDataResponseReceivedEvent{1, 7, own(), peerAddress(2), peer});
  // A minute is far longer than the limits of the handshake. Had the repeated response put the
  // datapath back into a negotiating state, it would have timed out by now.
  simulation.runFor(60s);
  EXPECT_THAT(client->news(), ElementsAre("started 1", "confirmed 2"));
}

TEST_F(InitiatorTest, AfterAResetAtEitherEndItIsConfirmedAgainOnlyForANewAddress) {
  discover();
  const auto datapath = request();
  establish();
  resetChip();
  simulation.runFor(3s);
  establish();
  // The new handshake has given the same responder address, so the client is not told again: its
  // connection is still valid.
  EXPECT_THAT(client->news(), ElementsAre("started 1", "confirmed 2"));

  tellFrame(*datapath, /*isSOS=*/true);
  // The driver's end is expected after the peer's reset and must not end a datapath that is about
  // to be requested again.
  endAtDriver();
  simulation.runFor(3s);
  establish(1, 3);
  // One request came from the client, one followed our own reset, and one followed the peer's.
  EXPECT_EQ(driver->count("requestDatapath"), 3U);
  EXPECT_THAT(client->news(), ElementsAre("confirmed 3"));
  // The entry for address 2 must be gone, not just joined by the new one.
  EXPECT_THAT(driver->neighbors, ElementsAre(testing::Pair(peerAddress(3).ipv6LinkLocalAddress(), peerAddress(3))));

  // The second SOS finds the datapath still recovering from the first, with no new handshake in
  // between. This ends it rather than starting yet another attempt.
  tellFrame(*datapath, /*isSOS=*/true);
  tellFrame(*datapath, /*isSOS=*/true);
  EXPECT_THAT(client->news(), ElementsAre("Timed Out"));
  EXPECT_THAT(driver->neighbors, IsEmpty());
}

TEST_F(InitiatorTest, ItIsNotRequestedAgainUnderAnAddressThatItsInterfaceHasLost) {
  discover();
  request();
  establish();
  // Our data address is part of the datapath's identifier, which is fixed for its life. After the
  // change it cannot be requested again under the old identifier, so the reset ends it and the
  // request count stays at 1.
  driver->address = peerAddress(9);
  report(MACAddressChangedEvent{});
  resetChip();
  simulation.runFor(3s);
  EXPECT_THAT(client->news(), ElementsAre("started 1", "confirmed 2", "Chip Failure"));
  EXPECT_EQ(driver->count("requestDatapath"), 1U);
}

TEST_F(InitiatorTest, ARequestThatHasCrossedAResetIsWithdrawnFromTheDriver) {
  discover();
  const auto datapath = request();
  resetChip();
  onQueue([&] { datapath->cancel(); });
  EXPECT_EQ(driver->count("terminateDatapath"), 1U);
  // The two IDs are those of the subscribe and of the cancelled datapath. The latter stays taken
  // until the driver reports the end below.
  EXPECT_EQ(census().instanceIDs, 2U);  // The driver's late reports must not reach another datapath.
  endAtDriver();
  EXPECT_THAT(client->news(), ElementsAre("started 1", "User Requested"));
  EXPECT_EQ(census().instanceIDs, 1U);
}

TEST_F(InitiatorTest, AnOpenDatapathSurvivesAResetUnlessItWasStoppedMeanwhile) {
  allowOpenDatapaths();
  discover(/*isOpen=*/true);
  wish.pmk.reset();
  const auto datapath = request();
  establish();
  resetChip();
  simulation.runFor(60s);
  // No new establishment is reported after the reset. Unlike a secure datapath, an open one simply
  // stays established.
  EXPECT_TRUE(datapath->isEstablished());

  report(WatchdogResetStatus::inProgress);
  // The cancel falls between the two reset reports. The client hears of the end at once, and the
  // driver has been told to end the datapath by the time the reset is complete.
  onQueue([&] { datapath->cancel(); });
  EXPECT_THAT(client->news(), ElementsAre("started 1", "confirmed 2", "Chip Failure"));
  report(WatchdogResetStatus::complete);
  EXPECT_EQ(driver->count("terminateDatapath"), 1U);
}

TEST_F(InitiatorTest, WithTheOptionItEndsWhenKeepAlivesStayAway) {
  components->preferences.enableUserspaceP2POptions.set(PreferenceDefaults::UserspaceP2POption::keepAliveTermination);
  discover();
  const auto datapath = request();
  establish();
  // The signal strength comes from a beacon, which is matched by the peer's management address.
  report(NANBeaconEvent{{.frameHeader = {.transmitterAddress = peer}}, {.rssi = {-60}}});
  answerTo([&](auto reply) { datapath->setWantsPeerRSSIUpdates(true, reply); });
  simulation.runFor(3s);
  EXPECT_THAT(client->news(), ElementsAre("started 1", "confirmed 2", "-60 dBm"));
  simulation.runFor(12s);
  // The keep-alive starts the limit anew, 15 seconds after the establishment. The datapath is
  // still open 17 seconds later, that is 32 after the establishment, and ends at 18, so the limit
  // counts from the last keep-alive.
  tellFrame(*datapath, /*isSOS=*/false);
  simulation.runFor(17s);
  EXPECT_TRUE(datapath->isEstablished());
  simulation.runFor(1s);
  EXPECT_EQ(datapath->state(), State::terminating);
}

TEST_F(InitiatorTest, WithoutStatisticsItLeavesThoseOfAnotherDatapathInTheKeepAlive) {
  discover();
  NANGenericServiceProtocol keepAlive;
  keepAlive.modifyCustomAttributes().internetSharingStatistics = NANInternetSharingStatistics::Requester{};
  // This datapath was not requested for internet sharing. It must leave the field alone rather
  // than clear what another datapath has put into the same frame.
  request()->takeInternetSharingStatistics(keepAlive);
  EXPECT_TRUE(keepAlive.customAttributes().internetSharingStatistics.has_value());
}

TEST_F(InitiatorTest, AProviderPolicyHearsOfTheBeginAndEndOfEachDatapath) {
  struct Policy : InternetSharingAutomaticProviderPolicy {
    bool addRequester(const WiFiAddress&, const std::optional<NANPMK>& pmk,
                      const NANPeerServiceIdentifier& parent) override {
      // The parent's instance ID is the datapath ID, so the map shows which datapaths have been
      // announced and not yet removed.
      keys[parent.instanceID] = pmk;
      return true;
    }
    void removedRequester(const WiFiAddress&, const NANPeerServiceIdentifier& parent) override {
      keys.erase(parent.instanceID);
    }
    std::optional<NANPMK> pmkForRequester(const WiFiAddress&) const override { return std::nullopt; }
    InternetSharingPolicyChannelState policyFor(const WiFiAddress&) const override {
      return InternetSharingPolicyChannelState::dfsChannel;
    }
    std::size_t satisfiedRequesterCount() const override { return 1; }
    std::map<std::uint8_t, std::optional<NANPMK>> keys;
  };
  const auto policy = std::make_shared<Policy>();
  discover();
  wish.internetSharingConfiguration = {.automatic = true, .provider = true};
  // The declarations are evaluated from left to right, so the three datapaths get the IDs 1, 2 and
  // 3.
  const auto first = request(policy), second = request(policy), neverEstablished = request(policy);
  establish(1);
  simulation.runFor(3s);
  establish(2);
  client->news();
  onQueue([&] { neverEstablished->cancel(); });
  endAtDriver(3);
  endAtDriver(1);
  // The driver gives a time-out as the reason for the end of datapath 1, but the client of a
  // sharing datapath hears of an internet sharing failure instead.
  EXPECT_THAT(client->news(), ElementsAre("User Requested", "IR Policy for DFS", "Internet Sharing Failure"));
  ASSERT_EQ(policy->keys.size(), 1U);
  EXPECT_TRUE(policy->keys.at(2) == NANPMK::fromData(wish.pmk->bytes()));
  for (int reports = 0; reports < 2; ++reports) {
    // The number of requesters is a present state and not a growing total, so a second report
    // gives 1 again and not the difference 0.
    EXPECT_EQ(onQueue([&] { return second->statisticsReport(peerData); }).second->infraRelayRequestersCount, 1U);
  }

  onQueue([&] { engine().datapaths().unsatisfiablePolicy(second->identifier(), "no internet"); });
  endAtDriver(2);
  EXPECT_THAT(client->news(), ElementsAre("IR Policy for DFS", "Internet Sharing Failure"));
  EXPECT_TRUE(policy->keys.empty());
}

struct ResponderTest : ScriptedDatapaths {
  using Assist = NANDataHostAssistRequest::Reason;

  ResponderTest() { radio.restoreInterface(standins::radio::Role::nan); }  // Clients are told its index.

  void offer(std::vector<platform::crypto::SecretBytes> keys = {platform::crypto::SecretBytes{ByteString(32, 7)}}) {
    hopkit::WiFiAwarePublishDatapathConfiguration datapath;
    // An empty list leaves the publish without a security configuration, instead of with one that
    // has no keys.
    if (!keys.empty()) datapath.securityConfiguration = {.pmkList = std::move(keys)};
    chat = onQueue([&, &engine = engine()] {
      return engine.createPublish(client, {.serviceName = "chat", .datapathConfiguration = datapath});
    });
    // What the client was told about the publish itself is thrown away, so that the tests see only
    // datapath news.
    client->news();
  }

  NANDataRequestReceivedEvent requestOf(std::uint8_t id, std::uint8_t dialogToken = 1) const {
    // The attribute repeats the ID and the data address that the event also carries. A test can
    // change one of the two to make them disagree.
    NANAttribute::DatapathExtension attribute{
        {.dialogToken = dialogToken, .initiatorDatapathInterfaceAddress = peerData, .datapathID = id}};
    return {id, chat->instanceID(), peer, peerData, {attribute}};
  }

  /// Gives the status with which the request is answered.
  Status ask(const NANDataRequestReceivedEvent& request, Assist reason = Assist::pmkMissing) {
    // The old answer is cleared, so that value() throws if this request gets none, instead of
    // returning the previous status.
    driver->lastResponse.reset();
    report(request);
    // The request alone is not answered. The response goes out when the driver asks for assistance
    // and says what it lacks.
    report(NANDataHostAssistRequest{request.datapathID, request.publishID, peer, peerData, {}, reason});
    return driver->lastResponse.value().status;
  }

  void establish(std::uint8_t id) { report(NANDataEstablishedEvent{id, peerData}); }
  void endAtDriver(std::uint8_t id) { report(NANDataTerminationEvent{id, peerData}); }
  Handle handle(std::uint8_t id) const { return {id, peerData.macAddressObject()}; }

  standins::radio::VirtualRadio& radio = standins::radio::VirtualRadio::current();
  std::shared_ptr<NANPublish::Instance> chat;
};

TEST_F(ResponderTest, TheAnswerFollowsFromTheKeyAndFromWhatTheDriverLacks) {
  offer();
  EXPECT_EQ(ask(requestOf(1), Assist::ndiMissing), Status::accepted);
  EXPECT_EQ(ask(requestOf(2), Assist::ndcAvailabilityMismatch), Status::continued);
  EXPECT_EQ(ask(requestOf(3), Assist::qosNotSatisfied), Status::rejected);
  // The same ID is asked for again after a rejection. The new request is judged afresh, and its
  // answer must carry its own dialog token, 99, for the peer to match it.
  EXPECT_EQ(ask(requestOf(3, 99)), Status::accepted);
  EXPECT_EQ(driver->lastResponse->dialogToken, 99);

  offer({});  // The key is to be agreed, but the request brings no public key.
  EXPECT_EQ(ask(requestOf(4)), Status::rejected);
  // The driver reports an establishment although the request was rejected. The datapath is ended
  // at the driver, and the client never hears a confirmation.
  establish(4);
  endAtDriver(4);
  EXPECT_EQ(driver->count("terminateDatapath"), 1U);
  EXPECT_THAT(client->news(), ElementsAre("terminated 4"));

  allowOpenDatapaths();
  offer({});
  EXPECT_EQ(ask(requestOf(5)), Status::accepted);
  EXPECT_FALSE(driver->lastResponse->securityConfiguration);
}

TEST_F(ResponderTest, EveryStepOfTheHandshakeHasItsLimit) {
  offer();
  // The three datapaths stand at different steps: 1 has only been received, 2 has been answered,
  // and for 3 the transfer of the answer has been reported as well.
  report(requestOf(1));
  ask(requestOf(2));
  ask(requestOf(3));
  report(NANDataManagementFrameTransferCompleteEvent{3, peerData, Frame::datapathResponse});
  simulation.runFor(10s);
  EXPECT_EQ(driver->count("terminateDatapath"), 0U);
  simulation.runFor(5s);
  EXPECT_EQ(driver->count("terminateDatapath"), 2U);
  simulation.runFor(6s);
  // Datapath 2 is the last to end, so its step has the longest limit. Just two responses were
  // sent, because 1 never came to that point.
  EXPECT_THAT(client->news(), ElementsAre("terminated 1", "terminated 3", "terminated 2"));
  EXPECT_EQ(driver->count("respondToDatapath"), 2U);
}

TEST_F(ResponderTest, AfterAResetItWaitsTenSecondsForTheRequestToBeRepeated) {
  offer();
  for (const std::uint8_t id : {1, 2}) {
    ask(requestOf(id));
    establish(id);
  }
  resetChip();
  // After the reset this end concerns the old handshake, so the responder goes on waiting for the
  // new request.
  endAtDriver(1);
  ask(requestOf(1));
  establish(1);
  // The wait is ten seconds, but limits are checked only every few seconds, so the test allows 14.
  // Datapath 1 is not confirmed twice, and 2 ends because its request was not repeated.
  simulation.runFor(14s);
  EXPECT_THAT(client->news(), ElementsAre("confirmed 1", "confirmed 2", "terminated 2"));
  EXPECT_EQ(driver->neighbors.size(), 1U);
}

TEST_F(ResponderTest, ASessionIsReportedWhenThereIsAnInterfaceForIt) {
  offer();
  radio.removeInterface(standins::radio::Role::nan);
  ask(requestOf(1));
  establish(1);
  // Without an interface there is no index to give to the client, so the establishment is kept
  // from it. The handshake after the reset brings the confirmation.
  EXPECT_THAT(client->news(), IsEmpty());
  radio.restoreInterface(standins::radio::Role::nan);
  resetChip();
  ask(requestOf(1));
  establish(1);
  EXPECT_THAT(client->news(), ElementsAre("confirmed 1"));
}

TEST_F(ResponderTest, NoRequestTakesOverTheDatapathOfAnotherPeer) {
  offer();
  ask(requestOf(1));
  establish(1);
  auto forged = requestOf(1);
  // Only the addresses in the event change. The attribute still names the data address and ID of
  // the confirmed session, so the two sources disagree.
  forged.initiatorManagementAddress = forged.initiatorDataAddress = peerAddress(9);
  report(forged);
  EXPECT_TRUE(log.contains("Terminated datapath request from 06:00:00:00:00:09[1]"));
  EXPECT_THAT(client->news(), ElementsAre("confirmed 1"));

  // A responder under our own address would end the initiator that gets its identifier later.
  auto reflected = forged;
  reflected.attributes = {NANAttribute::Datapath{.initiatorDatapathInterfaceAddress = *driver->address}};
  report(reflected);
  EXPECT_EQ(census().datapaths, 1U);

  // When the driver itself has given the identifier away, the newcomer does not inherit the confirmed session.
  forged.initiatorDataAddress = peerData;
  report(forged);
  EXPECT_THAT(client->news(), ElementsAre("terminated 1"));
  EXPECT_THAT(driver->neighbors, IsEmpty());
}

TEST_F(ResponderTest, APeerHasItsAddressAlthoughAStrangerAnnouncesIt) {
  offer();
  // The stranger announces an interface identifier that belongs to the friend's link-local
  // address, and so claims that address for itself.
  const auto strangersData = peerAddress(9), friendsData = peerData;
  const auto linkLocal = friendsData.ipv6LinkLocalAddress();
  const auto connect = [&](std::uint8_t id, const WiFiAddress& initiator) {
    const NANAttribute::DatapathExtension attribute{
        {.initiatorDatapathInterfaceAddress = initiator, .datapathID = id},
        InterfaceIdentifier::fromData(ByteView{linkLocal.address}.last(InterfaceIdentifier::length))};
    report(NANDataRequestReceivedEvent{id, chat->instanceID(), peer, initiator, {attribute}});
    report(NANDataEstablishedEvent{id, initiator});
  };
  connect(1, strangersData);
  connect(2, friendsData);
  // The stranger connects both before and after the friend, so neither order may let it take the
  // entry. It is entered under the address derived from its own data address instead.
  connect(3, strangersData);
  EXPECT_EQ(driver->neighbors[linkLocal], friendsData);
  EXPECT_EQ(driver->neighbors[strangersData.ipv6LinkLocalAddress()], strangersData);
  // The entry of the friend must also outlive the datapaths of the stranger that claimed it.
  for (const std::uint8_t id : {1, 3}) report(NANDataTerminationEvent{id, strangersData});
  EXPECT_THAT(driver->neighbors, ElementsAre(testing::Pair(linkLocal, friendsData)));
}

TEST_F(ResponderTest, AFloodOfRequestsIsBoundedAndDrainsAway) {
  offer();
  for (std::uint16_t number = 0; number < 2 * NANDatapathTable::mostResponders; ++number) {
    const NANAttribute::Datapath attribute{.initiatorDatapathInterfaceAddress = peerAddress(number)};
    // All requests use ID 1, but each has another initiator address, so each would be a datapath
    // of its own.
    report(NANDataRequestReceivedEvent{1, 1, peer, peerAddress(number), {attribute}});
  }
  EXPECT_EQ(census().datapaths, NANDatapathTable::mostResponders);
  // No request is ever answered, so the limit of the first step clears them all.
  simulation.runFor(16s);
  EXPECT_EQ(census().datapaths, 0U);
}

TEST_F(ResponderTest, ANeighborThatKeepsAskingDoesNotHoldOffTheKeepAlives) {
  offer();
  ask(requestOf(1));
  establish(1);
  driver->outOfBandFrames.clear();  // The first keep-alive does not wait.
  for (int requests = 0; requests < 3; ++requests) {
    simulation.runFor(2500ms);
    ask(requestOf(2), Assist::qosNotSatisfied);
    report(NANDataManagementFrameTransferCompleteEvent{2, peerData, Frame::datapathResponse});
    endAtDriver(2);
  }
  // The three rounds take 7.5 seconds, in which one keep-alive falls due. It would be missing if
  // each short negotiation put it off again.
  EXPECT_EQ(driver->outOfBandFrames.size(), 1U);
}

TEST_F(ResponderTest, EachRequestToEndASessionIsAnsweredWhenItHasEnded) {
  offer();
  ask(requestOf(1));
  int answers = 0;
  onQueue([&] {
    for (int count = 0; count < 2; ++count) {
      chat->terminateDataSession(handle(1), [&](platform::msgport::Answer<PeerlinkError> answer) {
        // Both calls come before the session is established. The handlers are kept until the
        // driver reports the end, and neither the establishment nor the first handler may use up
        // the other.
        answers += answer == decltype(answer){PeerlinkError::success} ? 1 : 0;
      });
    }
  });
  establish(1);
  EXPECT_EQ(answers, 0);
  endAtDriver(1);
  EXPECT_EQ(answers, 2);
  EXPECT_THAT(client->news(), ElementsAre("terminated 1"));
}

TEST_F(ResponderTest, EachSessionHasABaselineOfItsOwnThatANoticeMoves) {
  offer();
  ask(requestOf(1));
  ask(requestOf(2));
  const auto errorsAt = [&](std::uint64_t total, std::uint8_t id) {
    driver->sessionTotals.txErrorCount = total;
    hopkit::WiFiAwareDataSessionStatisticsReport report;
    onQueue([&] {
      chat->generateStatisticsReport(handle(id),
                                     [&](const auto& answer) { report = std::get<0>(answer).second.value(); });
    });
    return report.txErrorCount;
  };
  // The first report gives the whole total and sets the baseline to 10. Later reports leave it
  // there: 13 gives 3, and 15 gives 5 rather than 2.
  EXPECT_EQ(errorsAt(10, 1), 10U);
  EXPECT_EQ(errorsAt(13, 1), 3U);
  EXPECT_EQ(errorsAt(15, 1), 5U);
  // Session 2 has not been reported on before, so the baseline of session 1 must not reduce its
  // total.
  EXPECT_EQ(errorsAt(15, 2), 15U);
  platform::postNotice(NANStatisticsBaseline::resetNotification);
  simulation.settle();
  // The notice has moved the baseline to the total at that time, 15, which leaves 16 - 15 = 1.
  EXPECT_EQ(errorsAt(16, 1), 1U);
}

TEST_F(ResponderTest, ItHoldsMessagesBackWhileItNegotiates) {
  offer();
  ask(requestOf(3));
  answerTo([&](auto reply) { chat->sendMessage({1}, peer.macAddressObject(), 7, reply); });
  // No datapath 4 is known here. Its establishment must neither release the message that waits for
  // datapath 3 nor count as an open datapath.
  establish(4);
  EXPECT_THAT(driver->followUps, IsEmpty());
  establish(3);
  EXPECT_EQ(driver->followUps.size(), 1U);
  EXPECT_EQ(engine().datapaths().establishedDatapathCount(), 1U);
}

TEST_F(ResponderTest, ALowLatencyDatapathWithASingleBandPeerMovesTheDataCluster) {
  const auto slots = [&] {
    const auto& entry = nan().settings().dataCluster.get().scheduleEntries.at(0);
    return fmt::format("{} {}", entry.mapID, entry.timeBitmap);
  };
  subscribe();
  EXPECT_EQ(slots(), "0 00");
  publish();
  EXPECT_EQ(slots(), "0 02");
  const ResponseConfiguration answer{.instanceID = 3,
                                     .initiatorDataAddress = peerData,
                                     .serviceName = *NANServiceName::validate("chat"),
                                     .serviceType = ServiceType::lowLatency};
  onQueue([&, &table = engine().datapaths()] {
    // The responder is filed in the table directly, without a request or a publisher, since only
    // its service type and its peer matter for the schedule.
    table.fileResponder(
        std::make_shared<ResponderInstance>(table, answer, std::weak_ptr<ResponderInstance::Publisher>{}));
  });
  EXPECT_EQ(slots(), "1 0002");
  endAtDriver(3);
  // The end of the datapath must bring back the schedule of the publish, not that of the subscribe
  // alone.
  EXPECT_EQ(slots(), "0 02");
}

}  // namespace
}  // namespace peerlink::NANDatapath
