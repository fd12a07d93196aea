/*
 * Drives the radio from both of its sides: as a client through registry connections, event rings
 * and requests, and as the surroundings through `host.radio`. The fixture sets up a simulated
 * machine with one protected network and enters the host's process. Events and timers are worked
 * off when a test calls `settle` or `runFor`, so what happens between two such calls piles up, and
 * several tests depend on that.
 */
#include "standins/radio/VirtualRadio.h"

#include <gmock/gmock.h>

#include "platform/queue/Simulation.h"
#include "platform/radioport/RadioPort.h"
#include "testing/Hex.h"
#include "testing/RadioHost.h"

namespace standins::radio {
namespace {

using namespace drvbus;
using testing::ElementsAre;
using Events = std::vector<std::pair<std::uint64_t, ByteString>>;

// The members depend on their order. The host needs the simulation, and `Registry::current()`
// belongs to the process that `scope` has entered.
struct VirtualRadioTest : testing::Test {
  Connection open(Role role, ConnectionType type = ConnectionType::requests) {
    Connection connection;
    EXPECT_EQ(registry.interfaceNamed(interfaceName(role)).value().open(type, connection), 0);
    return connection;
  }

  // Sends a request as a client does that packs it into a block. `data` is both the input and the
  // place for the reply, so a caller finds the answer in the variable it passed.
  template <class Block = RequestBlock>
  static CallResult call(const Connection& connection, std::uint32_t command, Request number, MutableBytes data) {
    const auto block = std::make_unique<Block>();
    block->command = command;
    // The length is what was really copied, which is less than the size of `data` if the block has
    // no room for it.
    block->length = copyPrefix(block->data, data);
    block->request.type = static_cast<std::int32_t>(number);
    // The selector has to agree with the type of the block, since the two kinds differ in size.
    const auto selector = std::same_as<Block, RequestBlock> ? selectors::request : selectors::largeRequest;
    return connection.call(selector, bytesOf(*block), data);
  }

  // Lists the interface names in the registry's order, and checks on the way that the network
  // stack knows each of them too. An index of 0 means that it does not.
  std::vector<std::string> interfaces() const {
    std::vector<std::string> names;
    for (const auto& service : registry.matchingServices({.key = keys::interfaceName})) {
      names.push_back(*service.stringProperty(keys::interfaceName));
      EXPECT_NE(host.stack.indexForName(names.back()), 0U);
    }
    return names;
  }

