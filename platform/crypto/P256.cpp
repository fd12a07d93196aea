// Only the EC_KEY calls take a nonce from their caller, which the simulation needs in order to repeat a run.
#define OPENSSL_SUPPRESS_DEPRECATED

#include "platform/crypto/P256.h"

#include <openssl/ec.h>
#include <openssl/obj_mac.h>

#include "platform/crypto/Library.h"

namespace platform::crypto {
namespace {

constexpr std::size_t numberLength = 32;

using Pair = std::array<std::uint8_t, 2 * numberLength>;

const EC_GROUP* curve() {
  static const EC_GROUP* const group = owned<EC_GROUP_free>(EC_GROUP_new_by_curve_name(NID_X9_62_prime256v1)).release();
  return group;
}

auto numberFrom(ByteView bytes) {
  return owned<BN_clear_free>(BN_bin2bn(bytes.data(), static_cast<int>(bytes.size()), nullptr));
}
auto firstOf(ByteView pair) { return numberFrom(pair.first(numberLength)); }
auto secondOf(ByteView pair) { return numberFrom(pair.last(numberLength)); }

auto secretNumberFrom(const P256PrivateKey::Raw& raw) {
  auto number = numberFrom(raw.bytes());
  BN_set_flags(number.get(), BN_FLG_CONSTTIME);
  return number;
}

/// Returns the number that gives zero together with `number`, modulo `modulus`.
auto opposite(const BIGNUM* number, const BIGNUM* modulus) {
  auto result = owned<BN_clear_free>(BN_new());
  require(BN_sub(result.get(), modulus, number));
  return result;
}

Pair pairOf(const BIGNUM* first, const BIGNUM* second) {
  Pair pair;
  require(BN_bn2binpad(first, pair.data(), numberLength) > 0 &&
          BN_bn2binpad(second, pair.data() + numberLength, numberLength) > 0);
  return pair;
}

auto newPoint() { return owned<EC_POINT_free>(EC_POINT_new(curve())); }

/// Returns null unless both coordinates are reduced and the point lies on the curve.
auto pointFrom(ByteView coordinates) {
  ByteString encoded{POINT_CONVERSION_UNCOMPRESSED};
  append(encoded, coordinates);
  auto point = newPoint();
  if (!EC_POINT_oct2point(curve(), point.get(), encoded.data(), encoded.size(), nullptr)) point.reset();
  return point;
}

Pair multipleOfGenerator(const P256PrivateKey::Raw& scalar) {
  const auto point = newPoint();
  const auto x = owned<BN_free>(BN_new());
  const auto y = owned<BN_free>(BN_new());
  require(EC_POINT_mul(curve(), point.get(), secretNumberFrom(scalar).get(), nullptr, nullptr, nullptr) &&
          EC_POINT_get_affine_coordinates(curve(), point.get(), x.get(), y.get(), nullptr));
  return pairOf(x.get(), y.get());
}

auto newKey() {
  auto key = owned<EC_KEY_free>(EC_KEY_new());
  require(EC_KEY_set_group(key.get(), curve()));
  return key;
}

auto keyFrom(const P256PrivateKey::Raw& raw) {
  auto key = newKey();
  require(EC_KEY_set_private_key(key.get(), secretNumberFrom(raw).get()));
  return key;
}

ECDSA_SIG* signWithSeededNonce(const SHA256Digest& digest, EC_KEY* key) {
  const auto nonce = P256PrivateKey::generate();
  const auto* order = EC_GROUP_get0_order(curve());
  const auto context = owned<BN_CTX_free>(BN_CTX_new());
  const auto inverse =
      owned<BN_free>(BN_mod_inverse(nullptr, secretNumberFrom(nonce.raw()).get(), order, context.get()));
  const auto r = firstOf(nonce.publicKey().raw());
  require(BN_nnmod(r.get(), r.get(), order, context.get()));
  return ECDSA_do_sign_ex(digest.data(), sizeof digest, inverse.get(), r.get(), key);
}

}  // namespace

std::optional<P256Signature> P256Signature::fromRaw(ByteView bytes) {
  return bytes.size() == sizeof(P256Signature) ? loadPrefix<P256Signature>(bytes) : std::nullopt;
}

std::optional<P256PublicKey> P256PublicKey::fromRaw(ByteView bytes) {
  if (bytes.size() != sizeof(Raw) || !pointFrom(bytes)) return std::nullopt;
  return P256PublicKey{*loadPrefix<Raw>(bytes)};
}

bool P256PublicKey::isCompactRepresentable() const {
  const auto y = secondOf(raw_);
  return BN_cmp(y.get(), opposite(y.get(), EC_GROUP_get0_field(curve())).get()) <= 0;
}

bool P256PublicKey::isValidSignature(const P256Signature& signature, ByteView message) const {
  const auto key = newKey();
  const auto numbers = owned<ECDSA_SIG_free>(ECDSA_SIG_new());
  require(EC_KEY_set_public_key(key.get(), pointFrom(raw_).get()) &&
          ECDSA_SIG_set0(numbers.get(), firstOf(signature.raw).release(), secondOf(signature.raw).release()));
  const auto digest = sha256(message);
  return ECDSA_do_verify(digest.data(), sizeof digest, numbers.get(), key.get()) == 1;
}

P256PrivateKey::P256PrivateKey(const Raw& raw) : raw_{raw}, publicKey_{multipleOfGenerator(raw)} {}

/// Opposite private keys have public keys with the same X and opposite Y, so one of the two is compact-representable.
P256PrivateKey P256PrivateKey::generate() {
  auto key = fromRaw(Raw::random().bytes());
  while (!key) key = fromRaw(Raw::random().bytes());
  auto& [raw, publicKey] = *key;
  if (publicKey.isCompactRepresentable()) return *key;
  const auto scalar = opposite(secretNumberFrom(raw).get(), EC_GROUP_get0_order(curve()));
  require(BN_bn2binpad(scalar.get(), raw.mutableBytes().data(), numberLength) > 0);
  const auto y = opposite(secondOf(publicKey.raw()).get(), EC_GROUP_get0_field(curve()));
  publicKey = P256PublicKey{pairOf(firstOf(publicKey.raw()).get(), y.get())};
  return *key;
}

std::optional<P256PrivateKey> P256PrivateKey::fromRaw(ByteView bytes) {
  const auto raw = Raw::fromBytes(bytes);
  if (!raw) return std::nullopt;
  const auto scalar = secretNumberFrom(*raw);
  if (BN_is_zero(scalar.get()) || BN_cmp(scalar.get(), EC_GROUP_get0_order(curve())) >= 0) return std::nullopt;
  return P256PrivateKey{*raw};
}

P256Signature P256PrivateKey::sign(ByteView message) const {
  const auto digest = sha256(message);
  const auto key = keyFrom(raw_);
  // On the host the library draws the nonce, and guards it against side channels.
  const auto numbers =
      owned<ECDSA_SIG_free>(World::current().isSimulated() ? signWithSeededNonce(digest, key.get())
                                                           : ECDSA_do_sign(digest.data(), sizeof digest, key.get()));
  return {pairOf(ECDSA_SIG_get0_r(numbers.get()), ECDSA_SIG_get0_s(numbers.get()))};
}

SecretArray<32> P256PrivateKey::sharedSecret(const P256PublicKey& peer) const {
  SecretArray<32> secret;
  require(ECDH_compute_key(secret.mutableBytes().data(), secret.size(), pointFrom(peer.raw()).get(),
                           keyFrom(raw_).get(), nullptr) == numberLength);
  return secret;
}

}  // namespace platform::crypto
