#include "PeerFabric/Keys/OWEKeys.h"

#include "PeerFabric/Bytes/BinaryEncoder.h"
#include "PeerFabric/Keys/Derivation.h"

namespace peerlink {

OWEKeys OWEKeys::generate() {
  try {
    return {P256PrivateKey::generate()};
  } catch (const platform::crypto::Failure& failure) {
    throw WiFiError{Morvane80211Status::insufficientMemory, failure.what()};
  }
}

std::optional<platform::crypto::SecretArray<32>> OWEKeys::sharedSecret(const P256PublicKey& peerKey) const {
  return unlessCryptoFails([&] { return privateKey.sharedSecret(peerKey); });
}

std::optional<NANPMK> OWEKeys::pmk(const P256PublicKey& peerKey, Role ownRole) const {
  const auto secret = sharedSecret(peerKey);
  return secret ? pmk(peerKey, ownRole, secret->bytes()) : std::nullopt;
}

std::optional<NANPMK> OWEKeys::pmk(const P256PublicKey& peerKey, Role ownRole, ByteView sharedSecret) const {
  constexpr std::uint16_t p256GroupNumber = 19;
  BinaryEncoder salt;
  ownRole == Role::subscriber ? salt.write(publicKey().raw(), peerKey.raw())
                              : salt.write(peerKey.raw(), publicKey().raw());
  salt.writeBigEndian(p256GroupNumber);
  return unlessCryptoFails([&] {
    const auto key = hkdfSHA256({sharedSecret}, salt.take(), "OWE Key Generation", NANPMK::length);
    return *NANPMK::fromData(key.bytes());
  });
}

}  // namespace peerlink
