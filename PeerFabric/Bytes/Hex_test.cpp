#include "PeerFabric/Bytes/Hex.h"

#include <gtest/gtest.h>

#include "testing/Hex.h"

namespace peerlink {
namespace {

TEST(Hex, ReadsEveryFormAndRefusesTheRest) {
  const std::pair<const char*, std::optional<ByteString>> examples[] = {
      {"AB:cd", "abcd"_hex},
      {"a:b", "0a0b"_hex},
      {"0x0A1b", "0a1b"_hex},
      {"0x0x12", "12"_hex},
      {"0x", ""_hex},
      {"a", "0a"_hex},
      {"", ""_hex},
      {"fed", {}},
      {"ab::cd", {}},
      {"fed:c", {}},
      {"0X12", {}},
      {"ab:", {}},
      {"-1", {}},
      {"1g", {}},
  };
  for (const auto& [text, bytes] : examples) EXPECT_EQ(parseHexString(text), bytes) << text;
  EXPECT_EQ(parseColonHexPairs("fedc:0a98"), "fedc0a98"_hex);
  EXPECT_EQ(parseColonHexPairs("fe:dc"), std::nullopt);
}

}  // namespace
}  // namespace peerlink
