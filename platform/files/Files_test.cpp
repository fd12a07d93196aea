/*
 * Holds `Files` to the same behaviour in a simulated world and on the host, as each `TEST_P` runs
 * once for either value of the `Bool` parameter. The tests work below `root`, and those that need
 * links, pipes, huge files or refused access end early in a simulation. Watch tests pass the
 * handler of a `CallCounter` to a serial queue and wait for a running total, so `reaches(2)`
 * covers the first call too. The last test builds its own simulation to compare two machines.
 */
#include "platform/files/Files.h"

#include <sys/fsuid.h>
#include <sys/stat.h>

#include <gmock/gmock.h>

#include "testing/BothWorlds.h"

namespace platform {
namespace {

struct FilesTest : InBothWorlds {
  std::string textIn(const Path& path) { return std::string{asText(files.read(path).value())}; }

  Files& files = Files::current();
  const Path file = root / "a/b/file";
};
INSTANTIATE_TEST_SUITE_P(, FilesTest, testing::Bool(), worldName);

TEST_P(FilesTest, WritesListsRenamesAndRemoves) {
  EXPECT_FALSE(files.read(file));
  EXPECT_TRUE(files.list(file.parent_path()).empty());

  files.replace(file, asBytes("a longer text"));
  // This text is shorter than the one before, so any rest of the old content would show up in the
  // size: "one" and " two" make 7 bytes.
  files.replace(file, asBytes("one"), Files::privateFile);
  files.append(file, asBytes(" two"));
  files.append(root / "a/b/empty", {});
  EXPECT_EQ(textIn(file), "one two");
  EXPECT_EQ(textIn(root / "a/b/empty"), "");
  EXPECT_EQ(files.status(file)->mode, 0600);
  EXPECT_EQ(files.status(file)->size, 7);
  EXPECT_EQ(files.canonical(root / "a/../a/b/."), file.parent_path());
  EXPECT_EQ(files.list(file.parent_path()), (std::vector<std::string>{"empty", "file"}));

  // The target exists already, and renaming has to take its place instead of failing.
  files.rename(file, root / "a/b/empty");
  EXPECT_EQ(textIn(root / "a/b/empty"), "one two");
  EXPECT_EQ(files.list(file.parent_path()), std::vector<std::string>{"empty"});

  files.remove(root / "a/b/empty");
  // Removing what is already gone is no error.
  files.remove(root / "a/b/empty");
  EXPECT_FALSE(files.status(root / "a/b/empty"));
}

TEST_P(FilesTest, CreatesOnlyWhatIsNotThereAndFollowsNoLink) {
  // Unlike `replace`, `create` makes no directories, so it fails until the parent is there.
  EXPECT_THROW(files.create(file, {}), FileError);
  files.makeDirectories(file.parent_path());
  files.create(file, asBytes("first"));
  EXPECT_THROW(files.create(file, asBytes("second")), FileError);
  EXPECT_EQ(textIn(file), "first");
  EXPECT_EQ(files.status(file)->mode, 0600);

  if (simulation) return;
  // The link points to nothing. An open that followed it would create `victim`, which the last
  // check rules out.
  std::filesystem::create_symlink(root / "victim", root / "link");
  EXPECT_THROW(files.create(root / "link", {}), FileError);
  EXPECT_FALSE(files.status(root / "victim"));
}

TEST_P(FilesTest, ANamedPipeInAFilesPlaceMakesNobodyWait) {
  if (simulation) GTEST_SKIP() << "Simulated machines have no pipes";
  const auto pipe = root / "pipe";
  ASSERT_EQ(mkfifo(pipe.c_str(), Files::privateFile), 0);
  // Without waiting, a pipe can be opened for reading though nobody writes to it, so the lock
  // succeeds. Opening it for writing fails while it has no reader, and `read` refuses whatever is
  // not a regular file.
  EXPECT_TRUE(files.lock(pipe));
  EXPECT_THROW(files.append(pipe, asBytes("text")), FileError);
  EXPECT_THROW(files.read(pipe), FileError);
}

TEST_P(FilesTest, FailuresThrowAndLeaveNothingBehind) {
  files.replace(file, {});
  EXPECT_THROW(files.read(root / "a"), FileError);
  EXPECT_THROW(files.replace(file / "below", {}), FileError);
  EXPECT_THROW(files.replace(root / "a/b", {}), FileError);
  EXPECT_THROW(files.canonical(root / "missing"), FileError);
  EXPECT_THROW(files.rename(root / "missing", file), FileError);
  // On the host, the failed replacement of `a/b` had already written a draft into `a`, which must
  // be gone again.
  EXPECT_EQ(files.list(root / "a"), std::vector<std::string>{"b"});

  if (simulation) return;
  // The size is checked before any content is read, so one byte above the limit is enough.
  std::filesystem::resize_file(file, Files::largestFile + 1);
  EXPECT_THAT([&] { files.read(file); }, testing::ThrowsMessage<FileError>(testing::EndsWith("File too large")));
}

TEST_P(FilesTest, ALockIsFreeAgainWhenItsHolderDies) {
  Process holder{machine, identityOf("/bin/holder")};
  holder.keep(files.lock(file));

  CallCounter locked;
  // `lock` blocks its thread, so it runs on another queue while this thread goes on to end the
  // holder.
  SerialQueue{"waiter"}.async([&, signal = locked.handler()] {
    const auto lock = files.lock(file);
    signal();
  });
  EXPECT_FALSE(locked.reaches(1, 20ms));
  holder.kill();
  EXPECT_TRUE(locked.reaches(1));
}

TEST_P(FilesTest, AWatchSeesItsOwnFileUntilItIsReleased) {
  const SerialQueue queue{"watcher"};
  CallCounter changes;
  CallCounter otherChanges;
  auto watch = files.watch(file, queue, changes.handler());
  // Both files lie in one directory, so only the file name tells their changes apart.
  const auto otherWatch = files.watch(root / "a/b/other", queue, otherChanges.handler());

  files.replace(file, {});
  EXPECT_TRUE(changes.reaches(1));
  files.remove(file);
  EXPECT_TRUE(changes.reaches(2));
  // Both handlers run on one serial queue, so a wrong call from the first change would have run
  // before the second call was counted. No waiting is needed.
  EXPECT_FALSE(otherChanges.reaches(1, 0s));

  // The handler cannot run while this task occupies its queue. When the queue is free again the
  // token is gone, and the change must reach nobody.
  queue.runAndWait([&] {
    files.replace(file, {});
    watch.reset();
  });
  files.append(root / "a/b/other", {});
  EXPECT_TRUE(otherChanges.reaches(1));
  EXPECT_FALSE(changes.reaches(3, 0s));
}

TEST_P(FilesTest, AWatchWaitsForADirectoryThatItMayNotMake) {
  if (World::current().isSimulated()) GTEST_SKIP() << "Simulated files refuse nobody";
  using std::filesystem::perms;
  constexpr uid_t nobody = 65534;
  const SerialQueue queue{"watcher"};
  CallCounter changes;

  // The first watch starts the watching thread, which would inherit the lost rights below.
  const auto firstWatch = files.watch(root / "other", queue, [] {});
  std::filesystem::permissions(root, perms{0555});
  const uid_t self = setfsuid(nobody);  // This takes root's rights away, and does nothing for other users.
  const auto watch = files.watch(file, queue, changes.handler());
  // The rights must be back before the next line, which may change the mode of `root` only as its
  // owner or as root.
  setfsuid(self);
  std::filesystem::permissions(root, perms::owner_all);
  // This proves that the watch was added while its directory was missing.
  ASSERT_FALSE(files.status(root / "a"));

  files.replace(file, {});
  EXPECT_TRUE(changes.reaches(1));
}

TEST_P(FilesTest, AWatchOutlivesTheRemovalOfItsDirectory) {
  const SerialQueue queue{"watcher"};
  CallCounter changes;
  const auto watch = files.watch(file, queue, changes.handler());
  files.replace(file, {});
  EXPECT_TRUE(changes.reaches(1));

  // The order is the file, then `a/b`, then `a`, because a directory must be empty to be removed.
  for (auto path = file; path != root; path = path.parent_path()) files.remove(path);
  EXPECT_TRUE(changes.reaches(2));
  files.replace(file, {});
  EXPECT_TRUE(changes.reaches(3));
}

TEST(MemoryFiles, BelongToTheMachineAndTakeNothingFromTheDead) {
  Simulation simulation;
  {
    Process writer{Machine::current(), {"/bin/writer"}};
    writer.run([] { Files::current().replace("/kept", {}); });
    // A shared pointer calls its deleter even when it holds null. This one runs as the process
    // ends, and its removal must have no effect.
    writer.keep({nullptr, [](void*) { Files::current().remove("/kept"); }});
  }
  EXPECT_TRUE(Files::current().read("/kept"));

  Machine other{simulation, "other"};
  EXPECT_FALSE(Process(other, {"/bin/reader"}).run([] { return Files::current().read("/kept"); }));
}

}  // namespace
}  // namespace platform
