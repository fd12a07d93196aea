#pragma once

#include "platform/crypto/Digest.h"
#include "platform/crypto/SecretBytes.h"

/// Every input may be empty.
namespace platform::crypto {

/// As long as a digest of `function`.
SecretBytes hmac(HashFunction function, ByteView key, ByteView message);

/// RFC 5869, extract and expand. `length` is 1 to 255 digests.
SecretBytes hkdf(HashFunction function, ByteView keyMaterial, ByteView salt, ByteView info, std::size_t length);

/// RFC 8018, with the HMAC of `function`.
SecretBytes pbkdf2(HashFunction function, ByteView password, ByteView salt, int iterations, std::size_t length);

}  // namespace platform::crypto
