// These tests cover what exists only on the host: a socket's backlog, the helper child and the heap.

#include <sys/socket.h>
#include <sys/un.h>

#include <fstream>

#include <fmt/format.h>

#include "platform/files/Descriptor.h"
#include "platform/msgport/Listener.h"
#include "platform/queue/Timer.h"
#include "platform/queue/WaitForResult.h"
#include "testing/BothWorlds.h"
#include "testing/LiveProgram.h"

namespace {

constexpr std::string_view watchedKey = "a key that must not stay on the heap";
// Atomic because blocks may be freed on several threads. Nothing resets it, so blocks freed by
// earlier tests in the same process count too.
std::atomic<int> blocksFreedWithKey = 0;

}  // namespace

#ifndef __clang__
#pragma GCC diagnostic ignored "-Wsized-deallocation"  // The unsized operator stays the standard one.
#endif

/// Containers free their memory through this operator, so it sees what they leave behind.
[[gnu::noinline]] void operator delete(void* block, std::size_t size) noexcept {
  if (block != nullptr && memmem(block, size, watchedKey.data(), watchedKey.size()) != nullptr) ++blocksFreedWithKey;
  // Passing the size here would make this operator call itself without end.
  operator delete(block);
}

namespace platform::msgport {
namespace {

struct KeyEcho {
  static constexpr std::string_view protocolName = "KeyEcho";
  using Keys = std::vector<crypto::SecretBytes>;

  void echo(Keys keys, Reply<Keys> reply) { reply(std::move(keys)); }
};
BOOST_DESCRIBE_STRUCT(KeyEcho, (), (echo))

class HostSockets : public testing::Test, public TestMachine {
 protected:
  HostSockets() : TestMachine{/*isSimulated=*/false} {}
  // This body runs before the members are destroyed, so `listener` and `queue` still exist during
  // the kill.
  ~HostSockets() override { process.kill(); }

  Answer<KeyEcho::Keys> echo(const KeyEcho::Keys& keys) {
    return waitForResult<Answer<KeyEcho::Keys>>([&](auto done) {
      const auto connection = Connection::open(listener.endpoint(), SerialQueue{"client"});
      connection->call<&KeyEcho::echo>(keys, done);
      connection->resume();
    });
  }

  /// Returns how many of the keys come back.
  std::size_t echoKeys(std::size_t count) {
    const auto answer = echo(KeyEcho::Keys(count, crypto::SecretBytes{asBytes(watchedKey)}));
    const auto* keys = std::get_if<KeyEcho::Keys>(&answer);
    // A `Failure` counts as 0 keys, so a test sees it as a wrong number.
    return keys != nullptr ? keys->size() : 0;
  }

