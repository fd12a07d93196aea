#include "platform/crypto/SecretBytes.h"

#include <openssl/crypto.h>

namespace platform::crypto {

void wipe(MutableBytes bytes) {
  if (!bytes.empty()) explicit_bzero(bytes.data(), bytes.size());
}

bool constantTimeEqual(ByteView first, ByteView second) {
  return first.size() == second.size() && CRYPTO_memcmp(first.data(), second.data(), first.size()) == 0;
}

SecretBytes SecretBytes::adopt(ByteString&& bytes) {
  SecretBytes secret;
  secret.bytes_ = std::move(bytes);
  return secret;
}

void SecretBytes::append(ByteView more) {
  constexpr std::size_t spareCapacity = 64;
  const auto oldSize = size();
  SecretBytes outgrown;  // The old buffer is wiped last, because `more` may point into it.
  if (oldSize + more.size() > bytes_.capacity()) {
    outgrown.bytes_.swap(bytes_);
    bytes_.reserve(2 * oldSize + more.size() + spareCapacity);
    bytes_.assign(outgrown.bytes_.begin(), outgrown.bytes_.end());
  }
  bytes_.resize(oldSize + more.size());
  copyPrefix(mutableBytes().subspan(oldSize), more);
}

void SecretBytes::removePrefix(std::size_t count) {
  std::shift_left(bytes_.begin(), bytes_.end(), static_cast<std::ptrdiff_t>(count));
  wipe(mutableBytes().last(count));
  bytes_.resize(size() - count);
}

}  // namespace platform::crypto
