/*
 * Plays the far side of the pairing exchange against one publish or one subscribe of ours, and
 * checks which follow-ups go out, what the client hears and which datapath key results. The
 * scripted driver collects outgoing follow-ups until `sent()` takes and confirms them, while
 * `report()` feeds in what the radio would have received. Both fixtures share the two identities,
 * the peer's OWE keys and its information, and tests change the latter two between steps to play a
 * restarted or updated peer. Where a test calls `pair()` matters, since a request that comes
 * earlier has to wait for the identity.
 */
#include <gmock/gmock.h>

#include "PeerFabric/Pairing/InMemoryCredstore.h"
#include "peerlinkdCore/NANDiscovery/NANPublishAuthenticator.h"
#include "platform/log/Log.h"
#include "testing/Failures.h"
#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

using testing::ElementsAre, testing::IsEmpty;

/// One publish or subscribe of ours, and a device whose side of the exchange the test plays. That device trusts us;
/// `pair()` makes us trust it.
struct AuthenticationTest : testing::Test, ScriptedNAN {
  using Message = NANGenericServiceProtocol;
  static constexpr auto pairing = hopkit::WiFiAwareAuthenticationType::credstore;

  // The key store must be in place before any service starts. The derived fixtures start theirs in
  // member initialisers, which run after this body.
  AuthenticationTest() {
    components->longTermKeyStore = LongTermPairingKeyStore{ourStorage};
    ourStorage->storePrivateIdentity(ourIdentity, chat);
  }

  void pair() {
    onQueue([&] { ourStorage->storePublicIdentity(peerKeys.myIdentity.publicIdentity(), chat, true); });
  }
  LongTermPairingKeys::LocalService peerService() const { return {peerOWE, peer, peerInfo}; }
  WiFiAddress ourAddress() { return nan().macAddress.get(); }

  /// Gives the follow-ups that we have sent since the last call, and lets the driver confirm them.
  std::vector<Message> sent() {
    // The list is emptied before the first confirmation is reported. A follow-up that a
    // confirmation sets off therefore lands in the fresh list and shows up in the next call,
    // instead of changing the list under the loop.
    std::vector<Message> messages;
    for (const auto& [to, message] : std::exchange(driver->followUps, {})) {
      messages.push_back(message);
      report(NANFollowUpTransferCompleteEvent{1, to.instanceID, to.peerAddress, NANTransferCompleteStatus::success});
    }
    return messages;
  }

  platform::LogCapture log;
  const NANServiceName chat = *NANServiceName::validate("chat");
  const std::shared_ptr<KeyStorage> ourStorage = std::make_shared<InMemoryCredstore>();
  const PrivateIdentity ourIdentity = PrivateIdentity::generate();
  const WiFiAddress peer = peerAddress(1);
  OWEKeys peerOWE = OWEKeys::generate();
  Message peerInfo{.instanceName = "Kitchen"};
  // Initialised from `chat` and `ourIdentity`, so it has to be declared after both.
  const LongTermPairingKeys peerKeys{
      PrivateIdentity::generate(),
      PairedDevices::watching(chat, std::make_shared<InMemoryCredstore>(), {ourIdentity.publicIdentity()})};
};

TEST_F(AuthenticationTest, InformationMustLeaveRoomForProofAndSeal) {
  // One limit has to hold wherever information enters: starting a publish, starting a subscribe
  // and updating a running publish. One byte more makes the first two throw, while the update
  // gives its refusal to the reply.
  const auto largest = driver->maximumServiceInfoSize() - 4 - 3 - authenticationMessageOverhead;
  const auto offer = [&](std::size_t size) {
    return publish(
        {.serviceName = "chat", .serviceSpecificInfo = {{.blob = ByteString(size)}}, .authenticationType = pairing});
  };
  const auto service = offer(largest);
  EXPECT_THAT([&] { offer(largest + 1); }, failsWith(PeerlinkError::invalidRequest));
  EXPECT_THAT([&] { subscribe({"chat", ByteString(largest + 1), {}, pairing}); },
              failsWith(PeerlinkError::invalidRequest));
  EXPECT_EQ(answerTo([&](auto reply) {
              service.instance->updateServiceSpecificInfo({{.blob = ByteString(largest + 1)}}, reply);
            }),
            PeerlinkError::invalidRequest);
}

