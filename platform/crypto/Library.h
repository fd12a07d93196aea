#pragma once

#include <memory>
#include <source_location>

#include <fmt/format.h>
#include <openssl/evp.h>

#include "platform/crypto/Digest.h"
#include "platform/crypto/Failure.h"

/// The sources of this folder share these helpers for OpenSSL. No header may include this one.
namespace platform::crypto {

/// Checks a call that can fail only on a wrong parameter or without memory, never because of its input data.
inline void require(bool succeeded, std::source_location where = std::source_location::current()) {
  if (!succeeded) throw Failure{fmt::format("The crypto library failed at {}:{}", where.file_name(), where.line())};
}

template <auto release, class T>
auto owned(T* object) {
  require(object != nullptr);
  return std::unique_ptr<T, decltype(release)>{object, release};
}

const EVP_MD* messageDigest(HashFunction function);

}  // namespace platform::crypto
