/*
 * Checks that sessions on one file see each other's commits, lose no changes under the lock, spare
 * a file they cannot read and never leave a half-written one. The parameterized tests run both
 * simulated and on the host. The one that kills writers uses the host alone.
 */
#include "platform/settings/SettingsStore.h"

#include "platform/notices/Notices.h"
#include "testing/BothWorlds.h"

namespace platform {
namespace {

using SettingsStoreTest = InBothWorlds;
INSTANTIATE_TEST_SUITE_P(, SettingsStoreTest, testing::Bool(), worldName);

TEST_P(SettingsStoreTest, OthersSeeWhatIsCommittedOnceTheySynchronize) {
  const SerialQueue queue{"reader"};
  CallCounter changes;
  CallCounter applications;
  SettingsStore reader{"store"};
  const auto watch = reader.observeChanges(queue, changes.handler());
  const NoticeObserver observer{reader.appliedNotice(), queue, applications.handler()};

  // Each value could change its kind on the way through JSON: the text "false" must not become a
  // boolean, UINT64_MAX fits neither a signed integer nor exactly a double, and JSON has no bytes.
  const Dictionary values{{"flag", false}, {"text", "false"}, {"number", UINT64_MAX}, {"bytes", ByteString{0, 1}}};
  SettingsStore writer{"store"};
  for (const auto& [key, value] : values) writer.set(*key.text(), value);
  EXPECT_TRUE(writer.commit() && writer.apply());
  // Changes only the writer's view and is never committed, so the last loop still expects the
  // reader to find the flag.
  writer.remove("flag");

  EXPECT_TRUE(changes.reaches(1));
  EXPECT_TRUE(applications.reaches(1));
  // A notice or a change of the file does not refresh the reader's view, only `synchronize` does.
  EXPECT_TRUE(reader.get("flag").isNull());
  EXPECT_TRUE(reader.synchronize());
  for (const auto& [key, value] : values) EXPECT_EQ(reader.get(*key.text()), value);
}

TEST_P(SettingsStoreTest, AFileWithATypingErrorReadsAsEmptyAndIsNotOverwritten) {
  const auto file = configurationDirectory() / "store.json";
  // The comma before the closing brace makes this invalid JSON.
  const auto text = copyOf(asBytes(R"({"flag": true,})"));
  Files::current().replace(file, text);

  SettingsStore store{"store"};
  EXPECT_TRUE(store.get("flag").isNull());
  EXPECT_FALSE(store.commit());
  EXPECT_EQ(Files::current().read(file), text);
}

TEST_P(SettingsStoreTest, TheLockKeepsWritersFromLosingChanges) {
  CallCounter finished;
  for (const auto* label : {"first", "second", "third"}) {
    SerialQueue{label}.async([label, signal = finished.handler()] {
      SettingsStore store{"store"};
      const auto lock = store.lock();
      // The constructor read the file before the lock was held, and another writer may have
      // committed since.
      store.synchronize();
      // Widens the gap between reading and writing, in which sessions without a lock would
      // overwrite each other's labels.
      sleepFor(1ms);
      store.set(label, true);
      store.commit();
      signal();
    });
  }
  ASSERT_TRUE(finished.reaches(3));
  for (const auto* label : {"first", "second", "third"}) EXPECT_EQ(SettingsStore{"store"}.get(label), true);
}

TEST(SettingsStore, AKilledWriterLeavesItOldOrNew) {
  const TestMachine host{/*isSimulated=*/false};
  // Ties the bulk to the version: version 27 gives 27 % 26 = 1, so 50,000 times "b". A file that
  // mixes two neighbouring versions would not match.
  const auto bulkOf = [](int version) { return std::string(50'000, static_cast<char>('a' + version % 26)); };
  killWritersAtWork(
      [&](int version) {
        SettingsStore store{"store"};
        const auto lock = store.lock();
        store.set("version", version);
        store.set("bulk", bulkOf(version));
        store.commit();
      },
      [&] {
        const SettingsStore store{"store"};
        const int version = store.get("version").integer<int>().value_or(0);
        EXPECT_TRUE(store.get("bulk") == bulkOf(version));
        return version;
      });
}

}  // namespace
}  // namespace platform