struct PublishAuthenticationTest : AuthenticationTest {
  // Takes the news of the start itself away, so that tests see what comes afterwards.
  PublishAuthenticationTest() { service.client->news(); }

  // Made from the information that the driver was last told to publish and from the present
  // `peerOWE`. It holds no subscribe ID, because that comes with the follow-up in `receive()`.
  Message request() {
    return peerKeys
        .generateAuthenticationRequest(ourAddress(), driver->lastPublish->serviceSpecificInfo(), peerService())
        .value()
        .message;
  }
  // Flips one bit in the last byte of the sealed signature and leaves the rest as in a genuine
  // request, so that a refusal can be put down to the signature.
  Message forgery() {
    auto message = request();
    message.modifyCustomAttributes().encryptedSignature->back() ^= 1;
    return message;
  }
  void receive(std::uint8_t subscribeID, const Message& message) { report(followUp(1, {subscribeID, peer}, message)); }

  // Asks as an incoming datapath request would. None means that no authentication stands for this
  // subscribe ID.
  std::optional<NANPMK> datapathKey(std::uint8_t subscribeID) {
    // The OWE key in the request must not get a datapath past the authentication.
    const Message info{.vendorAttribute =
                           NANCustomAttributes{.datapathSubscribeID = subscribeID, .publicKey = peerOWE.publicKey()}};
    return service.instance->pmk(peer, NANServiceInfo::fromGenericServiceProtocol(info, Message::AttributeFilter::all));
  }

  const Service<NANPublish::Instance> service = publish({.serviceName = "chat", .authenticationType = pairing});
  const Message hello{.blob = copyOf(asBytes("hello"))};
};

