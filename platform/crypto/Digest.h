#pragma once

#include <array>
#include <memory>

#include "platform/base/Bytes.h"

namespace platform::crypto {

enum class HashFunction { sha1, sha256, sha384 };

using SHA256Digest = std::array<std::uint8_t, 32>;

SHA256Digest sha256(ByteView bytes);

/// SHA-256 over bytes that come in parts: `SHA256{}.update(a).update(b).finish()`.
class SHA256 {
 public:
  SHA256();
  ~SHA256();

  SHA256& update(ByteView bytes);
  /// Returns the digest of all parts so far. The next part begins a new digest.
  SHA256Digest finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

/// The check sum of IEEE 802.3, complemented at both ends: "123456789" gives 0xCBF43926.
std::uint32_t crc32(ByteView bytes);

}  // namespace platform::crypto
