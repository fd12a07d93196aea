#include "platform/crypto/AES.h"

#include "platform/crypto/Library.h"

namespace platform::crypto {
namespace {

constexpr std::size_t blockLength = 16;

using GCMNonce = std::array<std::uint8_t, 12>;

/// One encryption or decryption.
class Cipher {
 public:
  enum Direction { decrypt, encrypt };

  Cipher(const EVP_CIPHER* mode, Direction direction, const AES256Key& key, ByteView vector) {
    require(EVP_CipherInit(context_.get(), mode, key.bytes().data(), vector.data(), direction));
  }

  void authenticate(ByteView additionalData) { update(nullptr, additionalData); }

  /// Returns none if the tag or the padding is wrong.
  std::optional<SecretBytes> run(ByteView input) {
    SecretBytes buffer{input.size() + blockLength};
    auto* output = buffer.mutableBytes().data();
    const auto length = update(output, input);
    int lastLength = 0;
    if (EVP_CipherFinal(context_.get(), output + length, &lastLength) <= 0) return std::nullopt;
    return SecretBytes{buffer.bytes().first(length + lastLength)};
  }

  using Tag = std::array<std::uint8_t, 16>;

  void expect(Tag tag) { require(EVP_CIPHER_CTX_ctrl(context_.get(), EVP_CTRL_AEAD_SET_TAG, tag.size(), tag.data())); }

  Tag tag() {
    Tag tag;
    require(EVP_CIPHER_CTX_ctrl(context_.get(), EVP_CTRL_AEAD_GET_TAG, tag.size(), tag.data()));
    return tag;
  }

 private:
  int update(std::uint8_t* output, ByteView input) {
    int length = 0;
    require(input.empty() ||
            EVP_CipherUpdate(context_.get(), output, &length, input.data(), static_cast<int>(input.size())));
    return length;
  }

  std::shared_ptr<EVP_CIPHER_CTX> context_ = owned<EVP_CIPHER_CTX_free>(EVP_CIPHER_CTX_new());
};

}  // namespace

ByteString sealGCM(const AES256Key& key, ByteView clearText, ByteView additionalData) {
  const auto nonce = randomInFullRange<GCMNonce>();
  Cipher cipher{EVP_aes_256_gcm(), Cipher::encrypt, key, nonce};
  cipher.authenticate(additionalData);
  auto box = copyOf(nonce);
  append(box, cipher.run(clearText).value().bytes());
  append(box, cipher.tag());
  return box;
}

std::optional<SecretBytes> openGCM(const AES256Key& key, ByteView box, ByteView additionalData) {
  if (box.size() < sizeof(GCMNonce) + sizeof(Cipher::Tag)) return std::nullopt;
  Cipher cipher{EVP_aes_256_gcm(), Cipher::decrypt, key, box.first(sizeof(GCMNonce))};
  cipher.authenticate(additionalData);
  cipher.expect(*loadPrefix<Cipher::Tag>(box.last(sizeof(Cipher::Tag))));
  return cipher.run(box.subspan(sizeof(GCMNonce), box.size() - sizeof(GCMNonce) - sizeof(Cipher::Tag)));
}

ByteString encryptCBC(const AES256Key& key, const CBCVector& vector, ByteView clearText) {
  return copyOf(Cipher{EVP_aes_256_cbc(), Cipher::encrypt, key, vector}.run(clearText).value().bytes());
}

std::optional<SecretBytes> decryptCBC(const AES256Key& key, const CBCVector& vector, ByteView cipherText) {
  return Cipher{EVP_aes_256_cbc(), Cipher::decrypt, key, vector}.run(cipherText);
}

}  // namespace platform::crypto
