/*
 * Tries the sandbox on the real kernel: forbidden paths must fail, allowed ones must work, and
 * `isSandboxed` must agree. Tests that may confine themselves run in a forked child, whose exit
 * status carries the verdict to the parent. The last test stays in the parent, because one of its
 * profiles is refused and the other confines nothing.
 */
#include "platform/sandbox/Sandbox.h"

#include "platform/crypto/P256.h"
#include "platform/log/Log.h"
#include "platform/notices/Notices.h"
#include "platform/sandbox/UserDirectories.h"
#include "platform/system/Setting.h"
#include "platform/text/Unicode.h"
#include "testing/BothWorlds.h"

namespace platform {
namespace {

struct SandboxTest : testing::Test, TestMachine {
  SandboxTest() : TestMachine{/*isSimulated=*/false} {}

  // Evaluating the arguments creates both user directories, so they exist before the rules for
  // them are made.
  std::optional<std::string> enter() const {
    return enterSandbox("program", {home, userTemporaryDirectory("program"), userCacheDirectory("program")});
  }

  /// Since a sandbox cannot be left.
  static void inChild(const std::function<void()>& expectations) {
    // The parent's test framework cannot see a skip in the child, so it travels as a status of its
    // own, apart from 0 for success and 1 for failure.
    constexpr int skipped = 77;
    const auto child = fork();
    if (child == 0) {
      expectations();
      // `_exit` does not flush stdio, so the child's failure messages could be lost without this.
      std::fflush(stdout);
      _exit(HasFailure() ? 1 : IsSkipped() ? skipped : 0);
    }
    int status = -1;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == skipped) GTEST_SKIP();
    // A child killed by a signal also fails here, since its status is not 0 either.
    EXPECT_EQ(status, 0);
  }

  Files& files = Files::current();
  const Path home = root / "home";
  const Path profile = configurationDirectory() / "sandbox/program.json";
};

TEST_F(SandboxTest, TheKernelRefusesWhatTheProfileDoesNotAllow) {
  files.replace(home / "private", {});
  files.replace(home / "shown", {});
  // "/missing" checks that a rule for a path that does not exist does not keep the process from
  // entering.
  writeConfigurationFile(profile, {{"Read", Array{"$HOME/shown", "/missing"}}});
  inChild([&] {
    EXPECT_FALSE(isSandboxed());
    const auto failure = enter();
    if (failure && (failure->starts_with("Landlock is not available") || failure->starts_with("Other threads"))) {
      // An old kernel, or a sanitizer with a thread of its own.
      EXPECT_FALSE(isSandboxed());
      GTEST_SKIP() << *failure;
    }
    ASSERT_EQ(failure, std::nullopt);
    EXPECT_TRUE(isSandboxed());
    // Work on a queue made after entering must be confined as well.
    EXPECT_THROW(SerialQueue{"later"}.runAndWait([&] { files.read(home / "private"); }), FileError);
    // "$HOME/shown" is listed under "Read" only, so appending must fail while the read below
    // succeeds.
    EXPECT_THROW(files.append(home / "shown", {}), FileError);
    EXPECT_THROW(files.replace(profile, {}), FileError);

    EXPECT_TRUE(files.read(home / "shown"));
    EXPECT_NO_THROW(files.replace(stateDirectory() / "new/file", {}));
    // The conversion and the signature use libraries that may load files on first use, which must
    // still work when confined. The byte 0xC4 is "Ä" in code page 1252.
    EXPECT_EQ(lowercased(fromCodePage1252(asBytes("\xC4"))), "ä");
    crypto::P256PrivateKey::generate().sign({});
    CallCounter calls;
    const NoticeObserver observer{"name", SerialQueue{"observer"}, calls.handler()};
    postNotice("name");
    EXPECT_TRUE(calls.reaches(1));
  });
}

TEST_F(SandboxTest, ItDoesNotPretendWhileAThreadWouldStayFree) {
  inChild([&] {
    const SerialQueue early{"early"};
    EXPECT_EQ(enter(), "Other threads may be running");
    EXPECT_FALSE(isSandboxed());
  });
}

TEST_F(SandboxTest, OnlyATrustedProfileRunsUnconfinedAndTheLogSaysSo) {
  const LogCapture log;
  // Mode 0666 lets everyone write the profile, which costs it its trust: `enter` then returns a
  // reason, and the same rule has no effect.
  files.replace(profile, asBytes(R"({"Unconfined": true})"), 0666);
  EXPECT_TRUE(enter());
  EXPECT_FALSE(isSandboxed());

  writeConfigurationFile(profile, {{"Unconfined", true}});
  EXPECT_EQ(enter(), std::nullopt);
  EXPECT_TRUE(isSandboxed());
  EXPECT_EQ(log.entries().back().level, LogLevel::error);
  EXPECT_TRUE(log.contains("UNCONFINED"));
}

}  // namespace
}  // namespace platform
