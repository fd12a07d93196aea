#pragma once

#include "PeerFabric/NAN/NANCipherSuite.h"
#include "platform/crypto/Failure.h"
#include "platform/crypto/KeyDerivation.h"

/// What the derivations of PMKs and pairing keys have in common.
namespace peerlink {

using platform::crypto::SecretBytes;

/// The GCM-256 suites use SHA-384, the others SHA-256.
constexpr platform::crypto::HashFunction hashFunctionOf(NANCipherSuite suite) {
  const bool isGCM256 = suite == NANCipherSuite::skGCM256 || suite == NANCipherSuite::pk2WDHGCM256;
  return isGCM256 ? platform::crypto::HashFunction::sha384 : platform::crypto::HashFunction::sha256;
}

/// Joins byte strings in memory that is wiped afterwards.
inline SecretBytes concatenatedSecret(std::initializer_list<ByteView> parts) {
  SecretBytes whole;
  for (const auto part : parts) whole.append(part);
  return whole;
}

/// HKDF (RFC 5869) over the concatenation of `keyMaterial`.
inline SecretBytes hkdfSHA256(std::initializer_list<ByteView> keyMaterial, ByteView salt, std::string_view info,
                              std::size_t length) {
  return hkdf(platform::crypto::HashFunction::sha256, concatenatedSecret(keyMaterial).bytes(), salt, asBytes(info),
              length);
}

/// Gives the result of `compute`, or none when the crypto library fails, which costs one exchange and not the daemon.
template <std::invocable Compute>
std::optional<std::invoke_result_t<Compute>> unlessCryptoFails(Compute compute) {
  try {
    return compute();
  } catch (const platform::crypto::Failure&) {
    return std::nullopt;
  }
}

}  // namespace peerlink
