/*
 * Plays the driver's part by writing entries into a ring of 8192 bytes, and checks which payloads
 * the reader hands over and where it leaves the read offset. `put` moves the write offset alone,
 * so a test decides what is waiting at each `drain`. The last test checks the parsing of kernel
 * event messages instead.
 */
#include "WlanCtl/WlanCtlAPI/Events/EventRingReader.h"

#include <numeric>

#include <gmock/gmock.h>

#include "platform/queue/Simulation.h"

namespace wlanctl {
namespace {

using Header = drvbus::RingEntryHeader;
using testing::ElementsAre, testing::IsEmpty;

ByteString counting(std::size_t count) {
  ByteString bytes(count);
  std::iota(bytes.begin(), bytes.end(), 0);
  return bytes;
}

class Ring : public testing::Test {
 protected:
  static constexpr std::uint32_t size = 8192;

  void startAt(std::uint32_t offset) { ring->readOffset = ring->writeOffset = offset; }
  void put(ByteView bytes) {
    for (const auto byte : bytes) ring->bytes()[ring->writeOffset.exchange((ring->writeOffset + 1) % size)] = byte;
  }
  void putEntry(std::uint16_t length) {
    // Fills the payload up to a multiple of 4: 21 bytes get 3 of padding, 8 get none.
    const std::uint16_t padding = -length & 3;
    put(platform::bytesOf(Header{.state = Header::written, .payloadLength = length, .paddingLength = padding}));
    put(counting(length + padding));
  }
  std::vector<ByteString> drain(const std::function<void()>& meanwhile = [] {}) {
    std::vector<ByteString> payloads;
    reader.drain([&](const EventMessage& message) {
      payloads.push_back(platform::copyOf(message.payload));
      meanwhile();
      return true;
    });
    return payloads;
  }

  platform::Simulation simulation;
  std::shared_ptr<drvbus::EventRing> ring = std::make_shared<drvbus::EventRing>(size);
  EventRingReader reader{ring};
};

TEST_F(Ring, JoinsWrappedPayloadsAndCutsLongOnes) {
  for (const auto beforeEnd : {48U, 56U}) {
    startAt(size - beforeEnd);
    putEntry(21);
    putEntry(5000);
    putEntry(0);
    EXPECT_THAT(drain(), ElementsAre(counting(21), counting(4080), IsEmpty()));
    EXPECT_EQ(ring->readOffset, ring->writeOffset);
  }
}

TEST_F(Ring, SkipsPaddingAndAnEndTooShortForAHeader) {
  startAt(size - 48);
  put(platform::bytesOf(Header::padding));
  // Read as a header, these bytes would give an invalid state. 44 are too few for one, so the
  // reader must pass over them.
  put(ByteString(44, 0xFF));
  putEntry(4);
  EXPECT_THAT(drain(), ElementsAre(counting(4)));
}

TEST_F(Ring, DeliversAnEntryAgainThatChangedMeanwhile) {
  putEntry(8);
  const auto shorten = [&] {
    // Both lengths still add up to 8, so only a comparison of the single fields can notice the
    // change. The second delivery writes the same values again, which ends the repetition.
    ring->bytes()[offsetof(Header, payloadLength)] = 4;
    ring->bytes()[offsetof(Header, paddingLength)] = 4;
  };
  EXPECT_THAT(drain(shorten), ElementsAre(counting(8), counting(4)));
}

TEST_F(Ring, GivesUpWhatIsWaitingAtTheSecondWakeUpBeforeABadEntry) {
  // The second entry claims the whole ring: 8192 bytes on, the offset would be the same again.
  const Header badEntries[] = {{.state = 0x99}, {.state = Header::written, .payloadLength = size - sizeof(Header)}};
  for (const auto& bad : badEntries) {
    const std::uint32_t start = ring->readOffset;
    put(platform::bytesOf(bad));
    EXPECT_THAT(drain(), IsEmpty());
    EXPECT_EQ(ring->readOffset, start);
    putEntry(1);
    // The good entry behind the bad one is lost with it; the one put in after this drain arrives.
    EXPECT_THAT(drain(), IsEmpty());
    putEntry(2);
    EXPECT_THAT(drain(), ElementsAre(counting(2)));
  }
}

TEST(KernelEvent, MustHoldTheSizeThatItClaims) {
  // The header takes 40 bytes and 44 are present, so claims of 40 and 44 are accepted, with
  // payloads of 0 and 4 bytes.
  for (const auto& [claimed, isTaken] : {std::pair{39U, false}, {40U, true}, {44U, true}, {45U, false}}) {
    auto bytes = platform::copyOf(platform::bytesOf(drvbus::KernelEventHeader{claimed}));
    bytes.resize(44);
    const auto message = EventMessage::fromKernelEvent(bytes);
    ASSERT_EQ(message.has_value(), isTaken) << claimed;
    EXPECT_TRUE(!message || message->payload.size() == claimed - 40);
  }
}

}  // namespace
}  // namespace wlanctl
