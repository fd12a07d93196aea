#include "standins/radio/Air/Frame.h"

#include <gtest/gtest.h>

#include "testing/Hex.h"

namespace standins::radio {
namespace {

TEST(Frame, OnlyAWholeDatagramIsAFrame) {
  const ServiceMessage message{true, {1}, 2, 3, 4, 5, {{6}, {}}, {{7}, 1, true}, {8, 9}};
  auto datagram = Frame{Role::nan, {2, 1}, broadcastAddress, -40, 7, ServiceMessages{{message, message}}}.datagram();
  EXPECT_EQ(Frame::fromDatagram(datagram).value().datagram(), datagram);
  for (std::size_t size = 0; size < datagram.size(); ++size) {
    EXPECT_FALSE(Frame::fromDatagram(ByteView{datagram}.first(size))) << size;
  }
  datagram.push_back(0);
  EXPECT_FALSE(Frame::fromDatagram(datagram));
}

TEST(Frame, RefusesUnknownKindsAndAbsurdCounts) {
  const auto parses = [](const ByteString& body) {
    auto datagram = "41495231 02 020000000001 ffffffffffff d8 00000000"_hex;
    append(datagram, body);
    return Frame::fromDatagram(datagram).has_value();
  };
  EXPECT_TRUE(parses("0a 0100 0102030405060708 24"_hex));
  EXPECT_FALSE(parses("0a ffff 0102030405060708 24"_hex));
  EXPECT_FALSE(parses("7f 0000000000"_hex));
}

}  // namespace
}  // namespace standins::radio
