/*
 * Drives the stack through its public calls and through the routing and event sockets, with an
 * attached eth0 that has neither driver nor owner. Ioctls, neighbour messages and events are
 * checked by their status and by what the stack then reports. Watchers and event handlers run on
 * queues, so tests call `simulation.settle()` before they look at the results.
 */
#include "platform/net/Stack.h"

#include <gmock/gmock.h>

#include "platform/errors/ErrorNumber.h"
#include "platform/net/EventSocket.h"
#include "platform/net/RoutingSocket.h"
#include "platform/queue/Simulation.h"
#include "platform/queue/Timer.h"
#include "testing/Hex.h"

namespace platform::net {
namespace {

using testing::ElementsAre;
using testing::Pair;

constexpr MACAddress own{2, 0, 0, 0, 0, 1}, peer{2, 0, 0, 0, 0, 2};
constexpr IPv6Bytes linkLocal{0xFE, 0x80, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 9};

struct StackTest : testing::Test {
  // The members are initialised before this body runs, so the stack is already there to attach to.
  StackTest() { stack.attach({.name = "eth0", .macAddress = own, .media = mediaEthernet}); }

  // Wraps the value in a request that names eth0. The type of the value decides the record's size,
  // which has to match the ioctl code.
  template <class Value>
  std::int32_t ioctl(std::uint32_t code, Value value) {
    InterfaceRequest<Value> request{"eth0", value};
    return stack.ioctl(code, request);
  }

