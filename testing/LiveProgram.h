#pragma once

#include <fcntl.h>
#include <linux/landlock.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include <csignal>
#include <fstream>

#include "platform/queue/Condition.h"
#include "platform/system/Directories.h"

namespace platform {

/// The daemons and the radio do not start without Landlock.
inline bool hasLandlock() {
  return syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION) >= 0;
}

/// Polls on the host until `holds`. The limit is generous, so that only a fault reaches it on a busy machine.
inline bool eventually(const std::function<bool()>& holds, TimeInterval limit = 60s) {
  for (const auto deadline = now() + limit; !holds(); sleepFor(5ms)) {
    if (now() > deadline) return false;
  }
  return true;
}

/// One of the built programs, running on the host with MORVANE_ROOT set to `root`. Destroying it kills it. The test's
/// target must depend on the program's.
class LiveProgram {
 public:
  LiveProgram(const std::string& name, const Path& root) : logFile_{root / (name + ".log")} {
    std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / ".." / "bin" / name;
    std::string rootVariable = "MORVANE_ROOT=" + root.string(), homeVariable = "HOME=" + root.string();
    std::string sanitizerVariable = "ASAN_OPTIONS=quarantine_size_mb=1";  // Freed memory must not look like growth.
    char* arguments[] = {program.data(), nullptr};
    char* environment[] = {rootVariable.data(), homeVariable.data(), sanitizerVariable.data(), nullptr};

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, logFile_.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    const int failure = posix_spawn(&processID_, program.c_str(), &actions, nullptr, arguments, environment);
    posix_spawn_file_actions_destroy(&actions);
    if (failure != 0) throw std::system_error{failure, std::generic_category(), program};
  }
  LiveProgram(const LiveProgram&) = delete;
  ~LiveProgram() { stop(SIGKILL); }

  void signal(int number) const {
    if (!status_) kill(processID_, number);
  }

  /// Returns when all its threads have stopped. SIGCONT lets it go on.
  void suspend() const {
    signal(SIGSTOP);
    waitpid(processID_, nullptr, WUNTRACED);
  }

  /// Returns the wait status, or none if the program does not end.
  std::optional<int> wait() {
    eventually([&] {
      if (int status = 0; !status_ && waitpid(processID_, &status, WNOHANG) == processID_) status_ = status;
      return status_.has_value();
    });
    return status_;
  }

  std::optional<int> stop(int number) {
    signal(number);
    return wait();
  }

  std::string log() const {
    std::ifstream file{logFile_};
    return {std::istreambuf_iterator<char>{file}, {}};
  }

  std::size_t residentBytes() const {
    std::size_t allPages = 0, residentPages = 0;
    std::ifstream{"/proc/" + std::to_string(processID_) + "/statm"} >> allPages >> residentPages;
    return residentPages * getpagesize();
  }

  /// Counts how often any of its threads has gone to sleep, which each wake-up ends in.
  std::size_t wakeUps() const {
    std::size_t total = 0;
    for (const auto& thread : std::filesystem::directory_iterator{"/proc/" + std::to_string(processID_) + "/task"}) {
      std::ifstream status{thread.path() / "status"};
      for (std::string word; status >> word;) {
        if (std::size_t count = 0; word == "voluntary_ctxt_switches:" && status >> count) total += count;
      }
    }
    return total;
  }

 private:
  const Path logFile_;
  pid_t processID_ = 0;
  std::optional<int> status_;
};

}  // namespace platform
