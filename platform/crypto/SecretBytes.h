#pragma once

#include <array>

#include "platform/base/Bytes.h"
#include "platform/queue/Random.h"

namespace platform::crypto {

/// Zeroes memory in a way that the compiler cannot drop.
void wipe(MutableBytes bytes);

/// Compares in a time that depends only on the lengths.
bool constantTimeEqual(ByteView first, ByteView second);

/// A key of fixed size. It has no text form, compares in constant time and is wiped when it is destroyed.
template <std::size_t count>
class SecretArray {
 public:
  static constexpr bool isSecret = true;

  SecretArray() = default;  ///< Every byte is zero.
  SecretArray(const SecretArray&) = default;
  SecretArray& operator=(const SecretArray&) = default;
  ~SecretArray() { wipe(bytes_); }

  /// Returns none unless there are exactly `count` bytes.
  static std::optional<SecretArray> fromBytes(ByteView bytes) {
    if (bytes.size() != count) return std::nullopt;
    SecretArray secret;
    copyPrefix(secret.bytes_, bytes);
    return secret;
  }

  static SecretArray random() {
    SecretArray secret;
    fillRandom(secret.bytes_);
    return secret;
  }

  static constexpr std::size_t size() { return count; }
  std::span<const std::uint8_t, count> bytes() const { return bytes_; }
  std::span<std::uint8_t, count> mutableBytes() { return bytes_; }

  bool operator==(const SecretArray& other) const { return constantTimeEqual(bytes_, other.bytes_); }
  friend std::size_t hash_value(const SecretArray& secret) {
    return std::hash<std::string_view>{}(asText(secret.bytes_));
  }

 private:
  std::array<std::uint8_t, count> bytes_{};
};

/// A key, passphrase or clear text of any size, protected like a `SecretArray`. Memory that it leaves behind as it
/// grows or shrinks is wiped too.
class SecretBytes {
 public:
  static constexpr bool isSecret = true;

  SecretBytes() = default;
  explicit SecretBytes(std::size_t count) : bytes_(count) {}  ///< Every byte is zero.
  explicit SecretBytes(ByteView bytes) : bytes_(bytes.begin(), bytes.end()) {}

  /// Takes the bytes over without leaving a copy.
  static SecretBytes adopt(ByteString&& bytes);

  SecretBytes(const SecretBytes&) = default;
  SecretBytes(SecretBytes&&) = default;
  SecretBytes& operator=(SecretBytes other) noexcept {
    bytes_.swap(other.bytes_);
    return *this;
  }
  ~SecretBytes() { wipe(bytes_); }

  std::size_t size() const { return bytes_.size(); }
  bool empty() const { return bytes_.empty(); }
  ByteView bytes() const { return bytes_; }
  MutableBytes mutableBytes() { return bytes_; }

  void append(ByteView more);
  /// Removes the first `count` bytes, which must exist.
  void removePrefix(std::size_t count);

  bool operator==(const SecretBytes& other) const { return constantTimeEqual(bytes_, other.bytes_); }
  friend std::size_t hash_value(const SecretBytes& secret) {
    return std::hash<std::string_view>{}(asText(secret.bytes_));
  }

 private:
  ByteString bytes_;
};

}  // namespace platform::crypto
