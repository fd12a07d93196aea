#pragma once

#include "platform/files/Files.h"

/// Where the system keeps its files. The variable MORVANE_ROOT moves all of them below one directory, so that several
/// "machines" run on one host, and without root.
namespace platform {

Path configurationDirectory();  ///< /etc/morvanesys: what an administrator edits.
Path stateDirectory();          ///< /var/lib/morvanesys: what programs keep across restarts.
Path runtimeDirectory();        ///< /run/morvanesys: sockets, locks, notices.
Path resourceDirectory();       ///< /usr/share/morvane: read-only data that is installed with the programs.

/// Whether nobody but root and this process's own user can have written the file: one of them owns it and its
/// directory, and neither is writable by others. False when it is missing.
bool isTrustedFile(const Path& path);

}  // namespace platform
