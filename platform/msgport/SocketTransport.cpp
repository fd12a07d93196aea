#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include "platform/errors/HostCall.h"
#include "platform/files/Descriptor.h"
#include "platform/msgport/Transport.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"

namespace platform::msgport {
namespace {

constexpr int socketFlags = SOCK_NONBLOCK | SOCK_CLOEXEC;

std::string pathOf(const Endpoint& named) {
  return (named.serviceOwner ? userRuntimeDirectory(*named.serviceOwner) : runtimeDirectory()) / named.name;
}

/// A named service is a file in a runtime directory, whose rights decide who may offer it. An anonymous listener
/// has an abstract address, which leaves nothing behind.
std::optional<sockaddr_un> addressOf(const Endpoint& endpoint) {
  const auto path = endpoint.anonymousOwner ? '\0' + endpoint.name : pathOf(endpoint);
  sockaddr_un address{.sun_family = AF_UNIX};
  if (endpoint.name.find('/') != std::string::npos || path.size() >= sizeof address.sun_path) return std::nullopt;
  path.copy(address.sun_path, path.size());
  return address;
}

std::optional<Peer> peerOf(const Descriptor& socket) {
  ucred credentials{};
  socklen_t size = sizeof credentials;
  if (getsockopt(socket.get(), SOL_SOCKET, SO_PEERCRED, &credentials, &size) != 0) return std::nullopt;
  return Peer{credentials.pid, credentials.uid, credentials.gid};
}

bool isOnlyNotReady() { return errno == EAGAIN || errno == EINTR; }

/// Any process can keep a listener's backlog full by connecting in a loop, and a non-blocking connect would then fail.
/// So the socket blocks until it gets a place in the backlog, and becomes non-blocking only afterwards. This returns
/// false if nobody listens.
bool connectPatiently(const Descriptor& socket, const sockaddr_un& address) {
  constexpr timeval longestWait{.tv_sec = 5};
  checked(setsockopt(socket.get(), SOL_SOCKET, SO_SNDTIMEO, &longestWait, sizeof longestWait), "SO_SNDTIMEO");
  const int status =
      TEMP_FAILURE_RETRY(connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address));
  if (status != 0 && errno != EAGAIN) return false;
  checked(status, "connect");
  checked(fcntl(socket.get(), F_SETFL, O_NONBLOCK), "O_NONBLOCK");
  return true;
}

class SocketStream final : public Stream {
 public:
  SocketStream(Descriptor socket, Peer peer) : socket_{std::move(socket)}, peer_{std::move(peer)} {}

  /// The peer would not see the socket closed as long as a forked child has it too. The child itself must only close
  /// it.
  ~SocketStream() override {
    if (!process_.hasEnded()) shutdown(socket_.get(), SHUT_RDWR);
  }

  const Peer& peer() const override { return peer_; }

  std::optional<std::size_t> read(MutableBytes into) override {
    const auto count = recv(socket_.get(), into.data(), into.size(), 0);
    if (count > 0) return count;
    return count < 0 && isOnlyNotReady() ? std::optional<std::size_t>{0} : std::nullopt;
  }

  std::size_t write(ByteView bytes) override {
    const auto count = send(socket_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (count >= 0) return count;
    if (isOnlyNotReady()) return 0;
    shutdown(socket_.get(), SHUT_RDWR);  // Bytes have been lost, so the stream cannot go on.
    return bytes.size();
  }

  bool hasHungUp() const override {
    pollfd state{.fd = socket_.get()};
    return poll(&state, 1, 0) > 0;
  }

  Watch watch(Direction direction, const SerialQueue& queue, Task handler) override {
    return std::make_shared<DescriptorSource>(socket_.get(), direction, queue, std::move(handler));
  }

 private:
  Descriptor socket_;
  Peer peer_;
  const Process& process_ = Process::current();
};

class SocketPort final : public Port {
 public:
  explicit SocketPort(const Endpoint& endpoint)
      : socket_{checked(socket(AF_UNIX, SOCK_STREAM | socketFlags, 0), endpoint.name)} {
    const auto address = addressOf(endpoint);
    if (!address) throw std::system_error{std::make_error_code(std::errc::filename_too_long), pathOf(endpoint)};
    refuseDescriptors();
    if (!endpoint.anonymousOwner) claim(pathOf(endpoint));
    checked(bind(socket_.get(), reinterpret_cast<const sockaddr*>(&*address), sizeof *address), endpoint.name);
    // Every user may connect, because entitlements decide who is admitted.
    if (!endpoint.anonymousOwner) checked(chmod(address->sun_path, 0666), address->sun_path);
    // A client waits behind the whole backlog, which a process that connects in a loop keeps full.
    constexpr int backlog = 256;
    checked(::listen(socket_.get(), backlog), endpoint.name);
  }

  std::unique_ptr<Stream> accept() override {
    const int accepted = accept4(socket_.get(), nullptr, nullptr, socketFlags);
    if (accepted < 0 && (isOnlyNotReady() || errno == ECONNABORTED)) return nullptr;
    Descriptor socket{checked(accepted, "accept")};
    auto peer = peerOf(socket);
    if (!peer) return nullptr;
    identifyProgram(*peer);
    return std::make_unique<SocketStream>(std::move(socket), *std::move(peer));
  }

  Watch watch(const SerialQueue& queue, Task handler) override {
    return std::make_shared<DescriptorSource>(socket_.get(), Stream::Direction::read, queue, std::move(handler));
  }

 private:
  /// Whoever receives a descriptor also closes it, and a client can pass a socket whose last close takes days. Accepted
  /// sockets inherit the setting, which Linux has since 6.16.
  void refuseDescriptors() const {
    constexpr int passRights = 83, off = 0;  // The kernel headers of Debian 13 lack SO_PASSRIGHTS.
    setsockopt(socket_.get(), SOL_SOCKET, passRights, &off, sizeof off);
  }

  /// The kernel releases a lock when its holder dies, so whoever gets the lock knows that an existing socket file is
  /// stale.
  void claim(const std::filesystem::path& path) {
    std::filesystem::create_directories(path.parent_path());
    const auto lockPath = path.string() + ".lock";
    lock_ = Descriptor{checked(open(lockPath.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600), lockPath)};
    if (flock(lock_.get(), LOCK_EX | LOCK_NB) != 0) {
      throw std::system_error{std::make_error_code(std::errc::address_in_use), path};
    }
    unlink(path.c_str());
  }

  Descriptor lock_;
  Descriptor socket_;
};

class SocketTransport final : public Transport {
 public:
  std::unique_ptr<Port> listen(const Endpoint& endpoint) override { return std::make_unique<SocketPort>(endpoint); }

  std::unique_ptr<Stream> connect(const Endpoint& endpoint) override {
    const auto address = addressOf(endpoint);
    if (!address) return nullptr;
    Descriptor socket{checked(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0), "socket")};
    if (!connectPatiently(socket, *address)) return nullptr;
    auto peer = peerOf(socket);
    return peer ? std::make_unique<SocketStream>(std::move(socket), *std::move(peer)) : nullptr;
  }
};

}  // namespace

Transport& Transport::localSockets() { return Machine::current().the<SocketTransport>(); }

}  // namespace platform::msgport
