/*
 * Checks that a frame survives the trip through its datagram, and that a datagram cut short or one
 * byte too long is refused.
 */
#include "standins/radio/Air/Frame.h"

#include <gtest/gtest.h>

namespace standins::radio {
namespace {

TEST(Frame, OnlyAWholeDatagramIsAFrame) {
  const ServiceMessage message{true, {1}, 2, 3, 4, 5, {{6}, {}}, {{7}, 1, true}, {8, 9}};
  auto datagram = Frame{Role::nan, {2, 1}, broadcastAddress, -40, 7, ServiceMessages{{message, message}}}.datagram();
  // Frame has no equality operator, so the test compares bytes.
  EXPECT_EQ(Frame::fromDatagram(datagram).value().datagram(), datagram);
  for (std::size_t size = 0; size < datagram.size(); ++size) {
    EXPECT_FALSE(Frame::fromDatagram(ByteView{datagram}.first(size))) << size;
  }
  datagram.push_back(0);
  EXPECT_FALSE(Frame::fromDatagram(datagram));
}

}  // namespace
}  // namespace standins::radio
