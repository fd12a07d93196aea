/*
 * Resolves the directories a sandbox needs, enters the sandbox under a given identifier and
 * reports whether that worked. `enter` finds the home directory first, then has `parametersFor`
 * create and canonicalize the rest, and passes the result to the platform only when every path was
 * resolved. Failures end as a log line plus false or an empty optional, so file errors from the
 * directory steps do not reach the caller.
 */
#include "PeerFabric/Sandbox/Sandbox.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"
#include "platform/sandbox/Sandbox.h"
#include "platform/sandbox/UserDirectories.h"

namespace peerlink::Sandbox {
namespace {

constexpr auto logger = loggerFor(LogCategory::initialization);

std::optional<platform::SandboxParameters> parametersFor(std::string_view identifier, const platform::Path& home) {
  auto& files = platform::Files::current();
  platform::SandboxParameters parameters;
  // Names the action about to run, so that the one handler below can tell which failed. It must be
  // set before each call: a cache path that cannot be created then logs "Failed to initialize
  // cache directory".
  std::string_view step;
  try {
    step = "resolve user's home";
    parameters.home = files.canonical(home);
    step = "initialize temporary";
    const auto temporary = platform::userTemporaryDirectory(identifier);
    step = "resolve temporary";
    parameters.temporaryDirectory = files.canonical(temporary);
    step = "initialize cache";
    const auto cache = platform::userCacheDirectory(identifier);
    step = "resolve cache";
    parameters.cacheDirectory = files.canonical(cache);
    return parameters;
  } catch (const platform::FileError& error) {
    logger.logError("Failed to {} directory: {}", step, platform::errorText(error.number));
    return std::nullopt;
  }
}

}  // namespace

bool enter(std::string_view identifier) {
  const auto home = homeDirectory();
  if (!home) {
    logger.logError("Failed to generate the home environment: {}", platform::errorText(platform::lastError()));
    return false;
  }
  const auto parameters = parametersFor(identifier, *home);
  if (!parameters) return false;
  // The result holds the error text, so an empty one means success.
  const auto failure = platform::enterSandbox(identifier, *parameters);
  if (failure) logger.logError("Failed to enter sandbox: {}", *failure);
  return !failure;
}

bool check() {
  if (platform::isSandboxed()) return true;
  logger.logError("Sandbox check failed with error: {}", platform::errorText(platform::lastError()));
  return false;
}

std::optional<std::string> homeDirectory() {
  if (auto home = platform::Process::current().environment("HOME")) return home;
  logger.logInfo("$HOME not set, falling back to getpwuid");
  if (const auto home = platform::passwordEntryHome()) return home->string();
  logger.logInfo("Failed to get passwd entry for uid {}", platform::realUserID());
  return std::nullopt;
}

}  // namespace peerlink::Sandbox
