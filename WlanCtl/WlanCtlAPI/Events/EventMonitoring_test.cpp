/*
 * Runs the exported monitoring functions against a virtual radio in a simulation, each test once
 * with the event pipe and once without. Callbacks and blocks both end in `callback`, which records
 * the event in `received` and then calls `afterEvent`, where a test can act from within the
 * delivery. `take` lets the simulation settle and hands over what has arrived since the last call.
 */
#include <gmock/gmock.h>

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/queue/Simulation.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/LibraryHandle.h"

namespace wlanctl {
namespace {

using standins::radio::Role, standins::radio::VirtualRadio;
using testing::ElementsAre, testing::IsEmpty;

/// The parameter says whether the driver offers the event pipe.
class Monitoring : public testing::TestWithParam<bool> {
 protected:
  struct Received {
    std::uint32_t code;
    ByteString payload;
    std::int32_t status = 0;
    bool operator==(const Received&) const = default;
  };

  static void callback(std::int32_t status, Morvane80211Ref, std::uint32_t code, void* data, std::uint32_t length,
                       void* context) {
    auto& test = *static_cast<Monitoring*>(context);
    EXPECT_TRUE(test.queue->queue.isCurrent());
    // An empty payload must reach the client as a null pointer, and a null pointer must not come
    // with a length.
    EXPECT_EQ(data == nullptr, length == 0);
    test.received.push_back({code, platform::copyOf({static_cast<std::uint8_t*>(data), length}), status});
    test.afterEvent();
  }
  Morvane80211EventBlock block() {
    return {[](void* test, auto code, void* data, auto length) { callback(0, nullptr, code, data, length, test); },
            [](void* test) { ++static_cast<Monitoring*>(test)->releases; }, this};
  }
  void inject(std::int32_t code, const ByteString& payload = {}, Role role = Role::infrastructure) {
    radio.injectEvent(role, drvbus::Event{code}, payload);
  }
  std::vector<Received> take() {
    simulation.settle();
    return std::exchange(received, {});
  }

