#pragma once

#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <functional>

#include <benchmark/benchmark.h>

#include "platform/base/Bytes.h"

namespace platform {

/// Another process, which shares a bare socket with this one, for as long as this lives.
class Child {
 public:
  explicit Child(const std::function<void(int socket)>& main) {
    socketpair(AF_UNIX, SOCK_STREAM, 0, sockets_.data());
    processID_ = fork();
    if (processID_ != 0) return;
    main(sockets_[1]);
    _exit(0);
  }

  ~Child() {
    kill(processID_, SIGKILL);
    waitpid(processID_, nullptr, 0);
    for (const int socket : sockets_) close(socket);
  }

  int socket() const { return sockets_[0]; }

 private:
  std::array<int, 2> sockets_{};
  int processID_ = 0;
};

/// The baseline for calls between processes: `state.range()` bytes go there and back.
inline void bareSocket(benchmark::State& state) {
  ByteString bytes(state.range());
  const Child server{[&](int socket) {
    while (recv(socket, bytes.data(), bytes.size(), MSG_WAITALL) > 0) send(socket, bytes.data(), bytes.size(), 0);
  }};
  for (auto _ : state) {
    send(server.socket(), bytes.data(), bytes.size(), 0);
    recv(server.socket(), bytes.data(), bytes.size(), MSG_WAITALL);
  }
}

}  // namespace platform
