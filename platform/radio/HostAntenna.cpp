/*
 * Carries frames between the radios of one host as datagrams on local sockets. The constructor
 * binds a socket in a shared directory and watches it on the queue; receive parses what arrives
 * and hands it to the receiver. transmit does not use that socket but sends a copy to the other
 * socket files in the directory, so a radio that failed to bind can still send.
 */
#include "platform/radio/HostAntenna.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"
#include "platform/queue/Random.h"
#include "platform/radio/Log.h"
#include "platform/system/Directories.h"

namespace platform::radio {
namespace {

constexpr std::string_view extension = ".radio";

Path newSocketPath() {
  const auto named = Process::current().environment("MORVANE_AIR").value_or("");
  const auto directory = named.empty() ? runtimeDirectory() / "air" : Path{named};
  return directory / fmt::format("{:08x}{}", randomInFullRange<std::uint32_t>(), extension);
}

Descriptor newSocket() { return Descriptor{socket(AF_UNIX, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)}; }

/// Calls `use(address, size)` for the socket at `path`, and gives 0 or the error number.
template <class F>
std::int32_t withAddress(const Path& path, F use) {
  sockaddr_un address{.sun_family = AF_UNIX};
  // A path that does not fit must fail here, as a shortened one would name another file.
  if (setFixedFieldText(address.sun_path, path.native()) < path.native().size()) return errors::nameTooLong;
  return use(reinterpret_cast<const sockaddr*>(&address), socklen_t{sizeof address}) < 0 ? errorFromHost(errno) : 0;
}

}  // namespace

HostAntenna::HostAntenna(const SerialQueue& queue, Receiver receiver)
    : receiver_{std::move(receiver)}, path_{newSocketPath()}, socket_{newSocket()}, buffer_(Frame::largestDatagram) {
  try {
    Files::current().makeDirectories(path_.parent_path());
    const auto failure = withAddress(path_, [&](auto... address) { return bind(socket_.get(), address...); });
    if (failure != 0) throw FileError{failure, path_};
    source_ = {socket_.get(), DescriptorSource::Direction::read, queue, [this] { receive(); }};
  } catch (const std::runtime_error& error) {
    logger.logError("The radio will hear no other: {}", error.what());
  }
}

HostAntenna::~HostAntenna() {
  // source_ is set only after a successful bind, so the file at path_ is this radio's own.
  if (source_) unlink(path_.c_str());
}

void HostAntenna::transmit(Frame frame) {
  const auto datagram = frame.datagram();
  // What a stopped radio leaves unread counts against the socket that sent it, which would soon reach nobody.
  const auto sender = newSocket();
  const auto send = [&](auto... address) {
    return sendto(sender.get(), datagram.data(), datagram.size(), MSG_NOSIGNAL, address...);
  };
  std::error_code ignored;
  // A missing directory gives an empty loop, not an exception.
  for (std::filesystem::directory_iterator entry{path_.parent_path(), ignored}, end; entry != end;
       entry.increment(ignored)) {
    if (entry->path() == path_ || entry->path().extension() != extension || !entry->is_socket(ignored)) continue;
    // A refusal means that no socket is bound to the file any more. Other failures, such as a full
    // receiver, only lose this frame for that radio.
    const bool isLeftBehind = withAddress(entry->path(), send) == errors::connectionRefused;
    if (isLeftBehind) unlink(entry->path().c_str());
  }
}

void HostAntenna::receive() {
  const auto size = recv(socket_.get(), buffer_.data(), buffer_.size(), 0);
  if (size <= 0) return;
  if (const auto frame = Frame::fromDatagram(ByteView{buffer_}.first(size))) receiver_(*frame);
}

}  // namespace platform::radio
