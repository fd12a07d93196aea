#include "PeerFabric/Fennel/FennelActionFrame.h"

#include "PeerFabric/Bytes/TypeLengthValue.h"
#include "PeerFabric/Fennel/FennelPeer.h"

namespace peerlink {
namespace {

void checkInstanceIDs(const FennelPeer& peer) {
  std::set<std::uint8_t> taken{0};
  for (const auto& service : peer.advertisedServices) {
    if (!taken.insert(service.instanceID).second) fatal("an instance identifier is 0 or given out twice");
  }
}

}  // namespace
}  // namespace peerlink

/// The input is a receive header and the frames of one peer, each behind its length.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace peerlink;
  try {
    BinaryDecoder in{{data, size}};
    const auto header = in.read<FennelActionFrame::Header>();
    FennelPeer peer{header.macAddress};
    while (!in.atEnd()) {
      peer.update(decodeValue<FennelActionFrame::Frame>(in.read<LengthValue<std::uint8_t>>().data), header);
      checkInstanceIDs(peer);
    }
  } catch (const WiFiError&) {
  }
  return 0;
}
