// The machine's radio: the one driver that all its programs share.

#include "platform/queue/SignalSource.h"
#include "platform/sandbox/Sandbox.h"
#include "platform/sandbox/UserDirectories.h"
#include "platform/system/Daemon.h"
#include "standins/radio/Base/Log.h"
#include "standins/radio/Server/RadioServer.h"

using namespace standins::radio;

static void confine() {
  constexpr std::string_view profile = "morvanesys.radio";
  msgport::prepareForSandbox();
  const auto failure = enterSandbox(profile, {.home = "/",
                                              .temporaryDirectory = userTemporaryDirectory(profile),
                                              .cacheDirectory = userCacheDirectory(profile)});
  if (failure) throw std::runtime_error{"it failed to enter its sandbox: " + *failure};
}

int main(int count, char** arguments) {
  beginDaemon(count, arguments, "the virtual radio that all programs of a machine share.");
  try {
    confine();
    const SerialQueue signals{"radio.signals"};
    const auto stop = [] { Process::current().exit(EXIT_SUCCESS); };
    const SignalSource terminate{Signal::terminate, signals, stop}, interrupt{Signal::interrupt, signals, stop};

    const RadioServer server{VirtualRadio::start(RadioConfiguration::fromFile())};
    logger.log("The radio is running");
    Process::serve();
  } catch (const std::runtime_error& error) {
    logger.logError("The radio cannot start: {}", error.what());
    Process::current().exit(EXIT_FAILURE);
  }
}
