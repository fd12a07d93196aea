#pragma once

#include <cstdint>
#include <string>

namespace platform::msgport {

/// The process at the other end of a connection, as the kernel names it. Nothing here comes from the peer itself.
struct Peer {
  int processID = 0;
  std::uint32_t userID = 0;
  std::uint32_t groupID = 0;
  std::string executable;  ///< Empty when this process may not know it. Only a listener's side asks.

  std::string description() const;  ///< "process 812 (/usr/bin/chat, user 1000)"
};

/// A sandboxed process cannot see which program another process runs. One that listens calls this first, before it
/// has any queue: it leaves a child outside the sandbox that answers just that question and ends with its parent.
void prepareForSandbox();

/// The absolute path of the program that a process of the host runs, or nothing.
std::string executableOfHostProcess(int processID);

}  // namespace platform::msgport
