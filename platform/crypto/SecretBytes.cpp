#include "platform/crypto/SecretBytes.h"

#include <openssl/crypto.h>

namespace platform::crypto {

void wipe(MutableBytes bytes) { OPENSSL_cleanse(bytes.data(), bytes.size()); }

bool constantTimeEqual(ByteView first, ByteView second) {
  return first.size() == second.size() && CRYPTO_memcmp(first.data(), second.data(), first.size()) == 0;
}

SecretBytes SecretBytes::adopt(ByteString&& bytes) {
  SecretBytes secret;
  secret.bytes_ = std::move(bytes);
  return secret;
}

SecretBytes SecretBytes::random(std::size_t count) {
  SecretBytes secret{count};
  fillRandom(secret.bytes_);
  return secret;
}

void SecretBytes::append(ByteView more) {
  SecretBytes longer{size() + more.size()};
  std::ranges::copy(more, std::ranges::copy(bytes_, longer.bytes_.begin()).out);
  *this = std::move(longer);
}

}  // namespace platform::crypto
