/*
 * Runs the notification center and the power events against a real bus daemon, with the dunst
 * server for banners and the test itself in the part of logind. The common fixture starts the bus
 * and offers helpers that run command line tools on it; the two fixtures built on it add a display
 * with a server, or a connection that owns logind's name. Other processes answer in their own
 * time, so the tests poll for results instead of expecting them at once. Callbacks note events on
 * the program's queue, and the tests read them there too.
 */
#include <poll.h>
#include <systemd/sd-bus.h>

#include <fmt/ranges.h>
#include <gmock/gmock.h>

#include "platform/desktop/NotificationCenter.h"
#include "platform/desktop/PowerEvents.h"
#include "platform/files/Descriptor.h"
#include "platform/log/Log.h"
#include "testing/BothWorlds.h"
#include "testing/LiveProgram.h"

namespace platform {
namespace {

using testing::HasSubstr;

/// A program of the host, which ends with this object or with the test.
class HostTool {
 public:
  explicit HostTool(const std::string& command) {
    // With exec the shell and then setpriv are replaced by the tool, so the process ID is the
    // tool's own and signals reach it directly. The kernel sends it SIGTERM if the test dies
    // first.
    const auto script = "exec setpriv --pdeathsig TERM " + command + " >/dev/null 2>&1";
    const char* arguments[] = {"sh", "-c", script.c_str(), nullptr};
    EXPECT_EQ(posix_spawn(&processID_, "/bin/sh", nullptr, nullptr, const_cast<char**>(arguments), environ), 0);
  }
  HostTool(const HostTool&) = delete;
  ~HostTool() { stop(SIGTERM); }

  void stop(int signal) {
    if (processID_ == 0) return;
    kill(processID_, signal);
    // Waits until the process has really ended. The ID is set to 0 so that a second stop, such as
    // the destructor's after an explicit one, cannot signal a process that has since been given
    // the same ID.
    waitpid(std::exchange(processID_, 0), nullptr, 0);
  }

 private:
  pid_t processID_ = 0;
};

/// A program under test, and a private bus that stands for both its session bus and its system bus.
struct PrivateBus : testing::Test, TestMachine {
  PrivateBus() : TestMachine{false} { startBus(); }

  std::string commandFor(std::string_view part) const {
    return fmt::format("'{}' {} {}", PRIVATE_DESKTOP, part, root.string());
  }

  void startBus() {
    daemon.emplace(commandFor("bus"));
    // The daemon is up once it answers GetId, whose reply dbus-send prints with the type "string".
    EXPECT_TRUE(eventually([&] { return output(sendCommand + "GetId").find("string") != std::string::npos; }));
  }

  std::string output(const std::string& command) const {
    const auto file = root / "output";
    // In a pipeline the address is set for the first command and the file receives the output of
    // the last, which is just what the listing in forgeSignal() needs.
    const auto script = "DBUS_SESSION_BUS_ADDRESS=" + address + " " + command + " >" + file.string() + " 2>&1";
    std::ignore = std::system(script.c_str());
    return std::string{asText(Files::current().read(file).value())};
  }

  /// Sends a signal straight to each of the connections that a test makes, in the name of nobody in particular.
  void forgeSignal(const std::string& signal) const {
    // Keeps only unique names such as ":1.7" and drops well-known ones. The quotes stay in the
    // text and are removed by the shell of the next command.
    std::istringstream names{output(sendCommand + "ListNames | grep -o '\":[0-9.]*\"'")};
    for (std::string name; names >> name;) output("dbus-send --type=signal --dest=" + name + " " + signal);
  }

  /// Waits until the program has noted that many events, and returns them.
  std::string takeEvents(std::size_t count) {
    // The result is ignored on purpose: if too few events come in time, the caller's comparison
    // fails and shows those that did. A count of 0 does not wait.
    eventually([&] { return queue.runAndWait([&] { return events.size() >= count; }); });
    return queue.runAndWait([&] { return fmt::format("{}", fmt::join(std::exchange(events, {}), ", ")); });
  }

