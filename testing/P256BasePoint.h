#pragma once

#include "PeerFabric/Keys/KeySerialization.h"
#include "testing/Hex.h"

namespace peerlink {

/// The base point of P-256 in raw form, which is the public key of the scalar 1.
inline ByteString basePointBytes() {
  return "6b17d1f2e12c4247f8bce6e563a440f277037d812deb33a0f4a13945d898c296"
         "4fe342e2fe1a7f9b8ee7eb4a7c0f9e162bce33576b315ececbb6406837bf51f5"_hex;
}

inline P256PublicKey basePoint() { return P256PublicKey::fromRaw(basePointBytes()).value(); }

}  // namespace peerlink
