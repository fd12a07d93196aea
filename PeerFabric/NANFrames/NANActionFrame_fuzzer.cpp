#include "PeerFabric/NANFrames/NANActionFrame.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace peerlink;
  try {
    textOf(decodeValue<NANActionFrame::Header>({data, size}));
  } catch (const WiFiError&) {
  }

  std::optional<ByteString> sent;
  try {
    sent = decodeValue<NANActionFrame>({data, size}).encoded();
  } catch (const WiFiError&) {
  }
  if (sent && decodeValue<NANActionFrame>(*sent).encoded() != sent) fatal("a frame changes on its way to a peer");
  return 0;
}
