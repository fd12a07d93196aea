#pragma once

#include "platform/files/Descriptor.h"
#include "platform/files/Files.h"
#include "standins/radio/Base/Names.h"

// On the host, the air is a folder of local sockets. Whoever may write to the folder may send to the radios in it.
namespace standins::radio {

/// Returns the folder that MORVANE_AIR names, or else "air" in the runtime directory.
Path airFolder();

/// Returns a local socket of this type that never blocks.
Descriptor newAirSocket(int type);
/// Makes the folder if need be, and gives the socket its name there. Throws `FileError`.
void bindInAir(const Descriptor& socket, const Path& path);
/// Gives a socket the group and the write permissions of its directory, where the umask would shut other users out.
/// Throws `FileError`, also if anything but a socket has that name.
void shareLikeDirectory(const Path& path);
/// These two return 0 or one of `errors`.
std::int32_t connectInAir(const Descriptor& socket, const Path& path);
std::int32_t sendInAir(const Descriptor& socket, const Path& path, ByteView datagram);

}  // namespace standins::radio
