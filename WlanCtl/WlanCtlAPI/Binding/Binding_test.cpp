/*
 * Tests binding, listing and the legend search through the exported C calls, against a virtual
 * radio. The tests on the Handle fixture run in a simulation and check statuses and log lines,
 * often counting lines to prove which path was taken. The LiveHandles tests run on real threads
 * instead and look for trouble in lifetimes: handles shared, closed, or unloaded with their
 * library while callbacks run. They count the release calls of event blocks, and wait for the
 * event queue to drain before they compare the counts.
 */
#include <dlfcn.h>
#include <sys/resource.h>

#include <future>

#include <gmock/gmock.h>

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Directories.h"
#include "platform/value/ValueRef.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/BothWorlds.h"
#include "testing/LibraryHandle.h"

namespace wlanctl {
namespace {

using platform::Array, platform::Value, standins::radio::VirtualRadio;

// Gives each test a simulated machine, a log capture and an open handle. Members are destroyed in
// reverse order, so the handle closes while the simulation and the log capture still exist.
class Handle : public testing::Test {
 protected:
  /// What the call hands out, or else its status.
  Value copied(std::int32_t (*call)(Morvane80211Ref, MorvaneValueRef*)) {
    MorvaneValueRef result = nullptr;
    const auto status = call(handle, &result);
    // Wrapping the status in a Value lets one expectation check either outcome. Adopting the
    // reference hands its release to the Value.
    return status == 0 ? platform::adoptRef(result) : Value{status};
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  VirtualRadio& radio = VirtualRadio::current();
  LibraryHandle handle;
};

TEST_F(Handle, BindsAndBindsAgain) {
  // The handle is open but not bound yet.
  EXPECT_EQ(copied(Morvane80211GetInterfaceNameCopy), Value{-3928});
  ASSERT_EQ(Morvane80211BindToInterface(handle, "en0"), 0);
  EXPECT_TRUE(log.contains("en0 Sanity test passed. Version - Virtual radio driver"));

  // The name is looked up before the old binding is touched, so en0 must still be bound
  // afterwards.
  EXPECT_EQ(Morvane80211BindToInterface(handle, "nosuch0"), kM11UnknownErr);
  EXPECT_EQ(copied(Morvane80211GetInterfaceNameCopy), "en0");

  ASSERT_EQ(Morvane80211BindToInterface(handle, "fennel0"), 0);
  // Just the last call had a client to free: the first found none, and the one for nosuch0
  // returned before that step.
  EXPECT_EQ(log.count("Free previous DrvUC session"), 1U);
  EXPECT_EQ(copied(Morvane80211GetInterfaceNameCopy), "fennel0");
  EXPECT_FALSE(log.contains("Falling back"));
}

TEST_F(Handle, FallsBackToIoctlsWhenAStepThroughTheUserClientFails) {
  for (const auto request : {Request::driverVersion, Request::cardCapabilities}) {
    // One refusal is used up by the attempt through the user client, so the IOCTL attempt that
    // follows gets its answer.
    radio.refuse({.number = request, .times = 1});
    EXPECT_EQ(Morvane80211BindToInterface(handle, "en0"), 0);
  }
  // Now the user client cannot even be opened, which is the earliest step that can fail for a
  // known service.
  radio.configure([](auto& configuration) { configuration.opensUserClients = false; });
  EXPECT_EQ(Morvane80211BindToInterface(handle, "fennel0"), 0);
  // Two rounds of the loop and the bind to fennel0 make three.
  EXPECT_EQ(log.count("Falling back to IOCTL path"), 3U);
}

TEST_F(Handle, IsUnboundAfterAFailedBinding) {
  ASSERT_EQ(Morvane80211BindToInterface(handle, "en0"), 0);
  // With no limit on the number of times, the refusal also meets the IOCTL attempt, so the whole
  // binding fails.
  radio.refuse({.status = errors::busy, .number = Request::cardCapabilities});
  EXPECT_EQ(Morvane80211BindToInterface(handle, "en0"), -1);
  EXPECT_EQ(Morvane80211LastError(), errors::busy);
  // The failed call has also taken away the earlier binding to en0.
  EXPECT_EQ(copied(Morvane80211GetInterfaceNameCopy), Value{-3928});

  // This role is neither the infrastructure one nor in the list of virtual roles, so the check
  // before the IOCTL attempt refuses it.
  addScriptedInterface("odd0", drvbus::keys::interfaceRole, "Monitor", [](auto, auto&) { return 0; });
  EXPECT_EQ(Morvane80211BindToInterface(handle, "odd0"), kM11ParamErr);
  // The name has 16 characters, which leaves no room for a terminating zero.
  EXPECT_EQ(Morvane80211BindToInterfaceWithService(handle, 0, "sixteen-letters0", 0), kM11ParamErr);
}

TEST_F(Handle, ListsEachWirelessInterfaceOnceUnderItsKind) {
  auto& stack = platform::net::Stack::current();
  // Addresses of two families give en0 several entries in the address list, yet it may appear once
  // in the result.
  radio.assignAddresses(standins::radio::Role::infrastructure, platform::net::IPv4Bytes{10, 0, 0, 1}, {{0x20, 0x01}});
  // An Ethernet medium must keep this interface out of both lists.
  stack.attach({.name = "eth0", .media = platform::net::mediaEthernet});
  addScriptedInterface("ap0", drvbus::keys::virtualInterfaceRole, drvbus::roles::softAP, {});
  EXPECT_EQ(copied(Morvane80211GetIfListCopy), Value(Array{"en0"}));
  EXPECT_EQ(copied(Morvane80211GetVirtualIfListCopy), Value(Array{"fennel0", "ap0"}));

  radio.unplug();
  // With no infrastructure interface left, the call reports an error and does not hand out an
  // empty array.
  EXPECT_EQ(copied(Morvane80211GetIfListCopy), Value{-3903});
}

TEST_F(Handle, FindsTheLegendOnAControllerOrElseAUserSpaceService) {
  auto& registry = drvbus::Registry::current();
  const auto controller = registry.matchingServices({drvbus::classes::controller}).at(0);
  std::uint32_t found = 0;
  ASSERT_EQ(Morvane80211GetCountertapingService(&found), 0);
  EXPECT_EQ(found, controller.id());

  // Without the controller, the search has to go on to the services in user space.
  registry.terminate(controller);
  registry.publish({drvbus::classes::userService, {{drvbus::keys::userClass, "MorvaneBCMWLANCore"}}});
  // The class name matches, but the service has no legend property, so it must not be taken.
  EXPECT_EQ(Morvane80211GetCountertapingService(&found), kM11ParamErr);

  const auto proxy =
      registry.publish({drvbus::classes::userService,
                        {{drvbus::keys::userClass, "WlanCtlReporterProxy"}, {drvbus::keys::countertapLegend, ""}}});
  ASSERT_EQ(Morvane80211GetCountertapingService(&found), 0);
  EXPECT_EQ(found, proxy.id());
}

/// On the host's threads, for the thread sanitizer.
TEST(LiveHandles, ServeSeveralThreadsAtOnce) {
  using platform::SerialQueue;
  const platform::TestMachine machine{/*isSimulated=*/false};
  auto& radio = VirtualRadio::current();
  const LibraryHandle shared{"en0"};
  const MorvaneQueue events{SerialQueue{"events"}};
  // These count the correct country codes and the released event blocks.
  std::atomic<int> answered = 0, released = 0;
  constexpr int rounds = 25;

  const auto work = [&](const char* name) {
    const LibraryHandle own{name};
    const Morvane80211EventBlock block{[](void*, std::uint32_t, void*, std::uint32_t) {},
                                       [](void* count) { ++*static_cast<std::atomic<int>*>(count); }, &released};
    // The block carries a release function that counts. Closing the handle at the end of this
    // function must lead to exactly one call of it.
    EXPECT_EQ(Morvane80211RawP2PEventMonitoringInit(own, &events, block), 0);
    // The event arrives while other threads send requests and close handles, which is the overlap
    // that the sanitizer should see.
    radio.injectEvent(standins::radio::Role::infrastructure, drvbus::Event::countryCodeChanged, ByteString(100));
    // One request goes through this thread's own handle and one through the handle that all four
    // workers share.
    for (const Morvane80211Ref handle : {Morvane80211Ref{own}, Morvane80211Ref{shared}}) {
      // Two letters and a terminating zero.
      char code[3]{};
      morvane80211req request{.req_type = rawValue(Request::countryCode), .req_len = sizeof code, .req_data = code};
      if (Morvane80211RawGet(handle, &request) == 0 && std::string_view{code} == "US") ++answered;
    }
  };
  const SerialQueue workers[] = {SerialQueue{"a"}, SerialQueue{"b"}, SerialQueue{"c"}, SerialQueue{"d"}};
  for (int round = 0; round < rounds; ++round) {
    for (const auto& worker : workers) worker.async([&, round] { work(round % 2 == 0 ? "en0" : "fennel0"); });
  }
  // The workers are drained first, since their work is what puts blocks on the event queue. An
  // empty task on a serial queue returns after everything queued before it.
  for (const auto& worker : workers) worker.runAndWait([] {});
  events.queue.runAndWait([] {});
  // Two requests in each of 25 rounds on four workers make 200 answers, and one block for each
  // piece of work makes 100 releases.
  EXPECT_EQ(answered, 2 * rounds * std::ssize(workers));
  EXPECT_EQ(released, rounds * std::ssize(workers));
}

TEST(LiveHandles, AreUsedAndClosedWhileTheRadioComesAndGoes) {
  platform::TestMachine machine{/*isSimulated=*/false};
  auto& radio = VirtualRadio::current();
  const MorvaneQueue events{platform::SerialQueue{"events"}};
  std::atomic<int> released = 0;
  std::atomic<bool> isOver = false;

  /// Returns how many blocks the library has taken over.
  const auto work = [&] {
    int blocks = 0;
    // The count goes up once for each pass, whether or not the radio was there, because the
    // library must release a block even if monitoring could not start.
    for (; !isOver; ++blocks) {
      const LibraryHandle handle;
      // The status is ignored on purpose: the radio may be unplugged at this moment.
      Morvane80211BindToInterface(handle, "en0");
      Morvane80211RawEventMonitoringInit(handle, &events,
                                         {[](void*, std::uint32_t, void*, std::uint32_t) {},
                                          [](void* count) { ++*static_cast<std::atomic<int>*>(count); }, &released});
      Morvane80211RawStartMonitoringEventAll(handle);
      // Starting from null keeps a failed scan from leaving a stale reference for the release
      // below.
      MorvaneValueRef results = nullptr;
      Morvane80211Scan(handle, &results, nullptr);
      MorvaneValueRelease(results);
      // Binding again halts the monitoring that has just begun, so a pass also covers teardown
      // without a close.
      Morvane80211BindToInterface(handle, "fennel0");
    }
    return blocks;
  };
  std::future<int> workers[4];
  for (auto& worker : workers) {
    worker = std::async(std::launch::async, [&] { return machine.process.run(work); });
  }
  for (int round = 0; round < 20; ++round) {
    platform::sleepFor(20ms);
    // Even rounds unplug and odd ones plug in. Round 19 is the last, so the radio is present for
    // the final check.
    round % 2 == 0 ? radio.unplug() : radio.plugIn();
  }
  isOver = true;

  int blocks = 0;
  // Waiting for each worker ensures that no further block is handed over before the queue is
  // drained and the counts compared.
  for (auto& worker : workers) blocks += worker.get();
  events.queue.runAndWait([] {});
  EXPECT_EQ(released, blocks);
  EXPECT_EQ(Morvane80211BindToInterface(LibraryHandle{}, "en0"), 0);
}

TEST(LiveHandles, LetACallbackFinishAfterAPluginHasUnloadedTheLibrary) {
  const platform::TestMachine machine{/*isSimulated=*/false};
  auto& radio = VirtualRadio::current();
  const MorvaneQueue events{platform::SerialQueue{"events"}};
  struct {
    // The first flag tells the test that the callback is running; the second keeps it running
    // until the library has been unloaded.
    std::atomic<bool> hasBegun = false, mayEnd = false;
  } callback;
  const auto invoke = [](void* context, std::uint32_t, void*, std::uint32_t) {
    auto& state = *static_cast<decltype(callback)*>(context);
    state.hasBegun = true;
    while (!state.mayEnd) platform::sleepFor(1ms);
  };

  // Loads the library as a plugin would, with its symbols kept local, so the calls must go through
  // dlsym.
  auto* library = dlopen((platform::libraryDirectory() / "libWlanCtl.so").c_str(), RTLD_NOW | RTLD_LOCAL);
  ASSERT_NE(library, nullptr) << dlerror();
  // The second parameter serves only to deduce the function type for the cast; its value is not
  // used.
  const auto find = [&]<class F>(const char* name, F*) { return reinterpret_cast<F*>(dlsym(library, name)); };
  Morvane80211Ref handle = nullptr;
  find("Morvane80211Open", Morvane80211Open)(&handle);
  find("Morvane80211BindToInterface", Morvane80211BindToInterface)(handle, "en0");
  find("Morvane80211RawP2PEventMonitoringInit", Morvane80211RawP2PEventMonitoringInit)(handle, &events,
                                                                                       {invoke, nullptr, &callback});
  radio.injectEvent(standins::radio::Role::infrastructure, drvbus::Event::countryCodeChanged);
  while (!callback.hasBegun) platform::sleepFor(1ms);
  // Close must return while the callback is still held. If it waited for the callback, the test
  // would hang, as mayEnd is set later.
  find("Morvane80211Close", Morvane80211Close)(handle);
  dlclose(library);
  callback.mayEnd = true;
  // The callback uses a local variable of this test, so it has to finish before the test returns.
  events.queue.runAndWait([] {});
}

TEST(LiveHandles, FailWhileThereAreNoDescriptorsForTheFirstCall) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "One sanitizer needs descriptors of its own, and the other hangs when std::call_once throws";
#endif
  rlimit usual{};
  getrlimit(RLIMIT_NOFILE, &usual);
  // Allowing one more descriptor in each round moves the point of failure further into the first
  // call.
  for (rlim_t left = 0; left < 8; ++left) {
    const platform::TestMachine machine{/*isSimulated=*/false};
    const LibraryHandle handle;
    // dup returns the lowest free number, which shows where the next descriptors would go.
    const int lowestFree = dup(STDIN_FILENO);
    close(lowestFree);
    // The limit is one above the highest number allowed. If the lowest free one is 5 and two are
    // left, the limit of 7 permits 5 and 6.
    const rlimit low{.rlim_cur = lowestFree + left, .rlim_max = usual.rlim_max};
    setrlimit(RLIMIT_NOFILE, &low);
    EXPECT_NE(Morvane80211BindToInterface(handle, "en0"), 0);
    setrlimit(RLIMIT_NOFILE, &usual);
    // With the limit restored, the same handle must get the ordinary answer, so the earlier
    // failure may not stick.
    EXPECT_EQ(Morvane80211BindToInterface(handle, "en0"), kM11UnknownErr) << "there is no radio";
  }
}

}  // namespace
}  // namespace wlanctl
