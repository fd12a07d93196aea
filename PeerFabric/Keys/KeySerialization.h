#pragma once

#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "platform/crypto/P256.h"

namespace peerlink {

using platform::crypto::P256PrivateKey, platform::crypto::P256PublicKey, platform::crypto::P256Signature;

/// Reads all remaining bytes as the raw form of a P-256 key or signature. Throws `incorrectType` when they have the
/// wrong length or the point is not on the curve.
template <class Key>
Key readKey(BinaryDecoder& in) {
  auto key = Key::fromRaw(in.readRemainingData());
  if (!key) throwIncorrectType();
  return *std::move(key);
}

}  // namespace peerlink
