#include "platform/crypto/AES.h"

#include "platform/crypto/Library.h"

namespace platform::crypto {
namespace {

constexpr std::size_t blockLength = 16;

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

  using Tag = std::array<std::uint8_t, gcmTagLength>;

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

ByteString encryptGCM(const AES256Key& key, const GCMNonce& nonce, ByteView clearText, ByteView additionalData) {
  Cipher cipher{EVP_aes_256_gcm(), Cipher::encrypt, key, nonce};
  cipher.authenticate(additionalData);
  auto result = copyOf(cipher.run(clearText).value().bytes());
  append(result, cipher.tag());
  return result;
}

std::optional<SecretBytes> decryptGCM(const AES256Key& key, const GCMNonce& nonce, ByteView cipherTextAndTag,
                                      ByteView additionalData) {
  if (cipherTextAndTag.size() < gcmTagLength) return std::nullopt;
  Cipher cipher{EVP_aes_256_gcm(), Cipher::decrypt, key, nonce};
  cipher.authenticate(additionalData);
  cipher.expect(*loadPrefix<Cipher::Tag>(cipherTextAndTag.last(gcmTagLength)));
  return cipher.run(cipherTextAndTag.first(cipherTextAndTag.size() - gcmTagLength));
}

ByteString sealGCM(const AES256Key& key, ByteView clearText, ByteView additionalData) {
  const auto nonce = randomInFullRange<GCMNonce>();
  auto box = copyOf(nonce);
  append(box, encryptGCM(key, nonce, clearText, additionalData));
  return box;
}

std::optional<SecretBytes> openGCM(const AES256Key& key, ByteView box, ByteView additionalData) {
  const auto nonce = loadPrefix<GCMNonce>(box);
  return nonce ? decryptGCM(key, *nonce, box.subspan(nonce->size()), additionalData) : std::nullopt;
}

ByteString encryptCBC(const AES256Key& key, const CBCVector& vector, ByteView clearText) {
  return copyOf(Cipher{EVP_aes_256_cbc(), Cipher::encrypt, key, vector}.run(clearText).value().bytes());
}

std::optional<SecretBytes> decryptCBC(const AES256Key& key, const CBCVector& vector, ByteView cipherText) {
  return Cipher{EVP_aes_256_cbc(), Cipher::decrypt, key, vector}.run(cipherText);
}

}  // namespace platform::crypto
