#pragma once

#include <memory>
#include <source_location>

#include <openssl/evp.h>

#include "platform/base/Fatal.h"
#include "platform/crypto/Digest.h"

/// What the sources of this folder share in their use of OpenSSL. No header includes it.
namespace platform::crypto {

/// For calls that fail only on a wrong parameter or without memory, never on what the input holds.
inline void require(bool succeeded, std::source_location where = std::source_location::current()) {
  if (!succeeded) fatal("The crypto library failed", where);
}

template <auto release, class T>
auto owned(T* object) {
  require(object != nullptr);
  return std::unique_ptr<T, decltype(release)>{object, release};
}

const EVP_MD* messageDigest(HashFunction function);

}  // namespace platform::crypto
