#pragma once

#include <fcntl.h>
#include <sched.h>

#include <cstdio>
#include <memory>

#include "platform/errors/HostCall.h"
#include "platform/files/Descriptor.h"

namespace platform {

/// A network namespace of the test's own. Sockets and devices that are made inside `run` stay in it.
class NetworkNamespace {
 public:
  /// Tells whether this process may make namespaces, and TAP devices in them.
  static bool offersTapDevices() { return std::system("unshare --net ip tuntap add probe mode tap 2>/dev/null") == 0; }

  NetworkNamespace() {
    const Return back;
    checked(unshare(CLONE_NEWNET), "unshare");
    namespace_ = ofThisThread();
  }

  /// Runs `work` with the calling thread inside the namespace.
  template <class F>
  auto run(F work) const {
    const Return back;
    checked(setns(namespace_.get(), CLONE_NEWNET), "setns");
    return work();
  }

  /// Returns what a shell command prints inside the namespace.
  std::string outputOf(const std::string& command) const {
    const std::unique_ptr<FILE, int (*)(FILE*)> pipe{run([&] { return popen(command.c_str(), "r"); }), pclose};
    std::string output;
    for (int next; (next = std::fgetc(pipe.get())) != EOF;) output += static_cast<char>(next);
    return output;
  }

 private:
  static Descriptor ofThisThread() {
    return Descriptor{checked(open("/proc/thread-self/ns/net", O_RDONLY | O_CLOEXEC), "The network namespace")};
  }

  struct Return {
    const Descriptor origin = ofThisThread();
    ~Return() { setns(origin.get(), CLONE_NEWNET); }
  };

  Descriptor namespace_;
};

}  // namespace platform
