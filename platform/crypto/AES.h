#pragma once

#include "platform/crypto/SecretBytes.h"

namespace platform::crypto {

using AES256Key = SecretArray<32>;
using CBCVector = std::array<std::uint8_t, 16>;

/// Returns a sealed box, which consists of a fresh random nonce, the cipher text and the tag.
ByteString sealGCM(const AES256Key& key, ByteView clearText, ByteView additionalData = {});
std::optional<SecretBytes> openGCM(const AES256Key& key, ByteView box, ByteView additionalData = {});

/// These two use PKCS #7 padding. Nothing is authenticated: decryption fails only on a bad length or bad padding.
ByteString encryptCBC(const AES256Key& key, const CBCVector& vector, ByteView clearText);
std::optional<SecretBytes> decryptCBC(const AES256Key& key, const CBCVector& vector, ByteView cipherText);

}  // namespace platform::crypto
