#include <gtest/gtest.h>

#include "platform/base/TextForm.h"
#include "platform/crypto/AES.h"
#include "platform/crypto/KeyDerivation.h"
#include "platform/crypto/P256.h"
#include "platform/queue/SerialQueue.h"
#include "platform/queue/Simulation.h"
#include "testing/Hex.h"

namespace platform::crypto {
namespace {

ByteString plain(const auto& secret) { return copyOf(secret.bytes()); }

TEST(Digest, MatchesPublishedVectors) {
  const auto abc = "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"_hex;
  EXPECT_EQ(copyOf(sha256(asBytes("abc"))), abc);
  EXPECT_EQ(crc32(asBytes("123456789")), 0xCBF43926);

  SHA256 parts;
  EXPECT_EQ(copyOf(parts.update(asBytes("a")).update({}).update(asBytes("bc")).finish()), abc);
  EXPECT_EQ(parts.finish(), sha256({}));
}

TEST(DigestDeathTest, IsStillMadeWhileTheProgramExits) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto work = [] {
    const SerialQueue queue{"worker"};
    std::atexit([] { sha256({}); });  // What is registered first runs last.
    sha256({});
    std::exit(0);
  };
  EXPECT_EXIT(work(), testing::ExitedWithCode(0), "");
}

TEST(KeyDerivation, HMACMatchesRFC4231) {
  const auto message = asBytes("what do ya want for nothing?");
  EXPECT_EQ(plain(hmac(HashFunction::sha256, asBytes("Jefe"), message)),
            "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843"_hex);
  EXPECT_EQ(plain(hmac(HashFunction::sha384, asBytes("Jefe"), message)),
            "af45d2e376484031617f78d2b58a6b1b9c7ef464f5a01b47 e42ec3736322445e8e2240ca5e69e2c78b3239ecfab21649"_hex);
  EXPECT_EQ(plain(hmac(HashFunction::sha256, {}, {})),
            "b613679a0814d9ec772f95d778c35fc5ff1697c493715653c6c712144292c5ad"_hex);
}

TEST(KeyDerivation, HKDFMatchesRFC5869) {
  const ByteString material(22, 0x0B);
  EXPECT_EQ(
      plain(hkdf(HashFunction::sha256, material, "000102030405060708090a0b0c"_hex, "f0f1f2f3f4f5f6f7f8f9"_hex, 42)),
      "3cb25f25faacd57a90434f64d0362f2a2d2d0a90cf1a5a4c5db02d56ecc4c5bf34007208d5b887185865"_hex);
  EXPECT_EQ(plain(hkdf(HashFunction::sha256, material, {}, {}, 42)),
            "8da4e775a563c18f715f802a063c5a31b8a11f5c5ee1879ec3454e5f3c738d2d9d201395faa4b61a96c8"_hex);
  EXPECT_EQ(hkdf(HashFunction::sha384, {}, {}, {}, 16).size(), 16);
}

TEST(KeyDerivation, PBKDF2MatchesPublishedVectors) {
  EXPECT_EQ(plain(pbkdf2(HashFunction::sha1, asBytes("password"), asBytes("IEEE"), 4096, 32)),
            "f42c6fc52df0ebef9ebb4b90b38a5f902e83fe1b135a70e23aed762e9710a12e"_hex);
  EXPECT_EQ(plain(pbkdf2(HashFunction::sha256, asBytes("password"), asBytes("salt"), 4096, 32)),
            "c5e478d59288c841aa530db6845c4c8d962893a001ce4e11a4963873aa98134a"_hex);
  EXPECT_EQ(pbkdf2(HashFunction::sha384, {}, {}, 1, 48), hmac(HashFunction::sha384, {}, "00000001"_hex));
}

TEST(AES, GCMMatchesPublishedVectors) {
  EXPECT_EQ(openGCM({}, "000000000000000000000000 530f8afbc74536b9a963b4f1c4cb738b"_hex), SecretBytes{});
  EXPECT_EQ(
      openGCM({}, "000000000000000000000000 cea7403d4d606b6e074ec5d3baf39d18 d0d1c8a799996bf0265b98b5d48ab919"_hex),
      SecretBytes{16});
}

TEST(AES, ASealedBoxOpensOnlyUntouched) {
  const auto key = AES256Key::random();
  const auto box = sealGCM(key, asBytes("hello"), asBytes("header"));
  EXPECT_EQ(openGCM(key, box, asBytes("header")), SecretBytes{asBytes("hello")});
  EXPECT_NE(sealGCM(key, asBytes("hello"), asBytes("header")), box);
  EXPECT_FALSE(openGCM(key, box));
  EXPECT_FALSE(openGCM(AES256Key::random(), box, asBytes("header")));
  for (std::size_t at = 0; at < box.size(); ++at) {
    auto changed = box;
    changed[at] ^= 1;
    EXPECT_FALSE(openGCM(key, changed, asBytes("header")));
    EXPECT_FALSE(openGCM(key, ByteView{box}.first(at), asBytes("header")));
  }
}

TEST(AES, CBCMatchesPublishedVectorAndPads) {
  const auto key = *AES256Key::fromBytes("603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4"_hex);
  const auto vector = *loadPrefix<CBCVector>("000102030405060708090a0b0c0d0e0f"_hex);
  const auto clearText = "6bc1bee22e409f96e93d7e117393172a"_hex;
  const auto firstBlock = "f58c4c04d6e5f1ba779eabfb5f7bfbd6"_hex;
  const auto cipherText = encryptCBC(key, vector, clearText);
  ASSERT_EQ(cipherText.size(), 32);
  EXPECT_EQ(copyOf(ByteView{cipherText}.first(16)), firstBlock);
  EXPECT_EQ(decryptCBC(key, vector, cipherText), SecretBytes{clearText});
  EXPECT_FALSE(decryptCBC(key, vector, firstBlock));
  EXPECT_FALSE(decryptCBC(key, vector, ByteView{cipherText}.first(31)));
  EXPECT_FALSE(decryptCBC(key, vector, {}));
}

TEST(P256, MatchesTheKeyAndSignatureOfRFC6979) {
  const auto key = *P256PrivateKey::fromRaw("C9AFA9D845BA75166B5C215767B1D6934E50C3DB36E89B127B8A622B120F6721"_hex);
  EXPECT_EQ(copyOf(key.publicKey().raw()),
            "60FED4BA255A9D31C961EB74C6356D68C049B8923B61FA6CE669622E60F29FB6"
            "7903FE1008B8BC99A41AE9E95628BC64F2F1B20C2D7E9F5177A3C294D4462299"_hex);
  const auto signature = *P256Signature::fromRaw(
      "EFD48B2AACB6A8FD1140DD9CD45E81D69D2C877B56AAF991C34D0EA84EAF3716"
      "F7CB1C942D657C41D436C7A1B6E29F65F3E900DBB9AFF4064DC4AB2F843ACDA8"_hex);
  EXPECT_TRUE(key.publicKey().isValidSignature(signature, asBytes("sample")));
  EXPECT_FALSE(key.publicKey().isValidSignature(signature, asBytes("simple")));
  EXPECT_FALSE(key.publicKey().isValidSignature({}, asBytes("sample")));
  EXPECT_TRUE(key.publicKey().isValidSignature(key.sign({}), {}));
}

TEST(P256, AgreesAsInRFC5903) {
  const auto own = *P256PrivateKey::fromRaw("C88F01F510D9AC3F70A292DAA2316DE544E9AAB8AFE84049C62A9C57862D1433"_hex);
  const auto peer = *P256PrivateKey::fromRaw("C6EF9C5D78AE012A011164ACB397CE2088685D8F06BF9BE0B283AB46476BEE53"_hex);
  EXPECT_EQ(plain(own.sharedSecret(peer.publicKey())),
            "D6840F6B42F6EDAFD13116E0E12565202FEF8E9ECE7DCE03812464D04B9442DE"_hex);
}

TEST(P256, RefusesWhatIsNoKey) {
  auto order = "FFFFFFFF00000000FFFFFFFFFFFFFFFFBCE6FAADA7179E84F3B9CAC2FC632551"_hex;
  for (const auto& scalar : {ByteString(32), ByteString(31, 1), ByteString(33, 1), order}) {
    EXPECT_FALSE(P256PrivateKey::fromRaw(scalar));
  }
  --order.back();  // the generator mirrored, with the greater Y
  const auto mirrored = P256PrivateKey::fromRaw(order).value().publicKey();
  EXPECT_FALSE(mirrored.isCompactRepresentable());
  EXPECT_EQ(P256PublicKey::fromRaw(mirrored.raw()), mirrored);

  auto offTheCurve = copyOf(mirrored.raw());
  offTheCurve.back() ^= 1;
  for (const auto& point : {ByteString{}, ByteString(64), ByteString(64, 0xFF), offTheCurve}) {
    EXPECT_FALSE(P256PublicKey::fromRaw(point));
  }
}

TEST(P256, KeysAndSignaturesFollowFromTheSeed) {
  const auto signatureFor = [](std::uint64_t seed) {
    Simulation simulation{seed};
    const auto key = P256PrivateKey::generate();
    EXPECT_LE(key.publicKey().raw()[32], 0x7F);
    const auto signature = key.sign(asBytes("message"));
    EXPECT_TRUE(key.publicKey().isValidSignature(signature, asBytes("message")));
    return signature;
  };
  for (std::uint64_t seed = 1; seed <= 8; ++seed) EXPECT_EQ(signatureFor(seed), signatureFor(seed));
  EXPECT_NE(signatureFor(1), signatureFor(2));
}

TEST(SecretBytes, GrowsComparesAndHasNoText) {
  SecretBytes secret{"0102"_hex};
  secret.append(secret.bytes());
  EXPECT_EQ(secret, SecretBytes{"01020102"_hex});
  EXPECT_NE(secret, SecretBytes{"010201"_hex});
  EXPECT_NE(secret, SecretBytes{"01020103"_hex});
  EXPECT_EQ(textOf(std::optional{secret}), "<hidden>");
}

}  // namespace
}  // namespace platform::crypto