  Simulation simulation;
  // The small ring makes the offsets wrap after a few events.
  RadioHost host{simulation, {.eventRingSize = 256, .networks = {{"home", {2, 1, 1, 1, 1, 1}, 36, "secret"}}}};
  Process::Scope scope{host.process};
  Registry& registry = Registry::current();
  SerialQueue queue{"client"};
};

/// Takes the entries out of a ring as a client would.
void drain(EventRing& ring, Events& events) {
  // Equal offsets mean an empty ring. The read offset moves on after an entry has been copied,
  // because the writer may reuse the space from then on.
  for (std::size_t at = ring.readOffset; at != ring.writeOffset; ring.readOffset = at) {
    // A header is never split. Where too little room is left for one, the writer puts padding
    // words, and the reader skips them 4 bytes at a time: from 252 in a ring of 256 it gets to 0.
    if (ring.size - at < sizeof(RingEntryHeader)) {
      EXPECT_EQ(loadPrefix<std::uint32_t>(ring.bytes().subspan(at)), RingEntryHeader::padding);
      at = (at + 4) % ring.size;
      continue;
    }
    const auto header = *loadPrefix<RingEntryHeader>(ring.bytes().subspan(at));
    ASSERT_EQ(header.state, RingEntryHeader::written);
    auto& payload = events.emplace_back(header.code, ByteString{}).second;
    // A payload, in contrast, may continue at the start of the ring. If 10 bytes begin at 248, the
    // last two lie at 0 and 1. `at` is then 258, and a padding of 2 takes it to 260, which wraps
    // to 4.
    for (at += sizeof header; payload.size() < header.payloadLength; ++at)
      payload.push_back(ring.bytes()[at % ring.size]);
    at = (at + header.paddingLength) % ring.size;
  }
}

TEST_F(VirtualRadioTest, AnswersAlikeByBlockAndByIoctlAndChecksWhatItIsGiven) {
  const auto connection = open(Role::infrastructure);
  std::array<std::uint8_t, 13> small{}, large{};
  EXPECT_EQ(call(connection, getCommand, Request::cardCapabilities, small).outputSize, 13U);
  EXPECT_EQ(call<LargeRequestBlock>(connection, getCommand, Request::cardCapabilities, large).status, 0);
  EXPECT_EQ(copyOf(small), "0b 60 40 20 01 00 09 02 00 09 00 40 01"_hex);
  EXPECT_EQ(large, small);
  // The same request through the host's helper, and on another interface, must give the same
  // bytes.
  EXPECT_EQ(host.get<decltype(small)>(Role::fennel, Request::cardCapabilities), small);

  // 7 bytes are too few for either direction: the reply has 13, and the country code request
  // expects more input as well.
  const auto cut = MutableBytes{small}.first(7);
  EXPECT_EQ(call(connection, getCommand, Request::cardCapabilities, cut).status, errors::invalidArgument);
  EXPECT_EQ(call(connection, setCommand, Request::countryCode, cut).status, errors::invalidArgument);
  // The card's capabilities can be read but not set, and NAN requests are not for the
  // infrastructure interface.
  EXPECT_EQ(call(connection, setCommand, Request::cardCapabilities, small).status, errors::operationNotSupported);
  EXPECT_EQ(call(connection, getCommand, Request::nanEnable, small).status, errors::operationNotSupported);
  // 0 is neither the get nor the set command. The next call passes 13 bytes where a whole block is
  // due.
  EXPECT_EQ(call(connection, 0, Request::cardCapabilities, small).status, kernel::badArgument);
  EXPECT_EQ(connection.call(selectors::request, small, small).status, kernel::badArgument);
}

TEST_F(VirtualRadioTest, InterfacesComeAndGoUnderTheirNames) {
  using Creation = morvane80211_virt_if_create_data;
  using Companion = morvane80211_companion_Netlane_if_create;
  constexpr MACAddress address{2, 3, 4, 5, 6, 7};
  Creation creation{1, address, 0, Creation::Role::nanManagement};
  EXPECT_EQ(
      call(open(Role::infrastructure), setCommand, Request::virtualInterfaceCreate, mutableBytesOf(creation)).status,
      0);
  Companion companion{0, Companion::Code::create};
  const auto connection = open(Role::nan);
  EXPECT_EQ(call(connection, setCommand, Request::companionInterface, mutableBytesOf(companion)).status, 0);
  // The radio chooses the name and writes it into the structure that carried the request.
  EXPECT_STREQ(companion.if_name, "lowlat1");
  EXPECT_THAT(interfaces(), ElementsAre("en0", "fennel0", "nan0", "lowlat1"));
  EXPECT_EQ(registry.interfaceNamed("nan0")->dataProperty(keys::macAddress), copyOf(address));
  // NAN is switched on so that the deletion below has timers to cancel and a state to forget.
  host.enableNAN();

  EXPECT_EQ(host.set(Role::nan, Request::virtualInterfaceDelete, morvane80211_virt_if_delete_data{0, "en0"}),
            errors::deviceNotConfigured);
  // Deleting the NAN interface also takes away its companion, and no alarm may stay behind.
  EXPECT_EQ(host.set(Role::nan, Request::virtualInterfaceDelete, morvane80211_virt_if_delete_data{0, "nan0"}), 0);
  EXPECT_THAT(interfaces(), ElementsAre("en0", "fennel0"));
  EXPECT_EQ(simulation.pendingAlarms(), 0U);

  host.radio.restoreInterface(Role::nan);
  // The address survives the removal, while the enabled state does not.
  EXPECT_EQ(host.radio.address(Role::nan), address);
  EXPECT_EQ(host.get<morvane80211_nan_enable>(Role::nan, Request::nanEnable)->enable, 0);
  EXPECT_EQ(connection.call(selectors::startEventPipe).status, kernel::noDevice) << "it belongs to the earlier one";

  host.radio.unplug();
  EXPECT_THAT(registry.matchingServices({}), ElementsAre());
  host.radio.plugIn();
  // The restored NAN interface does not return with the driver, because the host had created it.
  EXPECT_THAT(interfaces(), ElementsAre("en0", "fennel0"));
}

TEST_F(VirtualRadioTest, TheEventRingWrapsAnywhereAndDropsWhatHasNoRoom) {
  const auto connection = open(Role::fennel);
  ASSERT_EQ(connection.call(selectors::startEventPipe).status, 0);
  const auto ring = connection.mapEventRing();
  Events sent, received;
  const NotificationPort port{queue, [&](auto) { drain(*ring, received); }};
  ASSERT_EQ(connection.callAsync(selectors::registerEventPipe, {}, port), 0);

  for (int code = 1001; code < 1200; ++code) {  // None of these codes stands for a received frame.
    // Payloads of 0 to 36 bytes shift the entries, so that the end of the ring falls on different
    // parts of them.
    sent.emplace_back(code, ByteString(code % 37, static_cast<std::uint8_t>(code)));
    host.radio.injectEvent(Role::fennel, Event{code}, sent.back().second);
    // Events of another interface must not turn up in this ring.
    host.radio.injectEvent(Role::infrastructure, Event{code});
    // The client runs after odd codes, so an even code and its successor lie in the ring together.
    if (code % 2 == 1) simulation.settle();
  }
  EXPECT_EQ(received, sent);

  received.clear();
  // The client does not run in between. The first two events fit, and the others are dropped
  // without overwriting what is unread.
  for (int i = 0; i < 5; ++i) host.radio.injectEvent(Role::fennel, Event{i}, ByteString(40));
  simulation.settle();
  EXPECT_EQ(received, (Events{{0, ByteString(40)}, {1, ByteString(40)}}));
}

TEST_F(VirtualRadioTest, TheDeviceRingWaitsForSlotsAndStopsWithItsConnection) {
  ByteString memory(2 * deviceRingSlotSize);
  auto connection = open(Role::fennel, ConnectionType::fennelRing);
  Events sent, received;
  // The handler uses the port to release slots, so the variable must exist before the port is
  // made.
  std::unique_ptr<NotificationPort> port;
  port = std::make_unique<NotificationPort>(queue, [&](std::span<const std::uint64_t> arguments) {
    const auto slot = static_cast<std::uint32_t>(arguments[2]);
    // The arguments are the code, the length and the slot. The payload must be copied before the
    // slot is released, as the next event may overwrite it.
    received.emplace_back(arguments[0], copyOf(ByteView{memory}.subspan(slot * deviceRingSlotSize, arguments[1])));
    EXPECT_EQ(connection.callAsync(ringSelectors::releaseSlot, bytesOf(slot), *port), 0);
  });
  ASSERT_EQ(connection.callAsync(ringSelectors::registerSlots, bytesOf(DeviceRingSlots{memory.data(), 2}), *port), 0);

  for (std::uint8_t code = 1; code <= 5; ++code) {
    // Five events of the largest size meet two slots. Unlike the event ring, this one keeps the
    // surplus until a slot is free, and the order holds.
    sent.emplace_back(code, ByteString(largestEventPayload, code));
    host.radio.injectEvent(Role::fennel, Event{code}, sent.back().second);
  }
  simulation.settle();
  EXPECT_EQ(received, sent);
  // The two slots are 0 and 1, so 2 is out of range.
  EXPECT_EQ(connection.callAsync(ringSelectors::releaseSlot, bytesOf(2U), *port), kernel::badArgument);

  connection = {};
  // The memory belongs to the test, and the radio must leave it alone once the connection is
  // closed.
  const auto before = memory;
  host.radio.injectEvent(Role::fennel, Event::scanDone, "ff"_hex);
  EXPECT_EQ(memory, before);
}

TEST_F(VirtualRadioTest, RefusesAsItIsToldAndKeepsTheHistory) {
  host.radio.recordRequests();
  // Every second power request is refused until two refusals are used up, so the second and the
  // fourth fail. The channel requests in between neither fail nor advance the count.
  host.radio.refuse({.status = errors::busy, .number = Request::power, .every = 2, .times = 2});
  for (int i = 0; i < 6; ++i) {
    host.get<morvane80211_power_data>(Role::infrastructure, Request::power);
    EXPECT_TRUE(host.get<morvane80211_channels_info>(Role::infrastructure, Request::channelsInfo));
  }
  std::vector<std::int32_t> statuses;
  for (const auto& request : host.radio.requests()) {
    if (request.number == Request::power) statuses.push_back(request.status);
  }
  EXPECT_THAT(statuses, ElementsAre(0, errors::busy, 0, errors::busy, 0, 0));
}

TEST_F(VirtualRadioTest, IsSharedByTheProcessesOfItsMachineAndOutlivesThem) {
  // The lambda looks up the registry of whichever process runs it. Equal ids show that both
  // processes see the same entry.
  const auto entryID = [] { return Registry::current().interfaceNamed("en0")->entryID(); };
  const auto isFennelOn = [&] {
    return host.get<morvane80211_fennel_sync_enabled>(Role::fennel, Request::fennelSyncEnabled)->enabled != 0;
  };
  const auto index = static_cast<std::uint16_t>(host.stack.indexForName("fennel0"));
  host.setLinkUp(Role::fennel);

  Process other{Machine::current(), {"/other"}};
  other.run([&] {
    auto& port = radioport::RadioPort::current();
    EXPECT_TRUE(net::Stack::current().isUp("fennel0"));
    EXPECT_EQ(net::Stack::current().changeNeighbor({.gateway{.index = index}}), 0);
    EXPECT_EQ(port.join("home", "secret"), 0);
    // This registration keeps Fennel on for the 10 s below, although its owner does nothing more.
    const morvane80211_fennel_peer_traffic_registration registration{.active = 1};
    port.request(Role::fennel, Request::fennelPeerTrafficRegistration, Direction::set, 0, bytesOf(registration), {});
  });
  EXPECT_EQ(other.run(entryID), entryID());
  simulation.runFor(10s);
  EXPECT_TRUE(isFennelOn());

  // The process takes its registration with it. The network it joined and the neighbor it added
  // belong to the machine and stay.
  other.kill();
  simulation.runFor(10s);
  EXPECT_EQ(host.take(Event::ssidChanged).size(), 1U);
  EXPECT_EQ(host.stack.interface("fennel0")->neighbors.size(), 1U);
  EXPECT_FALSE(isFennelOn()) << "a traffic registration ends with its process";
}

TEST_F(VirtualRadioTest, JoinsANetworkAndLosesItWithThePower) {
  const auto channel = [&] { return host.get<morvane80211_channel_data>(Role::infrastructure, Request::channel); };
  EXPECT_EQ(host.radio.join("away"), errors::networkUnreachable);
  EXPECT_EQ(host.radio.join("home", "guess"), errors::accessDenied);
  // Neither failed attempt may leave the station joined.
  EXPECT_FALSE(channel());
  EXPECT_EQ(host.radio.join("home", "secret"), 0);
  EXPECT_EQ(channel()->channel.channel, 36U);
  EXPECT_STREQ((host.get<std::array<char, 32>>(Role::infrastructure, Request::ssid)->data()), "home");

  host.radio.setPower(false);
  EXPECT_FALSE(channel());
  // The network is still in range, but a radio without power finds nothing.
  EXPECT_THAT(host.radio.scan(), ElementsAre());
  EXPECT_EQ(host.get<morvane80211_power_data>(Role::infrastructure, Request::power)->power_state[0], 0U);
  EXPECT_EQ(host.take(Event::powerChanged).size(), 1U);
  // One event is for joining and one for losing the network. The failed attempts report none.
  EXPECT_EQ(host.take(Event::ssidChanged).size(), 2U);
}

}  // namespace
}  // namespace standins::radio
