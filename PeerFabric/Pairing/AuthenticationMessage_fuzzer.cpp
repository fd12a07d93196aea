#include "PeerFabric/Pairing/AuthenticationMessage.h"

#include "platform/queue/Simulation.h"

/// Any neighbour can derive the keys of its own exchange, so the input is also tried as a clear text that is well
/// sealed.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace peerlink;
  static const platform::Simulation silencesTheLog;
  static const auto sender = PrivateIdentity::generate().publicIdentity();
  static const auto oweKeys = OWEKeys::generate();
  const AuthenticationKeys keys{};

  if (openAuthenticationMessage({data, size}, keys)) fatal("a seal was forged");
  const auto sealed = sealGCM(keys.encryptionKey, {data, size});
  const auto proof = openAuthenticationMessage(sealed, keys);
  if (proof && verifyAuthenticationMessage(*proof, sender, oweKeys, oweKeys.publicKey(), keys))
    fatal("a proof was forged");
  openExtraServiceSpecificInfo({.vendorAttribute = NANCustomAttributes{.encryptedExtraServiceSpecificInfo = sealed}},
                               keys);
  return 0;
}
