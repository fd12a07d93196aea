#include "PeerFabric/Traffic/NetworkConnection.h"

#include <gtest/gtest.h>

#include "testing/Hex.h"

namespace peerlink {
namespace {

TEST(NetworkConnection, FramesJSONBehindItsLength) {
  struct Recording final : NetworkConnection {
    void send(ByteString frame, ErrorHandler) override { sent = std::move(frame); }
    ByteString sent;
  } connection;
  connection.sendMessage(platform::Dictionary{{"a", true}}, {});
  auto expected = "00 00 00 00 00 00 00 0a"_hex;
  append(expected, asBytes(R"({"a":true})"));
  EXPECT_EQ(connection.sent, expected);
}

}  // namespace
}  // namespace peerlink
