/*
 * Checks which messages the store drops at its limit and what survives a round trip through
 * `archived` and `restore`. The tests use messages of exact archive sizes, so that the expected
 * totals can be worked out by hand.
 */
#include "radiostatd/Submission/MessageStore.h"

#include "testing/BothWorlds.h"

namespace radiostatd {
namespace {

struct MessageStoreTest : testing::Test, TestMachine {
  MessageStoreTest() : TestMachine{true} {}

  /// A message whose archive takes exactly `size` bytes.
  static Message sized(std::string uuid, std::size_t size) {
    Message message{"NWA"};
    message.setUUID(std::move(uuid));
    // The empty text puts the field into the archive, so its overhead is measured before the
    // padding is worked out. `size` must not be below that overhead, as the subtraction is
    // unsigned.
    message.set("NWA_apProfile", "");
    message.set("NWA_apProfile", std::string(size - archiveOf(message).size(), 'x'));
    return message;
  }

  RSMessageTelemStore store;
};

TEST_F(MessageStoreTest, DropsWhatWasWrittenLongestAgoAlsoWhenTheClockGoesBack) {
  store.updateMessage(sized("a", 100'000));
  store.updateMessage(sized("b", 200'000));
  // Writing "a" again moves it behind "b". The total of 200,000 + 300,000 is exactly the limit, so
  // nothing is dropped.
  store.updateMessage(sized("a", 300'000));
  EXPECT_EQ(store.storeSize(), 500'000);
  EXPECT_EQ(store.messageForUUID("b"), sized("b", 200'000));

  simulation->setWallClock(wallClock() - 24h);
  // The total of 501,000 is over the limit, so "b" goes and 301,000 remain, although "c" has the
  // earliest date.
  store.updateMessage(sized("c", 1000));
  EXPECT_FALSE(store.messageForUUID("b"));
  EXPECT_EQ(store.storeSize(), 301'000);

  // The total of 801,001 falls to 501,001 without "a" and to 500,001 without "c", which is still
  // one byte too many, so "d" goes too.
  store.updateMessage(sized("d", 500'001));
  EXPECT_EQ(store.storeSize(), 0);
}

TEST_F(MessageStoreTest, RestoresSizeAndOrderFromTheEntriesThatCanBeRead) {
  store.updateMessage(sized("z", 200'000));
  store.updateMessage(sized("a", 200'000));
  auto stored = store.archived();
  RSMessageTelemStore restored;
  EXPECT_TRUE(restored.restore(stored));

  stored.get<Array>()->push_back(Dictionary{{"_payload", ByteString{1, 2, 3}}});
  EXPECT_FALSE(restored.restore(stored));
  EXPECT_EQ(restored.storeSize(), 400'000);
  // This makes 600,000, and "z" is dropped as the first written, although "a" sorts before it.
  restored.updateMessage(sized("b", 200'000));
  EXPECT_FALSE(restored.messageForUUID("z"));
  EXPECT_EQ(restored.messageForUUID("a"), sized("a", 200'000));
}

}  // namespace
}  // namespace radiostatd
