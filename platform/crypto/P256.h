#pragma once

#include "platform/crypto/SecretBytes.h"

/// Keys on the curve P-256, for signatures (ECDSA over SHA-256) and agreement (ECDH). All numbers are 32 bytes, big
/// endian.
namespace platform::crypto {

struct P256Signature {
  std::array<std::uint8_t, 64> raw{};  ///< r, then s.

  /// Returns none unless there are exactly 64 bytes.
  static std::optional<P256Signature> fromRaw(ByteView bytes);

  bool operator==(const P256Signature&) const = default;
  friend std::size_t hash_value(const P256Signature& signature) {
    return std::hash<std::string_view>{}(asText(signature.raw));
  }
};

/// A public key, which is always a valid point on the curve.
class P256PublicKey {
 public:
  using Raw = std::array<std::uint8_t, 64>;  ///< X, then Y, without a format byte.

  /// Returns none for a wrong length or a point that is not on the curve.
  static std::optional<P256PublicKey> fromRaw(ByteView bytes);

  const Raw& raw() const { return raw_; }
  /// Tells whether Y is the smaller of the two values that go with X, so that X alone identifies the key.
  bool isCompactRepresentable() const;
  bool isValidSignature(const P256Signature& signature, ByteView message) const;

  std::string description() const { return hexString(raw_); }
  bool operator==(const P256PublicKey&) const = default;
  friend std::size_t hash_value(const P256PublicKey& key) { return std::hash<std::string_view>{}(asText(key.raw_)); }

 private:
  friend class P256PrivateKey;
  explicit P256PublicKey(const Raw& raw) : raw_{raw} {}

  Raw raw_;
};

/// A private key, which is always a scalar above zero and below the order of the curve.
class P256PrivateKey {
 public:
  static constexpr bool isSecret = true;
  using Raw = SecretArray<32>;

  /// Returns a random key whose public key is compact-representable.
  static P256PrivateKey generate();
  /// Returns none for a wrong length or a scalar that is out of range.
  static std::optional<P256PrivateKey> fromRaw(ByteView bytes);

  const Raw& raw() const { return raw_; }
  const P256PublicKey& publicKey() const { return publicKey_; }

  P256Signature sign(ByteView message) const;
  /// Returns the X coordinate of the shared point.
  SecretArray<32> sharedSecret(const P256PublicKey& peer) const;

  bool operator==(const P256PrivateKey& other) const { return raw_ == other.raw_; }
  friend std::size_t hash_value(const P256PrivateKey& key) { return hash_value(key.publicKey_); }

 private:
  explicit P256PrivateKey(const Raw& raw);

  Raw raw_;
  P256PublicKey publicKey_;
};

}  // namespace platform::crypto