  /// Connects without a `Connection`, and returns 0 or the error.
  int connectTo(const Descriptor& client) const {
    sockaddr_un address{.sun_family = AF_UNIX};
    setFixedFieldText(address.sun_path, (runtimeDirectory() / "echo").native());
    return connect(client.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 ? 0 : errno;
  }

  const SerialQueue queue{"server"};
  // The listener is not resumed here. Each test does that when it wants its clients served, and
  // the backlog test relies on the delay.
  Listener listener = Listener::named("echo", queue, [](const std::shared_ptr<Connection>& connection) {
    connection->setExportedObject(ExportedObject::as<KeyEcho>(std::make_shared<KeyEcho>()));
    connection->resume();
    return true;
  });
};

// Nothing is accepted before `resume`, so each intruder's connection keeps its place in the
// backlog even after its descriptor is closed. The loop ends when a non-blocking connect finds no
// place left and reports EAGAIN.
TEST_F(HostSockets, AClientWaitsForAPlaceInAFullBacklog) {
  for (int error = 0; error != EAGAIN;) {
    const Descriptor intruder{socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0)};
    error = connectTo(intruder);
    ASSERT_TRUE(error == 0 || error == EAGAIN) << error;
  }
  // This attempt uses up the whole send timeout of `connectPatiently`, 5 s. `ServiceLink::ended`
  // retries by timer after `unresponsive`, whereas after `noSuchService` it may wait for a notice.
  const auto answer = echo({});
  EXPECT_EQ(std::get<Failure>(answer), Failure::unresponsive)
      << "Whoever is told that nobody listens waits for a start";
  // The second client is already waiting when this fires: 200 ms is well within its 5 s.
  Timer::scheduleOneShot(200ms, queue, [this] { listener.resume(); });
  EXPECT_EQ(echoKeys(1), 1U);
}

TEST_F(HostSockets, UrgentDataOfAClientWhoseCallsMustWaitKeepsNobodyBusy) {
  listener.resume();
  const Descriptor client{socket(AF_UNIX, SOCK_STREAM, 0)};
  ASSERT_EQ(connectTo(client), 0);
  const KeyEcho::Keys moreThanAClientMayOwe{crypto::SecretBytes{ByteString(500'000)}};
  auto request = *frame::make(frame::Hello{});
  append(request, *frame::make(frame::Call{"KeyEcho", "echo", 1}, encode(std::tuple{moreThanAClientMayOwe})));
  ASSERT_EQ(send(client.get(), request.data(), request.size(), 0), std::ssize(request));
  char answer = 0;
  // Peeking waits until the server has begun to answer, yet leaves the byte unread.
  ASSERT_EQ(recv(client.get(), &answer, 1, MSG_PEEK), 1);
  ASSERT_EQ(send(client.get(), "!", 1, MSG_OOB), 1);
  sleepFor(50ms);
  const auto before = clock();
  sleepFor(500ms);
  // `clock` counts the processor time of the whole process, not the time that passes. A thread
  // woken without pause would use about 500 ms here, and the limit is 1/20 s, or 50 ms.
  EXPECT_LT(clock() - before, CLOCKS_PER_SEC / 20);
}

TEST_F(HostSockets, AClientCannotPassASocketWhoseLastCloseHangs) {
  listener.resume();
  const Descriptor client{socket(AF_UNIX, SOCK_STREAM, 0)};
  ASSERT_EQ(connectTo(client), 0);
  constexpr int passRights = 83;
  int isOn = 0;
  socklen_t size = sizeof isOn;
  // `refuseDescriptors` ignores a failure to set this option, so on a kernel without it the send
  // below would not be refused.
  if (getsockopt(client.get(), SOL_SOCKET, passRights, &isOn, &size) != 0) GTEST_SKIP() << "This kernel is too old";

  char byte = 0;
  iovec content{&byte, sizeof byte};
  // The buffer is zeroed and only its header is filled in below, so the descriptor being passed is
  // number 0.
  alignas(cmsghdr) std::array<char, CMSG_SPACE(sizeof(int))> control{};
  const msghdr message{
      .msg_iov = &content, .msg_iovlen = 1, .msg_control = control.data(), .msg_controllen = control.size()};
  *CMSG_FIRSTHDR(&message) = {.cmsg_len = CMSG_LEN(sizeof(int)), .cmsg_level = SOL_SOCKET, .cmsg_type = SCM_RIGHTS};
  EXPECT_EQ(sendmsg(client.get(), &message, 0), -1);
  EXPECT_EQ(errno, EPERM);
}

// Closing the parent's descriptor is not enough while the child holds a copy. The test passes only
// because `~SocketStream` also shuts the socket down, which acts on the socket itself and so on
// both copies.
TEST_F(HostSockets, AConnectionEndsAlthoughAForkedChildHasItsSocketToo) {
  std::optional<Listener> desk;
  pid_t child = 0;
  const auto ending = waitForResult<Failure>(20s, [&](auto done) {
    desk = Listener::anonymous(queue, [done](const std::shared_ptr<Connection>& connection) {
      connection->setInvalidationHandler(done);
      connection->resume();
      return true;
    });
    desk->resume();
    // The stream is local to this lambda, so the parent destroys it on return, after the fork. The
    // child never gets that far, and `_exit` runs no destructors.
    const auto stream = Transport::current().connect(desk->endpoint());
    child = fork();
    if (child == 0) _exit(alarm(60) + pause());
  });
  kill(child, SIGKILL);
  // Collects the killed child, which would otherwise stay behind as a zombie.
  waitpid(child, nullptr, 0);
  EXPECT_EQ(ending, Failure::peerGone);
}

TEST_F(HostSockets, NoBufferIsFreedWithAKeyInIt) {
  listener.resume();
  // The key has 36 characters, so this many come to 720,000 bytes each way. They cannot pass in
  // one piece, which brings partly read and partly written messages under the check as well.
  constexpr std::size_t moreThanASocketHolds = 20'000;
  EXPECT_EQ(echoKeys(1), 1U);
  EXPECT_EQ(echoKeys(moreThanASocketHolds), moreThanASocketHolds);
  // The kill comes before the count is read, so that blocks freed by it are included.
  process.kill();
  EXPECT_EQ(blocksFreedWithKey, 0);
}

/// The signal goes to a process group that holds only the caller, which ignores it, and the helper child.
void identifyAfterSignallingTheHelper(int signal) {
  if (setpgid(0, 0) != 0) return;
  // A child process inherits how signals are treated. The default must therefore be in place
  // before the helper starts, and the caller may ignore the signal only afterwards.
  std::signal(signal, SIG_DFL);
  prepareForSandbox();
  Peer self{.processID = getpid()};
  identifyProgram(self);
  // Returning without an exit fails the death test, so a helper that never worked cannot pass for
  // one that was lost.
  if (!self.executableFile) return;
  std::signal(signal, SIG_IGN);
  kill(0, signal);
  identifyProgram(self);
}

TEST(HelperChildDeathTest, WithoutItTheProcessSaysSoAndExits) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // By default SIGUSR1 ends the helper, while SIGTSTP only stops it. The two cases thus cover a
  // helper that has gone and one that still exists but is silent.
  EXPECT_EXIT(identifyAfterSignallingTheHelper(SIGUSR1), testing::ExitedWithCode(1), "helper process .* is gone");
  EXPECT_EXIT(identifyAfterSignallingTheHelper(SIGTSTP), testing::ExitedWithCode(1), "helper .* does not answer");
}

/// A stopped process stands for one that hangs in a file system: it neither answers nor ends.
[[noreturn]] void identifyWhileALookUpHangs() {
  const auto childOf = [](int processID) {
    int child = 0;
    // The number stays 0 if there is no child or the file cannot be opened.
    std::ifstream{fmt::format("/proc/{0}/task/{0}/children", processID)} >> child;
    return child;
  };
  const auto isIdentified = [] {
    Peer self{.processID = getpid()};
    identifyProgram(self);
    return self.executableFile.has_value();
  };
  prepareForSandbox();
  const bool before = isIdentified();
  // The process to stop is the helper's own child, two levels below this one. Stopping the helper
  // itself would silence every look-up.
  const auto hanging = childOf(childOf(getpid()));
  kill(hanging, SIGSTOP);
  // The initialisers run from left to right: the stopped look-up yields nothing, a different file
  // is still found, and the first look-up, asked again, still yields nothing.
  const bool meanwhile = isIdentified(), isOtherFound = identifyFile("/").has_value(), isAskedAgain = isIdentified();
  kill(hanging, SIGCONT);
  // The resumed process needs a moment to answer, so the result is polled for.
  const bool after = eventually(isIdentified);
  std::exit(before && !meanwhile && isOtherFound && !isAskedAgain && after ? EXIT_SUCCESS : EXIT_FAILURE);
}

TEST(HelperChildDeathTest, ALookUpThatHangsCostsOnlyItsClientAndIsNotRepeated) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(identifyWhileALookUpHangs(), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

}  // namespace
}  // namespace platform::msgport
