#pragma once

#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"
#include "platform/queue/Simulation.h"
#include "testing/Failures.h"
#include "testing/Hex.h"
#include "testing/RecordBytes.h"
#include "testing/RecordingCommandSender.h"

namespace peerlink {

using platform::recordBytes;

/// A driver object on a recording device. Its tests write the expected records by hand, offset by offset.
class WlanCtlDriverTest : public ::testing::Test {
 protected:
  static constexpr WiFiAddress a{{0xA1, 0xA2, 0xA3, 0xA4, 0xA5, 0xA6}};
  static constexpr WiFiAddress b{{0xB1, 0xB2, 0xB3, 0xB4, 0xB5, 0xB6}};
  static constexpr WiFiAddress c{{0xC1, 0xC2, 0xC3, 0xC4, 0xC5, 0xC6}};

  static ByteString text(std::string_view characters) { return copyOf(asBytes(characters)); }
  static auto isRefused() { return failsWith(Morvane80211Status{RecordingCommandSender::refusal}); }
  static auto isInvalid() { return failsWith(Morvane80211Status::invalidParameters); }

  /// Fails the test when a request was sent that nothing has looked at.
  void TearDown() override { EXPECT_EQ(device->sets.size(), 0); }

  /// Returns the record of the oldest set, which must have that number.
  ByteString takeSet(std::int32_t number) {
    const auto request = device->sets.at(0);
    device->sets.erase(device->sets.begin());
    EXPECT_EQ(request.number, number);
    return request.bytes;
  }

  void expectSet(std::int32_t number, const ByteString& expected) {
    const auto sent = takeSet(number);
    ASSERT_EQ(sent.size(), expected.size()) << "request " << number;
    const auto at = std::ranges::mismatch(sent, expected).in1 - sent.begin();
    EXPECT_EQ(at, std::ssize(sent)) << "request " << number << " differs at that offset";
  }

  platform::Simulation simulation;
  std::shared_ptr<RecordingCommandSender> device = std::make_shared<RecordingCommandSender>();
  WlanCtlDriver driver{"en0", WiFiInterfaceRole::infrastructure, device};
};

}  // namespace peerlink
