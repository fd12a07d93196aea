/*
 * A map plays the driver here, while named holders call `want`, `take`, `release` and `restore` on
 * a `DriverHeld`. Its requests arrive at `change`, which can refuse a set number of them, and its
 * second callback collects the refusals that reach no caller. The tests make their calls on the
 * queue through `call`, let simulated time run where repetitions matter, and then compare the map
 * with what is still wanted. The status decides what follows: a busy driver is asked again, an
 * unsupported request is given up, and a missing interface is left to `restore`.
 */
#include "PeerFabric/WiFiInterface/DriverHeld.h"

#include <gmock/gmock.h>

#include "platform/queue/Simulation.h"
#include "testing/Failures.h"

namespace peerlink {
namespace {

using testing::ElementsAre, testing::IsEmpty, testing::Pair;

constexpr Morvane80211Status busy{platform::errors::busy}, unsupported = Morvane80211Status::notSupported;

/// The driver has texts under numbers, and refuses the next requests with the given status. It may obey all the same.
struct DriverHeldTest : testing::Test {
  // Counts the request even if it is then refused. With `obeys` the map changes before the throw,
  // so the caller sees a failure although the driver did what was asked.
  void change(int key, const std::string& text, bool isWanted) {
    ++requests;
    // The first comparison keeps the counter from falling below zero, so later requests pass.
    const bool isRefused = refusals > 0 && refusals-- > 0;
    if (!isRefused || obeys) isWanted ? void(driver[key] = text) : void(driver.erase(key));
    if (isRefused) throw WiFiError{status};
  }
  /// Makes a call on the queue to which the object belongs.
  void call(const std::function<void()>& work) { fennelMain().runAndWait(work); }
  void refuse(int times, Morvane80211Status reason) { refusals = times, status = reason; }

