#include "PeerFabric/Keys/OWEKeys.h"

#include <cstdlib>

#include <gtest/gtest.h>
#include <openssl/crypto.h>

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

  isOutOfMemory = true;
  EXPECT_THROW(OWEKeys::generate(), WiFiError);
  isOutOfMemory = false;

  EXPECT_NE(OWEKeys::generate(), first);
}

}  // namespace
}  // namespace peerlink