  platform::Simulation simulation;
  VirtualRadio& radio = VirtualRadio::start({.offersEventPipe = GetParam(), .eventRingSize = 512});
  const std::shared_ptr<const MorvaneQueue> queue{MorvaneQueueCreate("events"), MorvaneQueueRelease};
  std::vector<Received> received;
  std::function<void()> afterEvent = [] {};
  int releases = 0;
  // Declared last and so destroyed first: the release of a block still counts in `releases`, which
  // must exist until then.
  LibraryHandle handle{"en0"};
};
INSTANTIATE_TEST_SUITE_P(Events, Monitoring, testing::Bool());

TEST_P(Monitoring, DeliversTheSubscribedEventsOfItsInterface) {
  EXPECT_EQ(Morvane80211StartMonitoringEvent(handle, 4), kM11ParamErr);
  ASSERT_EQ(Morvane80211EventMonitoringInit(handle, callback, this, queue.get()), 0);
  // Without the pipe, the run-loop start falls back to the socket and exposes it.
  EXPECT_EQ(Morvane80211EventSocketRef(handle) == nullptr, GetParam());
  EXPECT_EQ(Morvane80211StartMonitoringEvent(handle, 204), kM11ParamErr);
  for (const auto code : {4, 5, 203}) EXPECT_EQ(Morvane80211StartMonitoringEvent(handle, code), 0);
  Morvane80211StopMonitoringEvent(handle, 5);
  // This has no effect on decoded delivery, so code 5 must stay away below.
  Morvane80211RawStartMonitoringEventAll(handle);

  for (std::uint8_t round = 0; round < 20; ++round) {  // several times round the ring
    inject(4, ByteString(round, round));
    inject(4, {1}, Role::fennel);
    inject(5);
    inject(203);
    EXPECT_THAT(take(), ElementsAre(Received{4, ByteString(round, round)}, Received{203}));
  }
}

TEST_P(Monitoring, StartsAnewWithoutSubscriptionsAndReleasesEachBlock) {
  ASSERT_EQ(Morvane80211RawEventMonitoringInit(handle, queue.get(), block()), 0);
  Morvane80211RawStartMonitoringEventAll(handle);
  // Code 300 lies above `highestCode` and can come through only because all events are taken raw.
  inject(300);
  EXPECT_THAT(take(), ElementsAre(Received{300}));

  ASSERT_EQ(Morvane80211MonitorEventsWithBlock(handle, queue.get(), block()), 0);
  EXPECT_EQ(releases, 1);
  inject(4);
  EXPECT_THAT(take(), IsEmpty());

  EXPECT_EQ(Morvane80211RawP2PEventMonitoringInit(handle, queue.get(), block()), GetParam() ? 0 : kM11NotSupportedErr);
  inject(4);
  EXPECT_EQ(take().size(), GetParam() ? 1U : 0U);
  ASSERT_EQ(Morvane80211BindToInterface(handle, "en0"), 0);
  // By now the third block is gone in both runs: released by the new binding if the pipe was
  // offered, and otherwise by the failed start.
  EXPECT_EQ(releases, 3);
}

TEST_P(Monitoring, MayBeClosedByItsOwnCallback) {
  std::optional<LibraryHandle> doomed{"en0"};
  ASSERT_EQ(Morvane80211RawEventMonitoringInit(*doomed, queue.get(), block()), 0);
  Morvane80211RawStartMonitoringEventAll(*doomed);
  afterEvent = [&] {
    // Closing the handle halts the monitor, yet the event in delivery keeps the monitor and its
    // listener alive, so the block must not be released before its own call returns.
    doomed.reset();
    EXPECT_EQ(releases, 0);
  };
  inject(4);
  inject(5);
  EXPECT_THAT(take(), ElementsAre(Received{4}));
  EXPECT_EQ(releases, 1);
}

TEST_P(Monitoring, AsksTheDriverHowAnAssociationEnded) {
  std::int32_t failure = 0;
  addScriptedInterface("en1", drvbus::keys::interfaceRole, drvbus::roles::infrastructure, [&](auto, auto& request) {
    // The answer 10 must reach the client as `kM11APFullErr`, while the payload of the event stays
    // as it was.
    if (Request{request.type} == Request::associateResult) request.value = 10;
    return failure;
  });
  ASSERT_EQ(Morvane80211BindToInterface(handle, "en1"), 0);
  ASSERT_EQ(Morvane80211EventMonitoringInit2(handle, callback, this, queue.get()), 0);
  Morvane80211StartMonitoringEvent(handle, 9);
  platform::net::Stack::current().postEvent("en1", 9, ByteString{1, 2});
  EXPECT_THAT(take(), ElementsAre(Received{9, {1, 2}, kM11APFullErr}));

  // If the query fails, the outcome is unknown and the client must not be called.
  failure = errors::inputOutput;
  platform::net::Stack::current().postEvent("en1", 9, {});
  EXPECT_THAT(take(), IsEmpty());
}

TEST_P(Monitoring, DropsAnEventWhoseResultIsStillAskedForWhenItIsHalted) {
  addScriptedInterface("en1", drvbus::keys::interfaceRole, drvbus::roles::infrastructure, [&](auto, auto& request) {
    request.value = 10;
    // The halt falls between the tests in `receive` and the call of the listener, so the second
    // test of `isHalted_` has to catch it.
    if (Request{request.type} == Request::associateResult) Morvane80211EventMonitoringHalt(handle);
    return 0;
  });
  ASSERT_EQ(Morvane80211BindToInterface(handle, "en1"), 0);
  ASSERT_EQ(Morvane80211EventMonitoringInit2(handle, callback, this, queue.get()), 0);
  Morvane80211StartMonitoringEvent(handle, 9);
  platform::net::Stack::current().postEvent("en1", 9, {});
  EXPECT_THAT(take(), IsEmpty());
}

TEST_P(Monitoring, AFloodOfEventsLeavesTheQueueToOtherWorkToo) {
  ASSERT_EQ(Morvane80211RawEventMonitoringInit(handle, queue.get(), block()), 0);
  Morvane80211RawStartMonitoringEventAll(handle);
  constexpr std::size_t floodSize = 2000;
  std::size_t waitingSince = 0, longestWait = 0;
  std::function<void()> otherWork = [&] {
    // Counts the events that arrived between two turns of the other work. With 32 entries per
    // drain, the bound of 100 leaves room for three full drains.
    longestWait = std::max(longestWait, received.size() - std::exchange(waitingSince, received.size()));
    if (received.size() < floodSize) queue->queue.async(otherWork);
  };
  afterEvent = [&] {  // The next event always arrives before this one is consumed.
    if (received.size() == 1) queue->queue.async(otherWork);
    // The first event and one more from each of the first 1999 calls make 2000, after which both
    // loops end and the simulation can settle.
    if (received.size() < floodSize) inject(4);
  };
  inject(4);
  simulation.settle();
  EXPECT_EQ(received.size(), floodSize);
  EXPECT_LT(longestWait, 100U);
}

}  // namespace
}  // namespace wlanctl
