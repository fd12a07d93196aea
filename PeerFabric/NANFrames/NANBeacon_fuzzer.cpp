#include "PeerFabric/NANFrames/NANBeacon.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace peerlink;
  try {
    textOf(decodeValue<NANBeacon>({data, size}));
  } catch (const WiFiError&) {
  }
  return 0;
}
