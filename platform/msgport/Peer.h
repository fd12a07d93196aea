#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/files/Files.h"

namespace platform::msgport {

/// The process at the other end of a connection, as the kernel names it. Nothing here comes from the peer itself.
struct Peer {
  int processID = 0;
  std::uint32_t userID = 0;
  std::uint32_t groupID = 0;
  std::string executable;  ///< The path is empty if the look-up failed. Only a listener looks it up.
  /// The file that the peer executes. Whenever a listener on the host knows `executable`, it knows this too.
  std::optional<FileIdentity> executableFile;

  std::string description() const;  ///< "process 812 (/usr/bin/chat, user 1000)"
};

/// A sandboxed process cannot see which program another process runs. A process that listens therefore calls this on
/// its main thread before it has any queue. It leaves a helper child outside the sandbox, which answers only the two
/// questions below and ends with its parent.
void prepareForSandbox();

// A look-up that a file system does not let end is given up after 2 s, and that file is not looked up again until the
// file system answers. If the helper child is gone or does not answer, no client could ever be admitted again, so the
// process logs that and exits with status 1.

/// Fills in the program of a peer on the host, if it can be found out.
void identifyProgram(Peer& peer);
/// Returns none if there is no such file. Throws `FileError`.
std::optional<FileIdentity> identifyFile(const Path& path);

}  // namespace platform::msgport
