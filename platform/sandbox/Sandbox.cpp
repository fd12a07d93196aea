/*
 * Turns a profile's JSON file into lists of readable and writable paths and has Landlock confine
 * the process to them. `enterSandbox` reads the rules, builds the lists, creates the system
 * directories and only then confines. It records the outcome in a state kept per process, which
 * `isSandboxed` consults later. A `std::runtime_error` on the way becomes the returned reason and
 * leaves that state as it was.
 */
#include "platform/sandbox/Sandbox.h"

#include "platform/errors/ErrorNumber.h"
#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"
#include "platform/sandbox/Landlock.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace platform {
namespace {

constexpr LogHandle logger{"morvanesys.platform", "sandbox"};

/// The C library, OpenSSL and ICU load these paths on first use, and `activeUser` reads the last one.
constexpr const char* systemPaths[] = {"/usr",           "/lib",       "/etc/ld.so.cache",  "/etc/ssl/openssl.cnf",
                                       "/etc/localtime", "/proc/self", "/run/systemd/seats"};

// `vouchedFor` covers the two cases that count as entered although the kernel confines nothing: an
// unconfined profile and a simulated process.
struct SandboxState {
  enum { outside, confined, vouchedFor } value = outside;
};

// Replaces a variable only at the start of the text and appends the rest as it stands: with a home
// of /home/user, "$HOME/keys" becomes "/home/user/keys".
Path expanded(const Setting& rule, const SandboxParameters& parameters) {
  const auto text = *rule.required().text();
  for (const auto& [name, directory] : {std::pair{"$HOME", parameters.home},
                                        {"$TMPDIR", parameters.temporaryDirectory},
                                        {"$CACHEDIR", parameters.cacheDirectory}}) {
    if (text.starts_with(name)) return directory.string() + text.substr(std::strlen(name));
  }
  if (!text.starts_with('/')) rule.reject("an absolute path");
  return text;
}

// The built-in paths come first and the profile's rules are appended, so a profile can widen the
// access but not narrow it.
FileAccess accessFor(const Setting& profile, const SandboxParameters& parameters) {
  FileAccess access{{std::begin(systemPaths), std::end(systemPaths)},
                    {stateDirectory(), runtimeDirectory(), parameters.temporaryDirectory, parameters.cacheDirectory}};
  access.readable.push_back(configurationDirectory());
  access.readable.push_back(resourceDirectory());
  access.readable.push_back(managedProfileDirectory());
  for (const auto& rule : profile["Read"].elements()) {
    access.readable.push_back(expanded(rule, parameters));
  }
  for (const auto& rule : profile["Write"].elements()) {
    access.writable.push_back(expanded(rule, parameters));
  }
  return access;
}

/// A rule holds only for a directory that exists when it is made.
void makeSystemDirectories() {
  for (const auto& directory : {configurationDirectory(), stateDirectory(), runtimeDirectory()}) {
    Files::current().makeDirectories(directory);
  }
}

}  // namespace

std::optional<std::string> enterSandbox(std::string_view profile, const SandboxParameters& parameters) {
  const auto file = configurationDirectory() / "sandbox" / fmt::format("{}.json", profile);
  auto& state = Process::current().the<SandboxState>().value;
  try {
    const auto rules = Setting::fromTrustedFile(file);
    rules.allowOnly({"Read", "Write", "Unconfined"});
    if (rules["Unconfined"].boolean() == true) {
      logger.logError("Running UNCONFINED, as {} asks", file.string());
      state = SandboxState::vouchedFor;
      return std::nullopt;
    }
    const auto access = accessFor(rules, parameters);
    // Must come before the confinement, after which the configuration directory is read-only and
    // could no longer be created.
    makeSystemDirectories();
    const bool isSimulated = World::current().isSimulated();
    if (!isSimulated) confineWithLandlock(access);
    // Reached only if the confinement did not throw, so a failed attempt never counts as confined.
    state = isSimulated ? SandboxState::vouchedFor : SandboxState::confined;
    return std::nullopt;
  } catch (const std::runtime_error& error) {
    return error.what();
  }
}

bool isSandboxed() {
  const auto state = Process::current().the<SandboxState>().value;
  // A confined process asks Landlock again instead of relying on the stored state. For
  // `vouchedFor` there is no confinement to ask about.
  if (state == SandboxState::vouchedFor || (state == SandboxState::confined && isConfinedByLandlock())) return true;
  setLastError(errors::notPermitted);
  return false;
}

}  // namespace platform
