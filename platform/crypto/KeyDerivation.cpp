#include "platform/crypto/KeyDerivation.h"

#include <openssl/hmac.h>
#include <openssl/kdf.h>

#include "platform/crypto/Library.h"

namespace platform::crypto {
namespace {

/// OpenSSL takes a null pointer to mean "not given", so an empty input needs a pointer that is not null.
const std::uint8_t* pointerTo(ByteView bytes) { return bytes.empty() ? asBytes("").data() : bytes.data(); }

int lengthOf(ByteView bytes) { return static_cast<int>(bytes.size()); }

}  // namespace

SecretBytes hmac(HashFunction function, ByteView key, ByteView message) {
  const auto* digest = messageDigest(function);
  SecretBytes code{static_cast<std::size_t>(EVP_MD_get_size(digest))};
  require(
      HMAC(digest, pointerTo(key), lengthOf(key), message.data(), message.size(), code.mutableBytes().data(), nullptr));
  return code;
}

SecretBytes hkdf(HashFunction function, ByteView keyMaterial, ByteView salt, ByteView info, std::size_t length) {
  // The extract step is done here, because OpenSSL refuses empty key material.
  const auto extracted = hmac(function, salt, keyMaterial);
  const auto context = owned<EVP_PKEY_CTX_free>(EVP_PKEY_CTX_new_id(EVP_PKEY_HKDF, nullptr));
  SecretBytes key{length};
  require(EVP_PKEY_derive_init(context.get()) > 0 &&
          EVP_PKEY_CTX_set_hkdf_mode(context.get(), EVP_KDF_HKDF_MODE_EXPAND_ONLY) > 0 &&
          EVP_PKEY_CTX_set_hkdf_md(context.get(), messageDigest(function)) > 0 &&
          EVP_PKEY_CTX_set1_hkdf_key(context.get(), extracted.bytes().data(), lengthOf(extracted.bytes())) > 0 &&
          EVP_PKEY_CTX_add1_hkdf_info(context.get(), pointerTo(info), lengthOf(info)) > 0 &&
          EVP_PKEY_derive(context.get(), key.mutableBytes().data(), &length) > 0);
  return key;
}

SecretBytes pbkdf2(HashFunction function, ByteView password, ByteView salt, int iterations, std::size_t length) {
  SecretBytes key{length};
  require(PKCS5_PBKDF2_HMAC(asText(password).data(), lengthOf(password), salt.data(), lengthOf(salt), iterations,
                            messageDigest(function), lengthOf(key.bytes()), key.mutableBytes().data()));
  return key;
}

}  // namespace platform::crypto