  const std::string sendCommand = "dbus-send --print-reply --dest=org.freedesktop.DBus / org.freedesktop.DBus.";
  const std::string address = "unix:path=" + (root / "bus").string();
  std::optional<HostTool> daemon;
  std::vector<std::string> events;  ///< It belongs to `queue`.
  // Declared after the events, so the program and its queue are destroyed before the list that
  // their callbacks write to.
  Process program{
      machine,
      {.executable = "/bin/agent",
       .environment = {
           {"MORVANE_ROOT", root}, {"DBUS_SESSION_BUS_ADDRESS", address}, {"DBUS_SYSTEM_BUS_ADDRESS", address}}}};
  const SerialQueue queue = program.run([] { return SerialQueue{"desktop"}; });
};

/// The real notification server dunst, on a display of its own.
struct LiveNotifications : PrivateBus {
  LiveNotifications() { makeCenter(); }
  ~LiveNotifications() override {
    // The center is used on the queue, so it is also destroyed there, while the bus and the queue
    // of the base still exist.
    queue.runAndWait([&] { center.reset(); });
  }

  void makeCenter() {
    queue.runAndWait([&] {
      // Dropped without invalidate(), as if its program had been killed, so banners that are up
      // are left for the next center to take down.
      center.reset();
      center =
          std::make_shared<NotificationCenter>("bundle", queue, [&](const Notification& answered, const auto& action) {
            events.push_back(answered.identifier + " " + action.value_or("dismissed"));
          });
    });
  }

  void startServer() {
    server.emplace(commandFor("notifications"));
    // A count of zero can be read only from a running server, so this also waits for the start.
    EXPECT_TRUE(showsBanners(0));
  }

  bool showsBanners(int count) const {
    return eventually([&] { return output("dunstctl count displayed") == fmt::format("{}\n", count); });
  }

  std::string show(const std::string& identifier, const std::string& body = "Body") {
    queue.runAndWait([&] {
      center->add({.identifier = identifier, .title = "Title", .body = body, .actions = {{"join", "Join"}}},
                  [&](const auto& error) { events.emplace_back(error ? "failed" : "shown"); });
    });
    // Waits for the completion, so the caller gets "shown" or "failed" along with any other event
    // noted by then.
    return takeEvents(1);
  }

  bool centerEmpties() {
    return eventually([&] { return queue.runAndWait([&] { return center->isEmpty(); }); });
  }

  // Declared before the server and so stopped after it, because the server needs the display.
  const HostTool screen{commandFor("screen")};
  std::optional<HostTool> server;
  std::shared_ptr<NotificationCenter> center;
};

TEST_F(LiveNotifications, TakesAnswersOnlyFromTheServerAndLeavesNoBannerBehind) {
  startServer();
  // After the markup come four things that cannot be shown: a byte that is not UTF-8, the
  // noncharacter U+FFFF, a line break and a null character. Each turns into one U+FFFD, hence the
  // four before "end" below. The null is added as a character because a literal would end there.
  ASSERT_EQ(show("first", std::string{"<a href=\"x\">Free</a> & \xff\xef\xbf\xbf\n"} + '\0' + "end"), "shown");
  ASSERT_TRUE(showsBanners(1));
  // These signals come from dbus-send and not from the server. If one were believed, the next
  // event would be "first join" instead of "first dismissed".
  for (const std::string number : {"uint32:1", "uint32:2"}) {
    forgeSignal("/org/freedesktop/Notifications org.freedesktop.Notifications.ActionInvoked " + number +
                " string:join");
  }
  output("dunstctl close");
  EXPECT_EQ(takeEvents(1), "first dismissed");
  EXPECT_THAT(output("dunstctl history"), HasSubstr("&gt;Free&lt;/a&gt; &amp; \uFFFD\uFFFD\uFFFD\uFFFDend"));

  ASSERT_EQ(show("second"), "shown");
  ASSERT_TRUE(showsBanners(1));
  output("dunstctl action");
  EXPECT_EQ(takeEvents(1), "second join");
  EXPECT_TRUE(showsBanners(0));

  ASSERT_EQ(show("killed"), "shown");
  ASSERT_TRUE(showsBanners(1));
  makeCenter();
  EXPECT_TRUE(showsBanners(0));

  ASSERT_EQ(show("delivered"), "shown");
  ASSERT_TRUE(showsBanners(1));
  // All within one block on the queue, so the server's answer for "pending" cannot be handled
  // before the center is gone.
  queue.runAndWait([&] {
    center->add({.identifier = "pending", .title = "Title"});
    center->invalidate();
    center.reset();
  });
  EXPECT_TRUE(showsBanners(0));
  EXPECT_EQ(takeEvents(0), "");
}

TEST_F(LiveNotifications, GoesOnWithoutAServerOrABusAndUsesTheNext) {
  const LogCapture log;
  EXPECT_EQ(show("no server", "Join the phone?"), "failed");
  EXPECT_TRUE(log.contains("Title: Join the phone?"));

  startServer();
  EXPECT_EQ(show("server dies"), "shown");
  // SIGKILL gives the server no chance to report its banners as closed; the center has to learn it
  // from the change of the name's owner.
  server->stop(SIGKILL);
  EXPECT_TRUE(centerEmpties());

  startServer();
  EXPECT_EQ(show("bus dies"), "shown");
  daemon->stop(SIGKILL);
  EXPECT_TRUE(centerEmpties());
  EXPECT_EQ(show("no bus"), "failed");

  // The killed daemon could not remove its socket, and the next one uses the same address.
  std::filesystem::remove(root / "bus");
  startBus();
  startServer();
  EXPECT_EQ(show("last"), "shown");
  ASSERT_TRUE(showsBanners(1));
  output("dunstctl action");
  EXPECT_EQ(takeEvents(1), "last join");
}

/// The test plays logind.
struct LiveSleep : PrivateBus {
  LiveSleep() {
    sd_bus_new(&logind);
    sd_bus_set_address(logind, address.c_str());
    // Makes the connection introduce itself to the daemon, which is needed before it can own a
    // name.
    sd_bus_set_bus_client(logind, true);
    sd_bus_start(logind);
    EXPECT_GE(sd_bus_request_name(logind, "org.freedesktop.login1", 0), 0);
  }
  ~LiveSleep() override { sd_bus_flush_close_unref(logind); }

