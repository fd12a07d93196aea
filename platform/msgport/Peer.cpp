#include "platform/msgport/Peer.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <climits>
#include <csignal>

#include <fmt/format.h>

#include "platform/files/Descriptor.h"
#include "platform/queue/Process.h"

namespace platform::msgport {
namespace {

using Path = std::array<char, PATH_MAX>;

/// Allocates nothing, so a child may call it after `fork`.
std::size_t readExecutable(int processID, Path& path) {
  std::array<char, 32> link{};
  fmt::format_to_n(link.data(), link.size() - 1, "/proc/{}/exe", processID);
  return std::max<ssize_t>(readlink(link.data(), path.data(), path.size() - 1), 0);
}

/// Answers each process identifier with a path and its closing zero, until the parent is gone.
[[noreturn]] void answerQuestions(int socket) {
  std::signal(SIGINT, SIG_IGN);  // meant for the parent, which may want answers while it shuts down
  std::signal(SIGTERM, SIG_IGN);
  dup2(socket, STDIN_FILENO);
  closefrom(STDOUT_FILENO);
  for (int processID = 0; recv(STDIN_FILENO, &processID, sizeof processID, 0) == sizeof processID;) {
    Path path{};
    send(STDIN_FILENO, path.data(), readExecutable(processID, path) + 1, MSG_NOSIGNAL);
  }
  _exit(0);
}

/// Looks programs up: through the child once there is one, by itself until then.
class Lookout {
 public:
  void startChild() {
    std::array<int, 2> ends{};
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends.data()) != 0) return;
    Descriptor ours{ends[0]};
    const Descriptor theirs{ends[1]};
    const auto child = fork();
    if (child == 0) answerQuestions(theirs.get());
    if (child > 0) child_ = std::move(ours);
  }

  std::string executableOf(int processID) {
    Path path{};
    if (!child_) return {path.data(), readExecutable(processID, path)};
    const std::lock_guard lock{mutex_};
    if (TEMP_FAILURE_RETRY(send(child_.get(), &processID, sizeof processID, MSG_NOSIGNAL)) < 0) return {};
    if (TEMP_FAILURE_RETRY(recv(child_.get(), path.data(), path.size(), 0)) < 0) return {};
    return path.data();
  }

 private:
  std::mutex mutex_;
  Descriptor child_;
};

}  // namespace

std::string Peer::description() const {
  return fmt::format("process {} ({}, user {})", processID, executable.empty() ? "program unknown" : executable,
                     userID);
}

void prepareForSandbox() {
  if (!World::current().isSimulated()) Process::current().the<Lookout>().startChild();
}

std::string executableOfHostProcess(int processID) { return Process::current().the<Lookout>().executableOf(processID); }

}  // namespace platform::msgport
