#include "frameworks/wavekit/RdDisplayedScanResult.h"

#include "platform/base/Fatal.h"
#include "platform/msgport/Codec.h"
#include "platform/text/Unicode.h"

/// The input serves as a network's name, and as networks and profiles in the form in which the radio daemon reads them
/// from its clients and from its file.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace wavekit;
  const auto name = displayName({data, data + size});
  if (!platform::isValidUTF8(name) || std::ranges::any_of(name, [](unsigned char byte) { return byte < ' '; })) {
    platform::fatal("A displayed name is not plain text");
  }

  try {
    platform::msgport::Decoder decoder{{data, size}};
    const auto profiles = decoder.read<std::vector<RdNetworkProfile>>();
    const auto networks = decoder.read<std::vector<RdNetwork>>();
    const auto operators = decoder.read<std::vector<RdANQPElements>>();
    if (displayedScanResults({networks, operators, {}, profiles, {}}, false).size() > networks.size()) {
      platform::fatal("A network has several rows");
    }
  } catch (const platform::msgport::Malformed&) {
    return 0;
  }
  return 0;
}
