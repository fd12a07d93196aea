#include "standins/radio/Air/AirFolder.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

#include <fmt/format.h>

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"

namespace standins::radio {
namespace {

/// Calls `use(address, size)` for the socket at `path`, and returns 0 or the error number.
template <class F>
std::int32_t withAddress(const Path& path, F use) {
  sockaddr_un address{.sun_family = AF_UNIX};
  if (setFixedFieldText(address.sun_path, path.native()) < path.native().size()) return errors::nameTooLong;
  return use(reinterpret_cast<const sockaddr*>(&address), socklen_t{sizeof address}) < 0 ? errorFromHost(errno) : 0;
}

/// Anybody who may write to the folder can put a link there, which a radio that runs as root must not follow. So this
/// holds on to whatever bears the name itself, and `pathOf` leads to nothing else.
Descriptor holdInAir(const Path& path) { return Descriptor{open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC)}; }
Path pathOf(const Descriptor& held) { return fmt::format("/proc/self/fd/{}", held.get()); }

template <class F>
std::int32_t withOthersAddress(const Path& path, F use) {
  const auto socket = holdInAir(path);
  return socket ? withAddress(pathOf(socket), use) : errorFromHost(errno);
}

}  // namespace

Path airFolder() {
  const auto named = Process::current().environment("MORVANE_AIR").value_or("");
  return named.empty() ? runtimeDirectory() / "air" : Path{named};
}

Descriptor newAirSocket(int type) { return Descriptor{socket(AF_UNIX, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)}; }

void bindInAir(const Descriptor& socket, const Path& path) {
  // The chip's lock may be held here. `Files::current` takes the machine's lock, which a radio's start takes first.
  Files::onHost().makeDirectories(path.parent_path());
  const auto failure = withAddress(path, [&](auto... address) { return bind(socket.get(), address...); });
  if (failure != 0) throw FileError{failure, path};
  shareLikeDirectory(path);
}

void shareLikeDirectory(const Path& path) {
  const auto check = [&](int result) {
    if (result != 0) throw FileError{errorFromHost(errno), path};
  };
  const auto file = holdInAir(path);
  struct stat socket{};
  struct stat directory{};
  check(fstat(file.get(), &socket));
  check(stat(path.parent_path().c_str(), &directory));
  if (!S_ISSOCK(socket.st_mode)) throw FileError{errors::noSuchEntry, path};

  const bool hasItsGroup = chown(pathOf(file).c_str(), static_cast<uid_t>(-1), directory.st_gid) == 0;
  const mode_t writers = directory.st_mode & ((hasItsGroup ? S_IWGRP : 0) | S_IWOTH);
  const mode_t mode = S_IRUSR | S_IWUSR | writers | ((writers & S_IWOTH) != 0 ? S_IWGRP : 0);
  check(chmod(pathOf(file).c_str(), mode));
}

std::int32_t connectInAir(const Descriptor& socket, const Path& path) {
  return withOthersAddress(path, [&](auto... address) { return connect(socket.get(), address...); });
}

std::int32_t sendInAir(const Descriptor& socket, const Path& path, ByteView datagram) {
  return withOthersAddress(path, [&](auto... address) {
    return sendto(socket.get(), datagram.data(), datagram.size(), MSG_NOSIGNAL, address...);
  });
}

}  // namespace standins::radio
