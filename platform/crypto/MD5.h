#pragma once

#include "platform/crypto/SecretBytes.h"

/// MD5 is broken. It is here for the one thing that is defined by it: the hashing of WEP passphrases.
namespace platform::crypto {

using MD5Digest = SecretArray<16>;

MD5Digest md5(ByteView bytes);

/// Computes MD5 from chaining values that are all zero, in place of the initial values of RFC 1321.
MD5Digest md5FromZeroState(ByteView bytes);

}  // namespace platform::crypto
