// Plays an ordinary network client of the daemon's NAN network agent, until it is stopped.

#include <cstdio>
#include <cstdlib>
#include <span>

#include <fmt/format.h>

#include "platform/agents/NetworkAgentClient.h"
#include "platform/queue/Process.h"

namespace {

using namespace platform;

constexpr auto usage = R"(usage: netagent advertise TYPE NAME PORT   offers a service that listens on PORT
       netagent browse TYPE                prints NAME TYPE DOMAIN of each service, and the whole list at each change
       netagent connect NAME TYPE DOMAIN   opens a datapath to a service of a running browse, and prints HOST PORT
)";

std::optional<AgentPath> pathFor(std::span<char*> words) {
  const std::string_view verb = words.empty() ? "" : words[0];
  if (verb == "browse" && words.size() == 2) return AgentPath{.browseDescriptor = BrowseDescriptor{words[1]}};
  if (verb == "advertise" && words.size() == 4) {
    return AgentPath{.advertiseDescriptor = AdvertiseDescriptor{words[1], words[2]},
                     .effectiveLocalEndpoint = AddressEndpoint{.port = words[3]}};
  }
  if (verb == "connect" && words.size() == 4) {
    return AgentPath{.endpoint = SonarServiceEndpoint{words[1], words[2], words[3]}};
  }
  return std::nullopt;
}

void printDiscovered(const std::vector<SonarServiceEndpoint>& endpoints) {
  for (const auto& [name, type, domain] : endpoints) fmt::print("{} {} {}\n", name, type, domain);
  fmt::print("\n");
  std::fflush(stdout);
}

void fail(std::string_view reason) {
  fmt::print(stderr, "netagent: {}\n", reason);
  Process::current().exit(EXIT_FAILURE);
}

void printResolved(const std::vector<HostEndpoint>& endpoints) {
  if (endpoints.empty()) return fail("peerUnreachable");
  for (const auto& [hostName, port] : endpoints) fmt::print("{} {}\n", hostName, port);
  std::fflush(stdout);
}

}  // namespace

int main(int count, char** arguments) {
  const bool needsHelp = count == 2 && arguments[1] == std::string_view{"--help"};
  const auto path = pathFor({arguments + 1, arguments + count});
  if (!path) {
    std::fputs(usage, needsHelp ? stdout : stderr);
    return needsHelp ? EXIT_SUCCESS : 2;
  }
  const NetworkAgentClient client{"morvanesys.peerlinkd",
                                  "NAN",
                                  SerialQueue{"netagent"},
                                  {.discovered = printDiscovered, .resolved = printResolved, .failed = fail}};
  client.assertPath(*path);
  Process::serve();
}
