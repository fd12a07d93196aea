/*
 * Runs two simulated radios, alice and bob, and checks what the Fennel side of alice puts on the
 * air by reading the frames that bob's host receives. The helpers build service requests byte by
 * byte and take received frames apart by fixed offsets. Time passes only when a test runs the
 * simulation, so the waits are chosen around the announcement delay of 10 ms, the tick of 1 s, the
 * idle time of 5 s and the silence limit of 10 s.
 */
#include <gmock/gmock.h>

#include "platform/queue/Simulation.h"
#include "standins/radio/Base/Writer.h"
#include "testing/Hex.h"
#include "testing/RadioHost.h"

namespace standins::radio {
namespace {

using namespace drvbus;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

const auto pointerKey = "03 5f6162 c00c 000c 01"_hex;
const auto textKey = "01 78 03 5f6162 c01c 0010 01"_hex;

std::int32_t request(RadioHost& host, const Writer& element, bool removes = false) {
  auto data = copyOf(bytesOf(morvane80211_peer_service_request{
      .delete_request = removes, .data_len = static_cast<std::uint16_t>(element.size())}));
  append(data, element.view());
  return host.send(setCommand, Role::fennel, Request::fennelPeerServiceRequest, data);
}

Writer question(ByteView key) { return Writer{}.attribute(1, Writer{}.u32(0).bytes(key)); }

Writer record(ByteView key, ByteView value) {
  return Writer{}.attribute(2, Writer{}.u16(key.size()).bytes(key).u16(value.size()).u16(0).bytes(value));
}

/// The bodies of the attributes of one type in a received frame.
std::vector<ByteString> attributes(ByteView event, std::uint8_t type) {
  std::vector<ByteString> found;
  // An attribute is a type byte, a length of two bytes and the body, so one with a body of 5 bytes
  // moves the walk on by 8. The fixed part of 88 bytes before the attributes is skipped.
  for (auto rest = event.subspan(72 + 16); !rest.empty();) {
    const auto body = rest.subspan(3, *loadPrefix<std::uint16_t>(rest.subspan(1)));
    if (rest[0] == type) found.push_back(copyOf(body));
    rest = rest.subspan(3 + body.size());
  }
  return found;
}

struct FennelDeviceTest : testing::Test {
  FennelDeviceTest() {
    for (auto* host : {&alice, &bob}) host->setLinkUp(Role::fennel);
    // Bob's own question keeps him on the air, so that he can hear alice in every test that does
    // not withdraw it.
    request(bob, question(pointerKey));
  }

  std::int32_t registerWithBob(std::string_view service, bool isActive) {
    morvane80211_fennel_peer_traffic_registration record{.address = bob.radio.address(Role::fennel)};
    setFixedFieldText(record.unique_id, service);
    record.active = isActive;
    return alice.set(Role::fennel, Request::fennelPeerTrafficRegistration, record);
  }

  // Frames without an option are left out. Taking the events also removes them, so a later call
  // sees only newer frames.
  std::vector<std::uint32_t> optionsHeardWithin(TimeInterval time) {
    simulation.runFor(time);
    std::vector<std::uint32_t> options;
    for (const auto& frame : bob.take(Event::fennelActionFrame)) {
      const auto state = attributes(frame, 12).at(0);
      if ((state[1] & 0x10) != 0) options.push_back(*loadPrefix<std::uint32_t>(ByteView{state}.subspan(19)));
    }
    return options;
  }

  bool isOn() { return isOn(alice); }
  static bool isOn(RadioHost& host) {
    return host.get<morvane80211_fennel_sync_enabled>(Role::fennel, Request::fennelSyncEnabled)->enabled;
  }

  ByteString nextFrame() {
    // Long enough for the announcement that follows a change after 10 ms. The last frame is the
    // newest and reflects that change.
    simulation.runFor(50ms);
    return bob.take(Event::fennelActionFrame).back();
  }