  platform::Simulation simulation;
  std::map<int, std::string> driver;
  int requests = 0, refusals = 0;
  bool obeys = false;
  Morvane80211Status status{};
  std::vector<std::string> refused;
  // It is declared last and so destroyed first, while the members that its callbacks use still
  // exist.
  DriverHeld<int, std::string, std::string> held{
      std::bind_front(&DriverHeldTest::change, this),
      [this](int key, const auto& holder, const auto&) { refused.push_back(fmt::format("{} {}", key, holder)); }};
};

// Bob's equal value needs no request. Carol's milk is the second and the return to tea after her
// release is the third; Alice's release adds none, because Bob still holds the same tea.
TEST_F(DriverHeldTest, AKeyHasTheLatestHoldersValueAndStaysForTheLastOne) {
  call([&] {
    held.want(1, "alice", "tea");
    held.want(1, "bob", "tea");
    EXPECT_EQ(requests, 1);
    held.take(1, "carol", "milk");
    EXPECT_THAT(driver, ElementsAre(Pair(1, "milk")));
    held.release(1, "carol", "milk");
    held.release(1, "alice", "tea");
    EXPECT_THAT(driver, ElementsAre(Pair(1, "tea")));
    EXPECT_EQ(requests, 3);
    held.release(1, "bob", "tea");
    EXPECT_THAT(driver, IsEmpty());
    EXPECT_EQ(held.state(1), HoldState::absent);
  });
}

TEST_F(DriverHeldTest, ABusyDriverIsAskedForAsLongAsItMatters) {
  call([&] {
    // The call itself meets one refusal. The other nine have to be used up by repetitions within
    // the 30 simulated seconds, since a refused request leaves the map unchanged.
    refuse(10, busy);
    EXPECT_THAT([&] { held.want(1, "alice", "tea"); }, failsWith(busy));
    EXPECT_EQ(held.state(1), HoldState::busy);
  });
  simulation.runFor(30s);
  EXPECT_THAT(driver, ElementsAre(Pair(1, "tea")));

  call([&] {
    refuse(10, busy);
    EXPECT_THAT([&] { held.release(1, "alice", "tea"); }, failsWith(busy));
    EXPECT_EQ(held.state(1), HoldState::busy);
  });
  simulation.runFor(30s);
  EXPECT_THAT(driver, IsEmpty());

  // Whoever takes the key again, or no longer wants it, ends the repetition.
  call([&] {
    held.take(1, "alice", "tea");
    refuse(1, busy);
    EXPECT_THAT([&] { held.release(1, "alice", "tea"); }, failsWith(busy));
    // Were the refused removal still repeated after this, key 1 would vanish from the map during
    // the 30 seconds.
    held.take(1, "bob", "milk");
    refuse(1, busy);
    EXPECT_THAT([&] { held.want(2, "alice", "tea"); }, failsWith(busy));
    held.release(2, "alice", "tea");
  });
  simulation.runFor(30s);
  EXPECT_THAT(driver, ElementsAre(Pair(1, "milk")));
}

TEST_F(DriverHeldTest, AClientThatIsRefusedLeavesNothingBehind) {
  // In the second round the driver stores milk under both keys and still reports busy, so key 1
  // must be set back to tea and key 2 erased. Unlike a refused `want`, a refused `take` is not
  // kept for later.
  for (const bool isOnlyTheAnswerLost : {false, true}) {
    obeys = isOnlyTheAnswerLost;
    call([&] {
      held.take(1, "alice", "tea");
      refuse(2, busy);
      EXPECT_THAT([&] { held.take(1, "bob", "milk"); }, failsWith(busy));
      EXPECT_THAT([&] { held.take(2, "bob", "milk"); }, failsWith(busy));
    });
    simulation.runFor(30s);
    EXPECT_THAT(driver, ElementsAre(Pair(1, "tea")));
    call([&] { held.release(1, "alice", "tea"); });
    EXPECT_THAT(driver, IsEmpty());
  }
}

TEST_F(DriverHeldTest, ADriverThatHasForgottenGetsWhatIsStillWanted) {
  call([&] {
    for (const auto key : {1, 2, 3}) held.take(key, "alice", "tea");
    refuse(1, busy);
    EXPECT_THAT([&] { held.release(3, "alice", "tea"); }, failsWith(busy));
    driver = {{3, "tea"}};  // The driver had forgotten the others before it got this one.
    // This refusal meets key 1, whose holder is told. Key 2 is written and the pending removal of
    // key 3 is carried out.
    refuse(1, unsupported);
    held.restore();
  });
  simulation.runFor(30s);
  EXPECT_THAT(driver, ElementsAre(Pair(2, "tea")));
  EXPECT_THAT(refused, ElementsAre("1 alice"));
  // The refusal did not end Alice's claim to key 1, so the next `restore` writes it again.
  call([&] { held.restore(); });
  EXPECT_THAT(driver, ElementsAre(Pair(1, "tea"), Pair(2, "tea")));
}

TEST_F(DriverHeldTest, ANewInterfaceLosesWhatWasGivenUpWhileItWasMissing) {
  call([&] {
    for (const auto key : {1, 2}) held.take(key, "alice", "tea");
    refuse(1, Morvane80211Status{platform::kernel::noDevice});
    EXPECT_ANY_THROW(held.release(1, "alice", "tea"));
    held.restore();  // By now the new interface has got both.
  });
  EXPECT_THAT(driver, ElementsAre(Pair(2, "tea")));
}

TEST_F(DriverHeldTest, NothingIsLeftOfWhatWasGivenUpBeforeAnyInterfaceHadIt) {
  call([&] {
    refuse(2, Morvane80211Status{platform::kernel::noDevice});
    EXPECT_ANY_THROW(held.want(1, "alice", "tea"));
    EXPECT_ANY_THROW(held.release(1, "alice", "tea"));
    // Counting starts afresh here, because both calls above have made a request. Unlike in the
    // test before, the driver never accepted the key, so `restore` has nothing to remove.
    requests = 0;
    held.restore();
  });
  EXPECT_EQ(requests, 0);
}

TEST_F(DriverHeldTest, AHolderHearsOfARefusalThatComesAfterItsClientHasStoppedWaiting) {
  call([&] {
    refuse(1, busy);
    EXPECT_ANY_THROW(held.want(1, "alice", "tea"));
    // The first refusal reached the caller as an exception. This one meets the repetition, which
    // has no caller, so the callback gets it.
    refuse(1, unsupported);
  });
  simulation.runFor(30s);
  EXPECT_THAT(refused, ElementsAre("1 alice"));
}

TEST_F(DriverHeldTest, ARefusalConcernsOnlyTheHolderWhoseValueWasRefused) {
  call([&] {
    refuse(1, busy);
    EXPECT_ANY_THROW(held.want(1, "alice", "tea"));
    refuse(1, unsupported);
    // Bob learns of his refusal from the exception, so he is not in the list at the end. Alice
    // still wants tea, and the driver has it once Bob has let go.
    EXPECT_ANY_THROW(held.want(1, "bob", "tea"));
    held.release(1, "bob", "tea");
    EXPECT_THAT(driver, ElementsAre(Pair(1, "tea")));

    refuse(1, busy);
    EXPECT_ANY_THROW(held.want(1, "carol", "milk"));
    refuse(1, unsupported);
  });
  simulation.runFor(30s);
  EXPECT_THAT(refused, ElementsAre("1 carol"));
}

}  // namespace
}  // namespace peerlink
