#include "standins/radio/Air/HostAntenna.h"

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"
#include "platform/queue/Random.h"
#include "platform/system/Directories.h"
#include "standins/radio/Base/Log.h"

namespace standins::radio {
namespace {

constexpr std::string_view extension = ".radio";

Path newSocketPath() {
  const auto named = Process::current().environment("MORVANE_AIR").value_or("");
  const auto directory = named.empty() ? runtimeDirectory() / "air" : Path{named};
  return directory / fmt::format("{:08x}{}", randomInFullRange<std::uint32_t>(), extension);
}

Descriptor newSocket() { return Descriptor{socket(AF_UNIX, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)}; }

/// Calls `use(address, size)` for the socket at `path`, and returns 0 or the error number.
template <class F>
std::int32_t withAddress(const Path& path, F use) {
  sockaddr_un address{.sun_family = AF_UNIX};
  if (setFixedFieldText(address.sun_path, path.native()) < path.native().size()) return errors::nameTooLong;
  return use(reinterpret_cast<const sockaddr*>(&address), socklen_t{sizeof address}) < 0 ? errorFromHost(errno) : 0;
}

/// Gives the socket the group and the write permissions of its directory, where the umask would shut other users out.
void shareLikeDirectory(const Path& socket) {
  struct stat directory {};
  if (stat(socket.parent_path().c_str(), &directory) != 0) throw FileError{errorFromHost(errno), socket.parent_path()};
  const bool hasItsGroup = chown(socket.c_str(), static_cast<uid_t>(-1), directory.st_gid) == 0;
  const mode_t writers = directory.st_mode & ((hasItsGroup ? S_IWGRP : 0) | S_IWOTH);
  const mode_t mode = S_IRUSR | S_IWUSR | writers | ((writers & S_IWOTH) != 0 ? S_IWGRP : 0);
  if (chmod(socket.c_str(), mode) != 0) throw FileError{errorFromHost(errno), socket};
}

}  // namespace

HostAntenna::HostAntenna(const SerialQueue& queue, Receiver receiver)
    : receiver_{std::move(receiver)}, path_{newSocketPath()}, socket_{newSocket()}, buffer_(Frame::largestDatagram) {
  try {
    Files::current().makeDirectories(path_.parent_path());
    const auto failure = withAddress(path_, [&](auto... address) { return bind(socket_.get(), address...); });
    if (failure != 0) throw FileError{failure, path_};
    shareLikeDirectory(path_);
    source_ = {socket_.get(), DescriptorSource::Direction::read, queue, [this] { receive(); }};
  } catch (const std::runtime_error& error) {
    logger.logError(
        "The radio will hear no other. It must be able to write to its air folder, and its sandbox "
        "profile must allow that: {}",
        error.what());
  }
}

HostAntenna::~HostAntenna() {
  if (source_) unlink(path_.c_str());
}

void HostAntenna::transmit(Frame frame) {
  const auto datagram = frame.datagram();
  // Unread datagrams count against the socket that sent them. With one lasting socket, a single stopped radio would
  // soon keep this one from reaching anybody.
  const auto sender = newSocket();
  const auto send = [&](auto... address) {
    return sendto(sender.get(), datagram.data(), datagram.size(), MSG_NOSIGNAL, address...);
  };
  std::error_code unlisted, ignored;
  for (std::filesystem::directory_iterator entry{path_.parent_path(), unlisted}, end; entry != end;
       entry.increment(unlisted)) {
    const auto& other = entry->path();
    if (other == path_ || other.extension() != extension || !entry->is_socket(ignored)) continue;
    const auto failure = withAddress(other, send);
    if (failure == errors::connectionRefused) {
      unlink(other.c_str());  // A radio that has died has left it behind.
    } else if (failure == errors::wouldBlock) {
      drops_.countDrop();
    } else if (failure != 0 && failure != errors::noSuchEntry) {
      logger.logError("The radio at {} cannot hear this one: {}", other.string(), errorText(failure));
    }
  }
  if (unlisted) {
    logger.logError("No other radio can hear this one: {}: {}", path_.parent_path().string(), unlisted.message());
  }
}

void HostAntenna::receive() {
  const auto size = recv(socket_.get(), buffer_.data(), buffer_.size(), 0);
  if (size <= 0) return;
  if (const auto frame = Frame::fromDatagram(ByteView{buffer_}.first(size))) receiver_(*frame);
}

}  // namespace standins::radio