TEST_F(PublishAuthenticationTest, OnlyAnAuthenticatedSubscriberIsHeardAndGetsAKey) {
  pair();
  receive(5, hello);
  receive(5, forgery());
  EXPECT_THAT(sent(), IsEmpty());
  EXPECT_FALSE(datapathKey(5));
  EXPECT_THAT(service.client->news(), IsEmpty());

  receive(5, request());
  const auto response = sent().at(0);
  // Once the subscriber is authenticated, neither a bad request nor our own response sent back to
  // us may undo that. The greeting is still delivered, and the key is still the one that the peer
  // computes from the first response.
  receive(5, forgery());
  receive(5, response);
  receive(5, hello);
  EXPECT_THAT(service.client->news(), ElementsAre("hello"));
  EXPECT_EQ(datapathKey(5).value(), peerOWE.pmk(*response.customAttributes().publicKey, OWEKeys::Role::subscriber));
  EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(PublishAuthenticationTest, ARepeatedRequestIsAnsweredButAReplayUnderAnotherIDIsNot) {
  pair();
  const auto recorded = request();
  receive(5, recorded);
  // Takes the first response away, so that the one counted at the end belongs to the repetition. A
  // repetition under the same ID deserves an answer because the response may have been lost.
  sent();
  receive(6, recorded);
  EXPECT_THAT(sent(), IsEmpty());
  EXPECT_FALSE(datapathKey(6));
  receive(5, recorded);
  EXPECT_EQ(sent().size(), 1U);
}

TEST_F(PublishAuthenticationTest, TheRequestOfAnEndedSubscribeDoesNotDisplaceItsSuccessor) {
  pair();
  const auto recorded = request();
  receive(5, recorded);
  // New OWE keys under the same subscribe ID stand for a subscriber that has started again. The
  // older request must then neither bring back the old key under 5 nor earn one under 6.
  peerOWE = OWEKeys::generate();
  receive(5, request());
  const auto key = datapathKey(5).value();
  receive(5, recorded);
  receive(6, recorded);
  EXPECT_TRUE(datapathKey(5) == key);
  EXPECT_FALSE(datapathKey(6));
}

TEST_F(PublishAuthenticationTest, AResponseIsNotRepeatedOnceItsInformationHasChanged) {
  pair();
  for (const bool hasChanged : {false, true}) {
    receive(5, request());
    if (hasChanged) {
      const auto update = [&](auto reply) { service.instance->updateServiceSpecificInfo({{"Attic"}}, reply); };
      EXPECT_EQ(answerTo(update), PeerlinkError::success);
    }
    // Clears the list by hand, because `sent()` would confirm the response as delivered. The
    // failure reported next makes the publisher repeat it in the first round, but not in the
    // second, where the response would carry outdated information.
    driver->followUps.clear();
    report(NANFollowUpTransferCompleteEvent{1, 5, peer, NANTransferCompleteStatus::retriesExceeded});
    EXPECT_EQ(sent().size(), hasChanged ? 0U : 1U);
  }
}

TEST_F(PublishAuthenticationTest, TheNewestRequestWaitsEightSecondsForItsIdentity) {
  receive(5, forgery());
  simulation.runFor(7s);
  receive(5, request());
  // When the identity arrives at 15 s, the forgery is 15 s old and the genuine request exactly 8
  // s, which still counts. The newer one has taken the older one's place, so there is a single
  // response.
  simulation.runFor(8s);
  pair();
  EXPECT_EQ(sent().size(), 1U);
  EXPECT_TRUE(datapathKey(5));
}

TEST_F(PublishAuthenticationTest, AnOlderRequestIsNotAnswered) {
  receive(5, request());
  // One millisecond past the limit that the test above just meets.
  simulation.runFor(8001ms);
  pair();
  EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(PublishAuthenticationTest, AFloodOfForgeriesDisplacesWaitingRequestsButNoAuthentication) {
  // Each forgery comes from another address, so together they fill all waiting places. The second
  // that passes first makes them newer than the request, yet is far too short for the request to
  // expire.
  const auto flood = [&, forged = forgery()](std::uint8_t subscribeID) {
    simulation.runFor(1s);
    for (std::size_t count = 0; count < NANPublish::Authenticator::mostPending; ++count) {
      report(followUp(1, {subscribeID, peerAddress(2 + count)}, forged));
    }
  };
  receive(5, request());
  flood(1);
  pair();
  EXPECT_FALSE(datapathKey(5));

  // The peer is paired by now, so this request is authenticated on arrival and does not wait where
  // a flood could displace it.
  receive(5, request());
  flood(2);
  EXPECT_TRUE(datapathKey(5));
}

struct SubscribeAuthenticationTest : AuthenticationTest {
  SubscribeAuthenticationTest() { news(); }

  std::vector<std::string> news() const { return service.client->news(); }
  bool isFiltered() const { return driver->lastSubscribe->bloomFilter.has_value(); }

  // The name in the open announcement differs from the one in the sealed response, so a test would
  // notice if the subscriber reported what it heard before the exchange. The token is made with
  // `peerOWE` even if `keys` are others.
  NANAttribute::List publishOf(const OWEKeys& keys, std::uint8_t publishID = 7, std::uint8_t indicator = 0) const {
    const NANCustomAttributes announced{.publicKey = keys.publicKey(),
                                        .publisherAuthenticationToken = peerKeys.authenticationToken(peerOWE, peer)};
    return announcement(publishID, indicator, {.instanceName = "Not sealed", .vendorAttribute = announced});
  }
  // A different `indicator` tells the subscriber that the publisher's information has changed.
  void hear(std::uint8_t publishID = 7, std::uint8_t indicator = 0) {
    report(NANDiscoveryResultEvent{1, publishID, peer, {}, publishOf(peerOWE, publishID, indicator)});
  }
  Message responseTo(const Message& request) {
    return peerKeys.generateAuthenticationResponse(ourAddress(), request, peerService()).value().message;
  }
  void receive(const Message& message, std::uint8_t publishID = 7) { report(followUp(1, {publishID, peer}, message)); }

  const Service<NANSubscribe::Instance> service = subscribe({.serviceName = "chat", .authenticationType = pairing});
};

TEST_F(SubscribeAuthenticationTest, ReportsAPublisherOnlyAfterEachExchange) {
  pair();
  hear();
  hear();
  const auto requests = sent();
  ASSERT_EQ(requests.size(), 1U);
  // Our own request coming back is no response, and a message before the exchange is complete is
  // not passed on.
  receive(requests.front());
  receive({.blob = copyOf(asBytes("too early"))});
  EXPECT_THAT(news(), IsEmpty());

  receive(responseTo(requests.front()));
  hear();
  receive({.blob = copyOf(asBytes("hello"))});
  EXPECT_THAT(news(), ElementsAre("found 7 Kitchen", "hello"));
  EXPECT_THAT(sent(), IsEmpty());

  // The changed indicator makes the earlier result void: the publisher is lost and its key is gone
  // until a second exchange succeeds.
  peerInfo = {};
  hear(7, 1);
  EXPECT_THAT(news(), ElementsAre("lost 7"));
  EXPECT_FALSE(service.instance->publishers().pmk({7, peer}));
  receive(responseTo(sent().at(0)));
  EXPECT_THAT(news(), ElementsAre("found 7 none"));
}

TEST_F(SubscribeAuthenticationTest, InformationThatChangesDuringTheExchangeIsAskedForAfterwards) {
  pair();
  hear();
  // This response still names the kitchen although the indicator has moved on before it arrives.
  // It completes the exchange under way, and once the filter has lifted, the next announcement
  // starts another for the new information.
  const auto response = responseTo(sent().at(0));
  peerInfo = {.instanceName = "Attic"};
  hear(7, 1);
  receive(response);
  EXPECT_THAT(news(), ElementsAre("found 7 Kitchen"));
  simulation.runFor(5s);
  EXPECT_FALSE(isFiltered());
  hear(7, 1);
  receive(responseTo(sent().at(0)));
  EXPECT_THAT(news(), ElementsAre("lost 7", "found 7 Attic"));
}

TEST_F(SubscribeAuthenticationTest, TheLatestResponseCountsForEightSeconds) {
  pair();
  hear();
  const auto request = sent().at(0);
  // The second "Attic" says nothing new and is not reported, while "Cellar" replaces the first.
  // After nine seconds a further response to the same request is ignored.
  for (const auto* name : {"Attic", "Attic", "Cellar"}) {
    peerInfo = {.instanceName = name};
    receive(responseTo(request));
  }
  simulation.runFor(9s);
  peerInfo = {.instanceName = "Recorded"};
  receive(responseTo(request));
  EXPECT_THAT(news(), ElementsAre("found 7 Attic", "lost 7", "found 7 Cellar"));
}

TEST_F(SubscribeAuthenticationTest, AKeyThatIsAnnouncedDuringTheExchangeDoesNotEnterThePMK) {
  pair();
  hear();
  const auto request = sent().at(0);
  constexpr std::uint8_t anotherSubscribe = 2;
  // Another subscribe hears the same publish with different OWE keys. The PMK must still come from
  // the keys used in the exchange.
  report(NANDiscoveryResultEvent{anotherSubscribe, 7, peer, {}, publishOf(OWEKeys::generate())});
  receive(responseTo(request));
  EXPECT_EQ(service.instance->publishers().pmk({7, peer}).value(),
            peerOWE.pmk(*request.customAttributes().publicKey, OWEKeys::Role::publisher));
}

TEST_F(SubscribeAuthenticationTest, AReplayUnderAnotherPublishIDIsNotReported) {
  pair();
  hear(7);
  const auto recorded = responseTo(sent().at(0));
  receive(recorded, 7);
  // Opens an exchange under ID 8 as well, so the recorded response is turned down although one is
  // awaited.
  hear(8);
  receive(recorded, 8);
  EXPECT_THAT(news(), ElementsAre("found 7 Kitchen"));
}

TEST_F(SubscribeAuthenticationTest, AsksAgainAfterAnUnansweredRequest) {
  pair();
  hear();
  sent();
  EXPECT_TRUE(isFiltered());
  // Giving up on the answer also lifts the filter, without which the announcement would not be
  // heard again.
  simulation.runFor(11s);
  EXPECT_FALSE(isFiltered());
  hear();
  EXPECT_EQ(sent().size(), 1U);
}

TEST_F(SubscribeAuthenticationTest, AStrangerIsBlacklistedUntilItIsPaired) {
  hear();
  // Longer than the 11 s after which an unanswered request is given up, so the filter still in
  // place is that of the blacklist. The single log entry shows that the second announcement led to
  // no new attempt.
  simulation.runFor(20s);
  hear();
  EXPECT_EQ(log.count("Failed while generating the authentication follow up message"), 1U);
  EXPECT_TRUE(isFiltered());
  pair();
  EXPECT_FALSE(isFiltered());
  hear();
  EXPECT_EQ(sent().size(), 1U);
}

TEST_F(SubscribeAuthenticationTest, AStrangerThatHasLeftIsForgotten) {
  hear();
  // With no further announcement the stranger's entry expires, and the filter goes with it.
  simulation.runFor(70s);
  EXPECT_FALSE(isFiltered());
  EXPECT_THAT(service.instance->publishers().publishersAuthenticationStatus, IsEmpty());
}

}  // namespace
}  // namespace peerlink
