/*
 * Checks that a client whose attempt to connect fails tries again once a radio is there. A socket
 * that nobody serves first keeps the client waiting, then goes away, and a listener under the same
 * name counts the next attempt.
 */
#include "platform/radioport/RadioConnection.h"

#include <sys/socket.h>
#include <sys/un.h>

#include "platform/errors/HostCall.h"
#include "platform/files/Descriptor.h"
#include "platform/msgport/Listener.h"
#include "testing/BothWorlds.h"

namespace platform::radioport {
namespace {

struct NoObserver final : RadioObserver {
  void interfaces(const InterfaceTable& /*table*/) override {}
  void event(Role /*role*/, drvbus::Event /*code*/, const ByteString& /*payload*/) override {}
};

/// The radio's socket while nobody accepts its connections. A second client waits in `connect`.
class HangingRadio {
 public:
  // With a backlog of 0, Linux still queues one connection. `firstClient_` takes that place, so
  // the next blocking `connect` has to wait.
  HangingRadio() {
    Files::current().makeDirectories(runtimeDirectory());
    sockaddr_un address{.sun_family = AF_UNIX};
    setFixedFieldText(address.sun_path, (runtimeDirectory() / radioServiceName).native());
    const auto* generic = reinterpret_cast<const sockaddr*>(&address);
    checked(bind(listener_.get(), generic, sizeof address), "bind");
    checked(listen(listener_.get(), 0), "listen");
    checked(connect(firstClient_.get(), generic, sizeof address), "connect");
  }

 private:
  const Descriptor listener_{socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0)};
  const Descriptor firstClient_{socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0)};
};

TEST(RadioConnection, TriesAgainIfARadioStartsWhileAnAttemptFails) {
  // The test needs real sockets and real waiting, and a simulation never uses `RadioConnection`.
  const TestMachine host{/*isSimulated=*/false};
  const auto connection = std::make_shared<RadioConnection>(std::make_shared<NoObserver>());
  CallCounter settled;
  CallCounter attempts;

  std::optional<HangingRadio> former{std::in_place};
  // `start` blocks until it settles, so it runs on a queue of its own while the test posts
  // notices.
  SerialQueue{"client"}.async([&] {
    connection->start();
    settled.handler()();
  });
  // Only a notice that is posted once the client waits for one counts.
  for (int notices = 0; notices < 20; ++notices) {
    postNotice(radioStartedNotice);
    // The 20 pauses of 20 ms add up to about 400 ms, well below the 5 s of `answerLimit`.
    sleepFor(20ms);
  }
  former.reset();
  ASSERT_TRUE(settled.reaches(1));

  // Counting the attempt is enough, so the listener returns false and needs no radio behind it.
  auto radio =
      msgport::Listener::named(radioServiceName, SerialQueue{"radio"}, [attempted = attempts.handler()](const auto&) {
        attempted();
        return false;
      });
  radio.resume();
  EXPECT_TRUE(attempts.reaches(1));
}

}  // namespace
}  // namespace platform::radioport
