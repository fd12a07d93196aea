/*
 * Feeds arbitrary bytes to the decoders of both identity types and stops the run if an accepted
 * input does not encode back to the same bytes.
 */
#include "PeerFabric/Pairing/PairingIdentity.h"

namespace {

template <class Identity>
void checkStoredForm(peerlink::ByteView stored) {
  // An input that the decoder rejects is a normal outcome.
  try {
    const auto again = peerlink::decodeValue<Identity>(stored).binaryRepresentation();
    if (!std::ranges::equal(again.bytes(), stored)) peerlink::fatal("an identity has two stored forms");
  } catch (const peerlink::WiFiError&) {
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  checkStoredForm<peerlink::PrivateIdentity>({data, size});
  checkStoredForm<peerlink::PublicIdentity>({data, size});
  return 0;
}
