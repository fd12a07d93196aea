#include <cstdlib>
#include <list>

#include <fmt/format.h>

#include "standins/credsync/CredentialSync.h"

/// Pairs the machines whose files lie below the given roots (see MORVANE_ROOT). It must run as their daemons' user.
int main(int count, char** arguments) {
  using platform::Process;
  const bool needsHelp = count == 2 && arguments[1] == std::string_view{"--help"};
  if (needsHelp || count < 3) {
    fmt::print(needsHelp ? stdout : stderr, "usage: morvanesync ROOT ROOT...\n");
    return needsHelp ? EXIT_SUCCESS : EXIT_FAILURE;
  }
  std::list<Process> machines;
  std::vector<Process*> devices;
  for (const char* root : std::span{arguments + 1, arguments + count}) {
    auto identity = Process::current().identity();
    identity.environment["MORVANE_ROOT"] = root;
    devices.push_back(&machines.emplace_back(platform::Machine::current(), std::move(identity)));
    const auto own = devices.back()->run([] { return platform::credstore::copyMatching({.isSynchronizable = true}); });
    if (own.status == platform::CredentialStatus::itemNotFound) {
      fmt::print(stderr, "morvanesync: no service that uses pairing has ever started below {}\n", root);
      return EXIT_FAILURE;
    }
  }
  const auto status = credsync::synchronize(devices);
  if (status == platform::CredentialStatus::success) return EXIT_SUCCESS;
  fmt::print(stderr, "morvanesync: {}\n", credentialStoreStatusDescription(status));
  return EXIT_FAILURE;
}
