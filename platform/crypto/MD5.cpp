// Only the deprecated interface lets a caller set the chaining values.
#define OPENSSL_SUPPRESS_DEPRECATED

#include "platform/crypto/MD5.h"

#include <openssl/md5.h>

#include "platform/crypto/Library.h"

namespace platform::crypto {
namespace {

MD5Digest digestFrom(MD5_CTX state, ByteView bytes) {
  MD5Digest digest;
  require(MD5_Update(&state, bytes.data(), bytes.size()) == 1 && MD5_Final(digest.mutableBytes().data(), &state) == 1);
  wipe(mutableBytesOf(state));
  return digest;
}

}  // namespace

MD5Digest md5(ByteView bytes) {
  MD5_CTX state;
  require(MD5_Init(&state) == 1);
  return digestFrom(state, bytes);
}

MD5Digest md5FromZeroState(ByteView bytes) { return digestFrom({}, bytes); }

}  // namespace platform::crypto