  Simulation simulation;
  RadioHost alice{simulation}, bob{simulation};
};

TEST_F(FennelDeviceTest, IsOnTheAirWhileItIsAllowedAndNeeded) {
  request(alice, record("04 61727061 00 000c 01"_hex, "01 68 c011"_hex));
  EXPECT_FALSE(isOn()) << "the host's name alone";
  request(alice, question(pointerKey));
  EXPECT_TRUE(isOn());
  EXPECT_THAT(attributes(nextFrame(), 16), ElementsAre("00 01 68"_hex));

  // Suspension ends the link at once and the return to mode 0 opens it again, because the question
  // is still there.
  for (const std::uint32_t mode : {2, 0}) {
    alice.set(Role::fennel, Request::fennelOperatingMode, morvane80211_fennel_oper_mode{0, mode});
    EXPECT_EQ(isOn(), mode == 0);
  }
  for (const bool isUp : {false, true}) {
    alice.setLinkUp(Role::fennel, isUp);
    simulation.settle();
    EXPECT_EQ(isOn(), isUp);
  }
  request(alice, question(pointerKey), true);
  // The idle time of 5 s has not passed after 4 s, but it has well before 19 s.
  simulation.runFor(4s);
  EXPECT_TRUE(isOn());
  simulation.runFor(15s);
  EXPECT_FALSE(isOn());
  // Three times on and three times off: the question, both modes, the interface down and up, and
  // the idle time.
  EXPECT_THAT(alice.take(Event::fennelSyncStateChanged), SizeIs(6));

  const auto lost = bob.take<morvane80211_peer_presence_indication>(Event::peerPresence);
  // The two short breaks stay below the silence limit of 10 s, so bob loses alice only after the
  // final switch-off.
  ASSERT_THAT(lost, SizeIs(1));
  EXPECT_EQ(lost[0].address, alice.radio.address(Role::fennel));
}

TEST_F(FennelDeviceTest, TranslatesRecordsAndWithdrawsThem) {
  // Two pointers with different values live side by side under one key, and the withdrawal removes
  // just the matching one. A second text with the same key replaces the first.
  request(alice, record(pointerKey, "01 78 c027"_hex));
  request(alice, record(pointerKey, "01 79 c027"_hex));
  request(alice, record(textKey, "01 61"_hex));
  request(alice, record(textKey, "01 62"_hex));
  request(alice, record(pointerKey, "01 79 c027"_hex), true);
  const auto frame = nextFrame();
  EXPECT_THAT(attributes(frame, 2), ElementsAre("0700 03 5f6162 c00a 0c 0200 0000 01 78"_hex,
                                                "0900 01 78 03 5f6162 c00b 10 0200 0000 01 62"_hex));

  // A request without any element withdraws everything. Attribute 6 is still sent, but its byte 3
  // differs after the change.
  request(alice, {});
  const auto empty = nextFrame();
  EXPECT_THAT(attributes(empty, 2), IsEmpty());
  EXPECT_THAT(attributes(empty, 6).at(0), SizeIs(9));
  EXPECT_NE(attributes(empty, 6).at(0).at(3), attributes(frame, 6).at(0).at(3));
}

TEST_F(FennelDeviceTest, RefusesWhatItCouldNotSend) {
  // In turn: a type without a length, a length of 9 with one byte behind it, a key longer than its
  // body, a question without a key, and a type that is neither question nor record.
  for (const auto& broken :
       {"02"_hex, "02 0900 00"_hex, "02 0400 ffff 0000"_hex, "01 0400 00000000"_hex, "09 0000"_hex}) {
    EXPECT_EQ(request(alice, Writer{}.bytes(broken)), errors::invalidArgument);
  }
  std::size_t accepted = 0;
  // Changing a byte of the key makes each text a new record, so the requests pile up until one is
  // refused.
  for (auto key = textKey; request(alice, record(key, ByteString(200, 1))) == 0; ++key[1]) {
    EXPECT_EQ(request(alice, record(pointerKey, Writer{}.u8(60).bytes(ByteString(60, key[1])).view())), 0);
    ++accepted;
  }
  EXPECT_THAT(attributes(nextFrame(), 2), SizeIs(accepted)) << "all but the pointers";
}

TEST_F(FennelDeviceTest, TellsThePeerOfEachRegistrationOnce) {
  morvane80211_fennel_peer_traffic_registration registration{
      .address = bob.radio.address(Role::fennel), .unique_id = "Tandem", .ifname = {1, 2, 3, 4, 5, 6}};
  // The repeated start is told again, which makes three messages. The ticks within each 2 s add no
  // copies.
  for (const bool isActive : {true, true, false}) {
    registration.active = isActive;
    EXPECT_EQ(alice.set(Role::fennel, Request::fennelPeerTrafficRegistration, registration), 0);
    simulation.runFor(2s);
  }
  std::vector<std::uint32_t> options;
  for (const auto& frame : bob.take(Event::fennelActionFrame)) {
    const auto state = attributes(frame, 12).at(0);
    if ((state[1] & 0x10) == 0) continue;
    // Only the first message is checked for the hash. After the stop the registration is gone and
    // the frame carries the radio's own address.
    if (options.empty()) {
      EXPECT_EQ(copyOf(ByteView{state}.subspan(5, 6)), "010203040506"_hex);
    }
    options.push_back(*loadPrefix<std::uint32_t>(ByteView{state}.subspan(19)));
  }
  EXPECT_THAT(options, ElementsAre(0x1000'0000, 0x1000'0000, 0x2000'0000));
  for (const auto code :
       {Event::fennelRealtimeModeStart, Event::fennelRealtimeModeEnd, Event::fennelLowLatencyStatistics}) {
    EXPECT_THAT(alice.take(code), SizeIs(1));
  }
}

TEST_F(FennelDeviceTest, TakesAConnectivityProbeAsAQuestion) {
  EXPECT_EQ(registerWithBob("VidcastConnectivity", true), 0);
  EXPECT_FALSE(isOn());
}

TEST_F(FennelDeviceTest, AResponderStaysOnTheAirUntilTheSessionStopsOrItsPeerIsLost) {
  for (const bool isStopped : {true, false}) {
    request(bob, question(pointerKey));
    registerWithBob("Tandem", true);
    // Without his own question, bob has only alice's session to keep him on the air, and 30 s is
    // far beyond the idle time.
    request(bob, question(pointerKey), true);
    simulation.runFor(30s);
    EXPECT_TRUE(isOn(bob));
    if (isStopped) {
      registerWithBob("Tandem", false);
    } else {
      alice.radio.setPower(false);
    }
    // A stop needs the idle time of 5 s and up to one tick. A lost peer needs the silence of 10 s
    // as well, and a tick to notice it.
    simulation.runFor(isStopped ? 6s : 17s);
    EXPECT_FALSE(isOn(bob));
  }
}

TEST_F(FennelDeviceTest, RepeatsTheLatestStartOrStopUntilThePeerHasIt) {
  bob.setLinkUp(Role::fennel, false);
  simulation.settle();
  registerWithBob("Vidcast", true);
  registerWithBob("Tandem", true);
  registerWithBob("Vidcast", false);
  simulation.runFor(30s);
  bob.setLinkUp(Role::fennel);
  // Bob never hears the start of Vidcast, because the stop replaced it while he was away. The
  // start of Tandem is still the latest word on that service.
  EXPECT_THAT(optionsHeardWithin(5s), ElementsAre(0x1000'0000, 0x0800'0000));

  bob.radio.configure([](auto& configuration) { configuration.resetDuration = 2s; });
  bob.radio.reset();
  registerWithBob("Tandem", false);
  EXPECT_THAT(optionsHeardWithin(4s), ElementsAre(0x2000'0000));
}

TEST_F(FennelDeviceTest, StopsTheSessionsThatANewInterfaceDoesNotTakeUp) {
  registerWithBob("Vidcast", true);
  registerWithBob("Tandem", true);
  // Takes the two starts out of the way, so that the last check sees only what follows the new
  // interface.
  optionsHeardWithin(1s);
  alice.radio.removeInterface(Role::fennel);
  alice.radio.restoreInterface(Role::fennel);
  alice.setLinkUp(Role::fennel);
  registerWithBob("Vidcast", true);
  // Vidcast was registered again in time, so its start replaces the pending stop. Tandem was not,
  // so bob is told that it stopped.
  EXPECT_THAT(optionsHeardWithin(3s), ElementsAre(0x0400'0000, 0x2000'0000));
}

TEST_F(FennelDeviceTest, AnnouncesThatItIsADFSProxy) {
  request(alice, question(pointerKey));
  EXPECT_EQ(attributes(nextFrame(), 12).at(0).at(17), 0x10);
  alice.radio.configure([](auto& configuration) { configuration.capabilities.push_back(Capability::dfsProxy); });
  // Waits for a tick, whose frame is built from the new capabilities. The proxy adds the bit 0x40,
  // and 0x10 becomes 0x50.
  simulation.runFor(1s);
  EXPECT_EQ(attributes(nextFrame(), 12).at(0).at(17), 0x50);
}

}  // namespace
}  // namespace standins::radio
