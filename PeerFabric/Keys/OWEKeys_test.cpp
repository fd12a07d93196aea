#include "PeerFabric/Keys/OWEKeys.h"

#include <cstdlib>

#include <gtest/gtest.h>
#include <openssl/crypto.h>
#include <openssl/err.h>

namespace peerlink {
namespace {

thread_local bool isOutOfMemory = false;

/// The crypto library takes an allocator only before its first allocation.
const bool ownsAllocator = CRYPTO_set_mem_functions(
    [](std::size_t size, const char*, int) { return isOutOfMemory ? nullptr : std::malloc(size); },
    [](void* block, std::size_t size, const char*, int) { return std::realloc(block, size); },
    [](void* block, const char*, int) { std::free(block); });

TEST(OWEKeys, AFailureOfTheLibraryCostsOnlyThatKey) {
  ASSERT_TRUE(ownsAllocator);
  const auto first = OWEKeys::generate();
  ERR_clear_error();  // This allocates the thread's record of errors, without which OpenSSL 3.6 cannot report one.

  isOutOfMemory = true;
  EXPECT_THROW(OWEKeys::generate(), WiFiError);
  EXPECT_FALSE(first.pmk(first.publicKey(), OWEKeys::Role::publisher));
  isOutOfMemory = false;

  EXPECT_NE(OWEKeys::generate(), first);
}

TEST(OWEKeys, BothSidesDeriveThePMKThatPeersDerive) {
  const OWEKeys subscriber{*P256PrivateKey::fromRaw(ByteString(32, 1))};
  const OWEKeys publisher{*P256PrivateKey::fromRaw(ByteString(32, 2))};
  const auto pmk = subscriber.pmk(publisher.publicKey(), OWEKeys::Role::subscriber).value();
  EXPECT_EQ(hexString(pmk.data.bytes()), "2D05769DD5FA672E90D6F9CEADE8E4EA28E4280765FBE1270A829A151C76F6AC");
  EXPECT_EQ(publisher.pmk(subscriber.publicKey(), OWEKeys::Role::publisher), pmk);
}

}  // namespace
}  // namespace peerlink
