#pragma once

#include "platform/files/Files.h"

/// These are the directories of the system's files. The variable MORVANE_ROOT moves all of them below one directory, so
/// that several "machines" can run on one host, and without root.
namespace platform {

Path configurationDirectory();  ///< /etc/morvanesys: what an administrator edits.
Path stateDirectory();          ///< /var/lib/morvanesys: what programs keep across restarts.
Path runtimeDirectory();        ///< /run/morvanesys: sockets, locks, notices.

/// A program that runs once for each user calls this first. Its `stateDirectory()` is then the user's,
/// $XDG_STATE_HOME/morvanesys, and with it its settings, credentials and spools. The other directories stay the
/// machine's. A program whose directory cannot be made runs without storing anything.
void useUserDirectories();
Path machineStateDirectory();  ///< /var/lib/morvanesys, also after `useUserDirectories()`.
Path lockDirectory();          ///< The runtime directory of the machine, or after `useUserDirectories()` of the user.
/// /run/user/<userID>/morvanesys, or for this process's own user $XDG_RUNTIME_DIR/morvanesys: that user's sockets.
Path userRuntimeDirectory(std::uint32_t userID);
/// The home of this process's user. Below MORVANE_ROOT and in a simulation it is /home/<userID>, and the variables of
/// XDG are ignored.
Path homeDirectory();

/// Read-only data that is installed with the programs: share/morvane of this installation, or of MORVANE_ROOT's /usr.
Path resourceDirectory();
/// The folder from which the platform library was loaded. MORVANE_ROOT does not move it.
Path libraryDirectory();
Path managedProfileDirectory();  ///< /etc/morvane/managed: the profiles that device management writes.

/// Tells whether only root and this process's own user can have written the file: one of them owns it and its
/// directory, and others can write neither. A missing file is not trusted.
bool isTrustedFile(const Path& path);

}  // namespace platform
