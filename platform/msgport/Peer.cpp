#include "platform/msgport/Peer.h"

#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <climits>
#include <csignal>

#include "platform/files/Descriptor.h"
#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"

namespace platform::msgport {
namespace {

constexpr LogHandle peerLogger{"morvanesys.msgport", "peer"};

struct Program {
  FileIdentity file;
  std::array<char, PATH_MAX> path{};  ///< It is empty if the look-up failed.
};

/// This function allocates nothing, so a child may call it after `fork`.
Program programOf(int processID) {
  std::array<char, 32> link{};
  fmt::format_to_n(link.data(), link.size() - 1, "/proc/{}/exe", processID);
  // `stat` follows the link to the executed file itself, even if its path means another file in our mount namespace.
  struct stat about {};
  if (stat(link.data(), &about) != 0) return {};
  Program program{{about.st_dev, about.st_ino}};
  return readlink(link.data(), program.path.data(), program.path.size() - 1) > 0 ? program : Program{};
}

/// The helper child answers each process identifier with a `Program`, until its parent is gone.
[[noreturn]] void answerQuestions(int socket) {
  std::signal(SIGINT, SIG_IGN);  // These signals are meant for the parent, which may need answers while it shuts down.
  std::signal(SIGTERM, SIG_IGN);
  prctl(PR_SET_PDEATHSIG, SIGKILL);  // A stopped child would not notice that its socket has closed.
  dup2(socket, STDIN_FILENO);
  closefrom(STDOUT_FILENO);
  for (int processID = 0; recv(STDIN_FILENO, &processID, sizeof processID, 0) == sizeof processID;) {
    const auto program = programOf(processID);
    send(STDIN_FILENO, &program, sizeof program, MSG_NOSIGNAL);
  }
  _exit(0);
}

/// Finds out which program a process runs: through the helper child if there is one, otherwise directly.
class ProgramFinder {
 public:
  void startChild() {
    std::array<int, 2> ends{};
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends.data()) != 0) giveUp("cannot be started");
    child_ = Descriptor{ends[0]};
    const Descriptor theirs{ends[1]};
    constexpr timeval longestWait{.tv_sec = 3};
    setsockopt(child_.get(), SOL_SOCKET, SO_RCVTIMEO, &longestWait, sizeof longestWait);
    const auto child = fork();
    if (child < 0) giveUp("cannot be started");
    if (child == 0) {
      child_ = Descriptor{};
      answerQuestions(theirs.get());
    }
  }

  Program find(int processID) {
    if (!child_) return programOf(processID);
    const std::lock_guard lock{mutex_};
    if (TEMP_FAILURE_RETRY(send(child_.get(), &processID, sizeof processID, MSG_NOSIGNAL)) < 0) giveUp("is gone");
    Program program;
    const auto count = TEMP_FAILURE_RETRY(recv(child_.get(), &program, sizeof program, 0));
    if (count != sizeof program) giveUp(count < 0 && errno == EAGAIN ? "does not answer" : "is gone");
    return program;
  }

 private:
  [[noreturn]] static void giveUp(std::string_view trouble) {
    peerLogger.logFault("Exiting: the helper process that identifies clients {}", trouble);
    Process::current().exit(1);
  }

  std::mutex mutex_;
  Descriptor child_;
};

}  // namespace

std::string Peer::description() const {
  return fmt::format("process {} ({}, user {})", processID, executable.empty() ? "program unknown" : executable,
                     userID);
}

void prepareForSandbox() {
  if (!World::current().isSimulated()) Process::current().the<ProgramFinder>().startChild();
}

void identifyProgram(Peer& peer) {
  const auto program = Process::current().the<ProgramFinder>().find(peer.processID);
  peer.executable = program.path.data();
  if (!peer.executable.empty()) peer.executableFile = program.file;
}

}  // namespace platform::msgport
