#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include <gtest/gtest.h>

#include "platform/queue/Condition.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Directories.h"

namespace platform {

/// Makes the test a process of a machine of its own, simulated or on the host. Its files lie below `root`, which on
/// the host is a temporary directory.
class TestMachine {
 public:
  explicit TestMachine(bool isSimulated)
      : simulation{isSimulated ? std::make_unique<Simulation>() : nullptr},
        root{isSimulated ? Path{"/test"} : temporaryDirectory()} {}

  ~TestMachine() {
    process.kill();
    if (!simulation) std::filesystem::remove_all(root);
  }

  Process::Identity identityOf(std::string executable) const {
    return {std::move(executable), geteuid(), getegid(), 0, {{"MORVANE_ROOT", root}}};
  }

  const std::unique_ptr<Simulation> simulation;
  const Path root;
  Machine machine{World::current(), "testbox"};
  Process process{machine, identityOf("/bin/tester")};

 private:
  static Path temporaryDirectory() {
    std::string pattern = std::filesystem::temp_directory_path() / "morvane-XXXXXX";
    return std::filesystem::canonical(mkdtemp(pattern.data()));
  }

  const Process::Scope scope_{process};
};

/// `INSTANTIATE_TEST_SUITE_P(, Suite, testing::Bool(), worldName)` runs its tests simulated and on the host.
struct InBothWorlds : testing::TestWithParam<bool>, TestMachine {
  InBothWorlds() : TestMachine{GetParam()} {}
};

inline std::string worldName(const testing::TestParamInfo<bool>& info) { return info.param ? "simulated" : "host"; }

/// Counts the calls of its handlers, on whichever queue they come.
class CallCounter {
 public:
  Task handler() {
    return [this] {
      const std::lock_guard lock{mutex_};
      ++count_;
      changed_.notifyAll();
    };
  }

  /// Returns false if there have not been that many calls within `limit`.
  bool reaches(int count, TimeInterval limit = 20s) {
    std::unique_lock lock{mutex_};
    return changed_.waitUntil(lock, now() + limit, [&] { return count_ >= count; });
  }

 private:
  std::mutex mutex_;
  Condition changed_;
  int count_ = 0;
};

/// Lets a child process call `write(1)`, `write(2)`, ... and kills it in the middle of that, again and again.
/// `readVersion` checks what is stored, both while the child writes and after its death, and returns which write it
/// came from.
template <class Write, class Read>
void killWritersAtWork(Write write, Read readVersion) {
  write(0);
  for (int round = 0; round < 20 && !testing::Test::HasFailure(); ++round) {
    const int before = readVersion();
    const auto child = fork();
    ASSERT_GE(child, 0);
    if (child == 0) {
      for (int version = before + 1;; ++version) write(version);
    }

    const auto deadline = now() + 20s;
    while (readVersion() == before && now() < deadline) continue;
    const auto moment = now() + 100us * round;
    while (now() < moment) continue;
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    EXPECT_GT(readVersion(), before);
  }
}

}  // namespace platform
