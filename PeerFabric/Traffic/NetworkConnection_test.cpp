/*
 * Checks the frame that `sendMessage` builds and its refusal of a message that JSON cannot carry,
 * using a connection that stores the frame instead of sending it.
 */
#include "PeerFabric/Traffic/NetworkConnection.h"

#include <gtest/gtest.h>

#include "testing/Hex.h"

namespace peerlink {
namespace {

struct Recording final : NetworkConnection {
  void send(ByteString frame, ErrorHandler) override { sent = std::move(frame); }
  ByteString sent;
};

TEST(NetworkConnection, FramesJSONBehindItsLength) {
  Recording connection;
  connection.sendMessage(platform::Dictionary{{"a", true}}, {});
  // The JSON text has ten characters, hence 0a in the last of the eight length bytes.
  auto expected = "00 00 00 00 00 00 00 0a"_hex;
  append(expected, asBytes(R"({"a":true})"));
  EXPECT_EQ(connection.sent, expected);
}

TEST(NetworkConnection, RefusesWhatJSONWouldChange) {
  Recording connection;
  std::string error;
  // JSON has no infinity, so the parsed text differs from the message.
  const platform::Dictionary message{{"distance", std::numeric_limits<double>::infinity()}};
  connection.sendMessage(message, [&](const std::string& text) { error = text; });
  EXPECT_EQ(error, "Failed to serialize the message to send to the nearby peer");
  EXPECT_TRUE(connection.sent.empty());
}

}  // namespace
}  // namespace peerlink
