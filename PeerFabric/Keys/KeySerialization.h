#pragma once

#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "platform/crypto/P256.h"

namespace peerlink {

using platform::crypto::P256PrivateKey, platform::crypto::P256PublicKey, platform::crypto::P256Signature;

/// A P-256 key or signature whose raw form is all that is left. Bytes that are no such thing, for their length or
/// because they lie off the curve, are `incorrectType`.
template <class Key>
Key readKey(BinaryDecoder& in) {
  auto key = Key::fromRaw(in.readRemainingData());
  if (!key) throwIncorrectType();
  return *std::move(key);
}

}  // namespace peerlink
