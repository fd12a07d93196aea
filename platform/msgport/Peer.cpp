#include "platform/msgport/Peer.h"

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <unistd.h>

#include <array>
#include <climits>
#include <csignal>
#include <map>

#include "platform/errors/ErrorNumber.h"
#include "platform/files/Descriptor.h"
#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"

namespace platform::msgport {
namespace {

constexpr LogHandle peerLogger{"morvanesys.msgport", "peer"};

struct Question {
  std::array<char, PATH_MAX> path{};
};

struct Finding {
  int error = 0;  ///< The host's number, or 0 if the path leads to a file.
  FileIdentity file;
  std::array<char, PATH_MAX> linkTarget{};  ///< It is empty if the path itself is no link.
};

/// This function allocates nothing, so a child may call it after `fork`.
Finding examine(const Question& question) {
  const auto* path = question.path.data();
  // What a network or user-space file system still knows by itself will do, because its server may not answer.
  struct statx about{};
  if (statx(AT_FDCWD, path, AT_STATX_DONT_SYNC, STATX_INO, &about) != 0) return {errno};
  Finding finding{0, {makedev(about.stx_dev_major, about.stx_dev_minor), about.stx_ino}};
  std::ignore = readlink(path, finding.linkTarget.data(), finding.linkTarget.size() - 1);
  return finding;
}

/// A child process that answers questions, and ends with its parent.
class Helper {
 public:
  /// The child calls `serve`. An invalid helper is the result if it cannot be started.
  template <class Serve>
  static Helper start(std::chrono::seconds longestAnswer, Serve serve) {
    std::array<int, 2> ends{};
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends.data()) != 0) return {};
    Helper helper{Descriptor{ends[0]}};
    const Descriptor theirs{ends[1]};
    const timeval limit{.tv_sec = longestAnswer.count()};
    setsockopt(ends[0], SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    const auto child = fork();
    if (child < 0) return {};
    if (child > 0) return helper;

    prctl(PR_SET_PDEATHSIG, SIGKILL);  // A stopped child would not notice that its socket has closed.
    dup2(theirs.get(), STDIN_FILENO);
    closefrom(STDOUT_FILENO);
    serve();
    _exit(0);
  }
  Helper() = default;

  explicit operator bool() const { return bool{socket_}; }

  /// Returns none if the child is gone or takes too long. It must not be asked again after that.
  std::optional<Finding> ask(const Question& question) const {
    Finding finding;
    if (TEMP_FAILURE_RETRY(send(socket_.get(), &question, sizeof question, MSG_NOSIGNAL)) < 0) return std::nullopt;
    const auto count = TEMP_FAILURE_RETRY(recv(socket_.get(), &finding, sizeof finding, 0));
    return count == sizeof finding ? std::optional{finding} : std::nullopt;
  }

  /// Tells whether the child has answered after all, or is gone.
  bool isDone() const { return recv(socket_.get(), nullptr, 0, MSG_PEEK | MSG_DONTWAIT) >= 0 || errno != EAGAIN; }

  /// Answers in the child, until the parent has let go of its end.
  static void answerWith(auto answer) {
    for (Question question; recv(STDIN_FILENO, &question, sizeof question, 0) == sizeof question;) {
      const Finding finding = answer(question);
      send(STDIN_FILENO, &finding, sizeof finding, MSG_NOSIGNAL);
    }
  }

 private:
  explicit Helper(Descriptor socket) : socket_{std::move(socket)} {}

  Descriptor socket_;
};

/// Examines files in a child of its own. A process that hangs in a file system may not even be killed, so it is
/// replaced. Until it goes on, its file is not looked at again: each attempt would make all clients wait, and leave a
/// process.
void examineInChild() {
  std::signal(SIGINT, SIG_IGN);  // These signals are meant for the parent, which may need answers while it shuts down.
  std::signal(SIGTERM, SIG_IGN);
  std::signal(SIGCHLD, SIG_IGN);
  Helper examiner;
  std::map<std::string, Helper> hanging;  // The key is the path that the child looks at.
  Helper::answerWith([&](const Question& question) {
    std::erase_if(hanging, [](const auto& entry) { return entry.second.isDone(); });
    if (hanging.contains(question.path.data())) return Finding{ETIMEDOUT};
    if (!examiner) examiner = Helper::start(2s, [] { Helper::answerWith(examine); });
    const auto finding = examiner ? examiner.ask(question) : std::nullopt;
    if (!finding) hanging.emplace(question.path.data(), std::exchange(examiner, {}));
    return finding.value_or(Finding{ETIMEDOUT});
  });
}

/// Looks at files from outside the sandbox if there is a helper child, and otherwise directly.
class FileExaminer {
 public:
  void startHelper() {
    helper_ = Helper::start(5s, examineInChild);
    if (!helper_) giveUp();
  }

  Finding examineFile(std::string_view path) {
    Question question;
    setFixedFieldText(question.path, path);
    if (!helper_) return examine(question);
    const std::lock_guard lock{mutex_};
    const auto finding = helper_.ask(question);
    return finding ? *finding : giveUp();
  }

 private:
  [[noreturn]] static Finding giveUp() {
    peerLogger.logFault("Exiting: the helper process that identifies clients is gone or does not answer");
    Process::current().exit(1);
  }

  std::mutex mutex_;
  Helper helper_;
};

}  // namespace

std::string Peer::description() const {
  return fmt::format("process {} ({}, user {})", processID, executable.empty() ? "program unknown" : executable,
                     userID);
}

void prepareForSandbox() {
  if (!World::current().isSimulated()) Process::current().the<FileExaminer>().startHelper();
}

void identifyProgram(Peer& peer) {
  const auto program = Process::current().the<FileExaminer>().examineFile(fmt::format("/proc/{}/exe", peer.processID));
  peer.executable = program.linkTarget.data();
  if (!peer.executable.empty()) peer.executableFile = program.file;
}

std::optional<FileIdentity> identifyFile(const Path& path) {
  const auto finding = Process::current().the<FileExaminer>().examineFile(path.native());
  if (finding.error == ENOENT) return std::nullopt;
  if (finding.error != 0) throw FileError{errorFromHost(finding.error), path};
  return finding.file;
}

}  // namespace platform::msgport