  // Declared before `stack`, so the simulation exists when `Stack::current()` is called.
  Simulation simulation;
  Stack& stack = Stack::current();
};

TEST_F(StackTest, IoctlsShowInTheAddressListAndWakeWatchers) {
  int changes = 0;
  const auto watch = stack.watch(SerialQueue{"watcher"}, [&] { ++changes; });
  IPv6AliasRequest alias{"eth0", {.address = linkLocal}};
  // The type is spelled out because a plain literal would be deduced as int and give another
  // record.
  EXPECT_EQ(ioctl<std::uint16_t>(ioctls::setFlags, 0x41), 0);
  EXPECT_EQ(ioctl(ioctls::setLinkAddress, BareLinkAddress{.address = peer}), 0);
  EXPECT_EQ(ioctl(ioctls::setIPv4Address, IPv4SocketAddress{.address = {10, 0, 0, 1}}), 0);
  EXPECT_EQ(stack.ioctl(ioctls::startLinkLocal, alias), 0);

  auto list = stack.addresses();
  std::erase_if(list, [](const auto& entry) { return entry.name != "eth0"; });
  // The three entries are the link address, the IPv4 address and the link-local address, in that
  // order.
  ASSERT_EQ(list.size(), 3U);
  EXPECT_EQ(list[0].flags, 0x41);
  EXPECT_EQ(std::get<LinkAddress>(list[0].address).address, peer);
  EXPECT_EQ(std::get<IPv4Bytes>(list[1].address), (IPv4Bytes{10, 0, 0, 1}));
  EXPECT_EQ(std::get<IPv6Bytes>(list[2].address), linkLocal);
  simulation.settle();
  // Each of the four successful ioctls queued one call. Attaching eth0 came before the watch and
  // does not count.
  EXPECT_EQ(changes, 4);

  IPv6Request stop{"eth0"};
  EXPECT_EQ(stack.ioctl(ioctls::stopLinkLocal, stop), 0);
  EXPECT_EQ(ioctl(ioctls::deleteIPv4Address, IPv4SocketAddress{}), 0);
  EXPECT_FALSE(stack.interface("eth0")->linkLocalAddress || stack.interface("eth0")->ipv4Address);
}

TEST_F(StackTest, RefusesWhatMakesNoSense) {
  const MulticastAddress group{.data = {0x33, 0x33, 0, 0, 0, 0xFB}};
  EXPECT_EQ(ioctl(ioctls::addMulticast, group), 0);
  EXPECT_EQ(ioctl(ioctls::deleteMulticast, group), 0);
  // The single join was already undone by the first delete.
  EXPECT_EQ(ioctl(ioctls::deleteMulticast, group), errors::addressNotAvailable);
  // The first byte 2 is even, so this is no group address.
  EXPECT_EQ(ioctl(ioctls::addMulticast, MulticastAddress{.data = {2}}), errors::addressNotAvailable);
  // The size check refuses the IPv4 record before the interface is even looked up.
  EXPECT_EQ(ioctl(ioctls::startLinkLocal, IPv4SocketAddress{}), errors::invalidArgument) << "another record";
  MediaRequest unknown{"eth9"};
  EXPECT_EQ(stack.ioctl(ioctls::getMedia, unknown), errors::deviceNotConfigured);
  drvbus::RequestRecord notWireless{"eth0"};
  // Unlike eth9, eth0 exists, but it has no driver to ask.
  EXPECT_EQ(stack.ioctl(drvbus::getCommand, notWireless), errors::operationNotSupported);
}

TEST_F(StackTest, ANameKeepsItsIndex) {
  const auto index = stack.indexForName("eth0");
  stack.detach("eth0");
  EXPECT_EQ(stack.indexForName("eth0"), 0U);
  EXPECT_EQ(stack.nameForIndex(index), std::nullopt);
  // Attached first, so that eth1 would take the old index of eth0 if `detach` had freed it.
  stack.attach({.name = "eth1"});
  stack.attach({.name = "eth0"});
  EXPECT_EQ(stack.nameForIndex(index), "eth0");
}

TEST_F(StackTest, ADumpedNeighborCanBeDeletedAsItIs) {
  RoutingSocket socket;
  const auto index = static_cast<std::uint16_t>(stack.indexForName("eth0"));
  NeighborMessage message{.sequenceNumber = 7, .destination{.address = linkLocal}, .gateway{.index = index}};
  // Embeds the index as routing messages do; the high byte stays 0, which suits indices below 256.
  message.destination.address[3] = index;
  copyPrefix(message.gateway.data, peer);
  EXPECT_EQ(socket.write(message), 0);
  EXPECT_EQ(socket.write(message), errors::exists);
  const auto answer = socket.read().value();
  EXPECT_EQ(std::tuple(answer.sequenceNumber, answer.error), std::tuple(7, errors::exists));
  EXPECT_FALSE(socket.read());
  // The key equals `linkLocal` without the index, which shows that the stack stripped it.
  EXPECT_THAT(stack.interface("eth0")->neighbors, ElementsAre(Pair(linkLocal, peer)));

  auto dumped = loadPrefix<NeighborMessage>(stack.routeDump()).value();
  EXPECT_EQ(dumped.destination.address, message.destination.address);
  dumped.type = NeighborMessage::Type::remove;
  EXPECT_EQ(socket.write(dumped), 0);
  EXPECT_EQ(socket.write(dumped), errors::noSuchProcess);
}

TEST_F(StackTest, AFullNeighborTableRefusesOnlyNewEntries) {
  RoutingSocket socket;
  const auto add = [&](std::uint16_t host) {
    NeighborMessage message{.destination{.address = linkLocal},
                            .gateway{.index = static_cast<std::uint16_t>(stack.indexForName("eth0"))}};
    // The number replaces the last two bytes, so each host yields a different address.
    copyPrefix(std::span{message.destination.address}.last(sizeof host), bytesOf(host));
    return socket.write(message);
  };
  for (std::uint16_t host = 0; host < 1024; ++host) ASSERT_EQ(add(host), 0);
  EXPECT_EQ(add(1024), errors::noBufferSpace);
  // Host 0 is already in the full table, so the answer is `exists` and not `noBufferSpace`.
  EXPECT_EQ(add(0), errors::exists);
}

TEST_F(StackTest, KernelEventsReachReadersAndHandlersUntilTheyGo) {
  // The fields are little-endian: 0x2a is the total of 42 bytes, the fifth number is the event's
  // own number 1, and 0x0a is code 10. The name eth0 is padded to 16 bytes before the payload.
  const auto expected =
      "2a000000 01000000 06000000 01000000 01000000 0a000000 65746830 000000000000000000000000 abcd"_hex;
  const SerialQueue queue{"events"};
  std::vector<ByteString> handled;
  std::optional<EventSocket> source{std::in_place, queue,
                                    [&](ByteView message) { handled.push_back(copyOf(message)); }};
  EventSocket reader;

  // The event comes at 2 s. The first read gives up at 1 s, and the second, waiting from then on,
  // receives it.
  Timer::scheduleOneShot(2s, queue, [&] { stack.postEvent("eth0", 10, "abcd"_hex); });
  EXPECT_EQ(reader.read(now() + 1s), std::nullopt);
  EXPECT_EQ(reader.read(now() + 5s), expected);
  simulation.settle();

  stack.postEvent("eth0", 11, {});
  // The source goes before its queue runs again, so event 11 never reaches the handler.
  source.reset();
  simulation.settle();
  EXPECT_THAT(handled, ElementsAre(expected));
}

}  // namespace
}  // namespace platform::net