  /// Answers the next request for an inhibitor with one end of a pipe, and returns the other end.
  Descriptor grantInhibitor() const {
    std::array<int, 2> ends{};
    EXPECT_EQ(pipe2(ends.data(), O_CLOEXEC), 0);
    const Descriptor granted{ends[1]};
    EXPECT_TRUE(eventually([&] {
      sd_bus_message* call = nullptr;
      // Handles at most one message per call, so other messages are dropped until the request for
      // an inhibitor turns up.
      sd_bus_process(logind, &call);
      const bool isRequest = call && sd_bus_message_is_method_call(call, manager, "Inhibit") > 0;
      // The message carries a duplicate of the descriptor. Once the local one closes at the end of
      // this method, the program under test holds the only write end.
      if (isRequest) sd_bus_reply_method_return(call, "h", granted.get());
      sd_bus_message_unref(call);
      return isRequest;
    }));
    return Descriptor{ends[0]};
  }

  static bool isReleased(const Descriptor& inhibitor) {
    // No events are requested, so poll reports only conditions such as a hang-up, which occurs
    // when the last write end is closed. The timeout of 0 makes this a mere look.
    pollfd end{.fd = inhibitor.get()};
    return poll(&end, 1, 0) == 1;
  }

  void announce(bool isSleeping) const {
    sd_bus_emit_signal(logind, "/org/freedesktop/login1", manager, "PrepareForSleep", "b", int{isSleeping});
    sd_bus_flush(logind);
  }

  static constexpr char manager[] = "org.freedesktop.login1.Manager";
  sd_bus* logind = nullptr;
};

TEST_F(LiveSleep, IsDelayedEachTimeUntilTheTokenIsReleased) {
  PowerEvents::Token held;
  const auto note = [&](PowerCapabilities capabilities, PowerEvents::Token token) {
    events.emplace_back(capabilities.meansSleep() ? "sleep" : "wake");
    held = std::move(token);
  };
  program.keep(program.run([&] { return std::make_shared<PowerEvents>(queue, PowerEvents::Handlers{note}); }));

  for (int round = 0; round < 2; ++round) {
    // The first round answers the request made at the start, and the second the one made after the
    // wake of the first round.
    const auto inhibitor = grantInhibitor();
    // If this were believed, a "wake" would be noted ahead of the "sleep".
    forgeSignal("/org/freedesktop/login1 org.freedesktop.login1.Manager.PrepareForSleep boolean:false");
    announce(true);
    EXPECT_EQ(takeEvents(1), "sleep");
    EXPECT_FALSE(isReleased(inhibitor));
    queue.runAndWait([&] { held.reset(); });
    EXPECT_TRUE(eventually([&] { return isReleased(inhibitor); }));
    announce(false);
    EXPECT_EQ(takeEvents(1), "wake");
  }
}

}  // namespace
}  // namespace platform
