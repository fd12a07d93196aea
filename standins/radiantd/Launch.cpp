#include "standins/radiantd/Launch.h"

#include "platform/queue/Process.h"
#include "platform/sandbox/Sandbox.h"
#include "platform/sandbox/UserDirectories.h"
#include "standins/radiantd/Daemon.h"

namespace standins::radiantd {

void launch() {
  constexpr std::string_view program = "radiantd";
  auto& process = Process::current();
  msgport::prepareForSandbox();
  try {
    auto& files = Files::current();
    const auto cache = files.canonical(userCacheDirectory(program));
    const auto failure = enterSandbox(program, {.home = cache,
                                                .temporaryDirectory = files.canonical(userTemporaryDirectory(program)),
                                                .cacheDirectory = cache});
    if (failure) throw std::runtime_error{"Cannot enter the sandbox: " + *failure};

    const SerialQueue queue{"morvanesys.radiantd"};
    process.keep(queue.runAndWait([&] { return std::make_shared<Daemon>(queue); }));
  } catch (const std::runtime_error& error) {
    logger.logError("Cannot start: {}", error.what());
    process.exit(EXIT_FAILURE);
  }
}

}  // namespace standins::radiantd
