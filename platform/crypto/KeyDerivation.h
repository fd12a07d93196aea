#pragma once

#include "platform/crypto/Digest.h"
#include "platform/crypto/SecretBytes.h"

/// Every input of these functions may be empty.
namespace platform::crypto {

/// The result is as long as a digest of `function`.
SecretBytes hmac(HashFunction function, ByteView key, ByteView message);

/// Extracts and expands as in RFC 5869. `length` may be up to 255 times the length of a digest, and not 0.
SecretBytes hkdf(HashFunction function, ByteView keyMaterial, ByteView salt, ByteView info, std::size_t length);

/// Derives a key as in RFC 8018, with the HMAC of `function`.
SecretBytes pbkdf2(HashFunction function, ByteView password, ByteView salt, int iterations, std::size_t length);

}  // namespace platform::crypto
