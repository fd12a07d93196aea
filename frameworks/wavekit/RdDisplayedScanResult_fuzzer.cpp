#include "frameworks/wavekit/RdDisplayedScanResult.h"

#include "platform/base/Fatal.h"
#include "platform/text/Unicode.h"
#include "testing/Arbitrary.h"

/// The input serves as a network's name, and as the networks and profiles from which the rows of the list are made.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace wavekit;
  const auto name = displayName({data, data + size});
  if (!platform::isValidUTF8(name) || std::ranges::any_of(name, [](unsigned char byte) { return byte < ' '; })) {
    platform::fatal("A displayed name is not plain text");
  }

  platform::Arbitrary input{{data, size}};
  input.suggest<SSID>({{'a'}, {'b'}});
  input.suggest<std::string>({"a", "b"});
  const auto profiles = input.make<std::vector<RdNetworkProfile>>();
  const auto networks = input.make<std::vector<RdNetwork>>();
  const auto operators = input.make<std::vector<RdANQPElements>>();
  if (displayedScanResults({networks, operators, {}, profiles, {}}, false).size() > networks.size()) {
    platform::fatal("A network has several rows");
  }
  return 0;
}
