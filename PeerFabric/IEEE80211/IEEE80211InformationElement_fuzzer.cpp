#include "PeerFabric/IEEE80211/IEEE80211InformationElement.h"

#include "PeerFabric/IEEE80211/IEEE80211FrameHeader.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace peerlink;
  try {
    BinaryDecoder in{{data, size}};
    textOf(in.read<IEEE80211FrameHeader>());
    textOf(in.readKnown<IEEE80211InformationElement>());
  } catch (const WiFiError&) {
  }
  return 0;
}
