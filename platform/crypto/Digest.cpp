#include "platform/crypto/Digest.h"

#include <boost/crc.hpp>

#include "platform/base/Fatal.h"
#include "platform/crypto/Library.h"

namespace platform::crypto {

const EVP_MD* messageDigest(HashFunction function) {
  switch (function) {
    case HashFunction::sha1:
      return EVP_sha1();
    case HashFunction::sha256:
      return EVP_sha256();
    case HashFunction::sha384:
      return EVP_sha384();
  }
  fatal("Unknown hash function");
}

SHA256Digest sha256(ByteView bytes) {
  SHA256Digest digest;
  require(EVP_Digest(bytes.data(), bytes.size(), digest.data(), nullptr, EVP_sha256(), nullptr));
  return digest;
}

struct SHA256::State {
  void begin() const { require(EVP_DigestInit(context.get(), EVP_sha256())); }

  std::shared_ptr<EVP_MD_CTX> context = owned<EVP_MD_CTX_free>(EVP_MD_CTX_new());
};

SHA256::SHA256() : state_{std::make_unique<State>()} { state_->begin(); }
SHA256::~SHA256() = default;

SHA256& SHA256::update(ByteView bytes) {
  require(EVP_DigestUpdate(state_->context.get(), bytes.data(), bytes.size()));
  return *this;
}

SHA256Digest SHA256::finish() {
  SHA256Digest digest;
  require(EVP_DigestFinal(state_->context.get(), digest.data(), nullptr));
  state_->begin();
  return digest;
}

std::uint32_t crc32(ByteView bytes) {
  boost::crc_32_type sum;
  sum.process_bytes(bytes.data(), bytes.size());
  return sum.checksum();
}

}  // namespace platform::crypto
