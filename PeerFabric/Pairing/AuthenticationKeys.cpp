/*
 * Expands the shared key material with HKDF-SHA256 into one output and cuts the six keys of an
 * exchange from it.
 */
#include "PeerFabric/Pairing/AuthenticationKeys.h"

#include "PeerFabric/Keys/Derivation.h"
#include "PeerFabric/Pairing/PairingLabels.h"

namespace peerlink {

std::optional<AuthenticationKeys::Pair> AuthenticationKeys::derive(
    ByteView keyMaterial, ByteView salt, const std::optional<PublicIdentity>& pairedPublishDevice) {
  using Key = platform::crypto::AES256Key;
  constexpr std::size_t keyCount = 6;
  return unlessCryptoFails([&] {
    const auto output = hkdfSHA256({keyMaterial}, salt, PairingLabels::keyLabel, keyCount * Key::size());
    BinaryDecoder keys{output.bytes()};
    const auto next = [&] { return *Key::fromBytes(keys.readData(Key::size())); };
    // Braced initializers run from left to right: the request takes the first three keys, the
    // response the last three. Another order would give keys that the peer does not have.
    return Pair{.request = {next(), next(), next()}, .response = {next(), next(), next(), pairedPublishDevice}};
  });
}

}  // namespace peerlink
