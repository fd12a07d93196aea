// One machine sends another a file over a datapath, with an ordinary TCP socket.
//
//     filedrop receive NAME SERVICE [FILE]   offers SERVICE, and stores the first file that arrives as FILE
//     filedrop send    NAME SERVICE [FILE]   finds SERVICE, sets up a datapath and sends FILE
//
// Without FILE each ends when the datapath is up. Both ends need the same PASSPHRASE in their environment; without one
// they must be paired. A transfer fails when no byte has moved for a minute. What has arrived by then stays in
// FILE.part.

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <filesystem>

#include <fmt/format.h>

#include "frameworks/hopkit/WiFiAwareDatapath.h"
#include "frameworks/hopkit/WiFiAwarePublisher.h"
#include "frameworks/hopkit/WiFiAwareSubscriber.h"
#include "platform/errors/HostCall.h"
#include "platform/files/Descriptor.h"
#include "platform/net/AddressText.h"
#include "platform/queue/Process.h"

namespace {

using namespace hopkit;
using namespace platform;

/// A link-local address means something only together with its interface, the scope.
sockaddr_in6 socketAddress(const WiFiMACAddress& peer, std::uint32_t interfaceIndex, std::uint16_t port) {
  sockaddr_in6 address{.sin6_family = AF_INET6, .sin6_port = htons(port), .sin6_scope_id = interfaceIndex};
  std::ranges::copy(peer.ipv6LinkLocalAddress, address.sin6_addr.s6_addr);
  return address;
}

void setOption(const Descriptor& socket, int level, int option, const auto& value) {
  checked(setsockopt(socket.get(), level, option, &value, sizeof value), "setsockopt");
}

/// Calls on the socket, and on those that it accepts, fail when the peer has neither sent nor taken a byte for a
/// minute.
Descriptor newTCPSocket() {
  constexpr timeval longestWaitToReceive{.tv_sec = 60};
  constexpr unsigned longestWaitToSend = 60'000;
  Descriptor result{checked(socket(AF_INET6, SOCK_STREAM, 0), "socket")};
  setOption(result, SOL_SOCKET, SO_RCVTIMEO, longestWaitToReceive);
  setOption(result, IPPROTO_TCP, TCP_USER_TIMEOUT, longestWaitToSend);
  return result;
}

/// The receiver sends this once it has stored the file. The sender waits for it: the datapath ends with its program.
constexpr char confirmation = '!';

/// Returns the number of bytes.
std::size_t copyAll(const Descriptor& from, const Descriptor& to) {
  ByteString buffer(1 << 16);
  std::size_t total = 0;
  while (const int size = checked(read(from.get(), buffer.data(), buffer.size()), "read")) {
    for (int done = 0; done < size;) done += checked(write(to.get(), &buffer[done], size - done), "write");
    total += size;
  }
  return total;
}

/// What both ends have. All handlers run on one queue. The transfer has another, so that the end of the datapath or of
/// the daemon ends the program at any time.
class End {
 public:
  explicit End(std::span<char*> arguments)
      : name{arguments[0]}, service{arguments[1]}, file{arguments.size() > 2 ? arguments[2] : ""} {
    if (const char* text = std::getenv("PASSPHRASE")) passphrase.emplace(asBytes(text));
  }

 protected:
  WiFiAwareAuthenticationType authenticationType() const {
    return passphrase ? WiFiAwareAuthenticationType::none : WiFiAwareAuthenticationType::credstore;
  }

  void tell(std::string_view news) const {
    fmt::print("  {:>7}  {}\n", name, news);
    std::fflush(stdout);
  }

  [[noreturn]] void fail(std::string_view reason) const {
    tell(fmt::format("gives up: {}", reason));
    Process::current().exit(EXIT_FAILURE);
  }

  /// Tells of the datapath and lets `transfer` move the file, which must `conclude`.
  void begin(const WiFiMACAddress& peer, std::uint32_t interfaceIndex, std::function<void()> transfer) const {
    tell(fmt::format("has a datapath to {}%{}", ipv6AddressText(peer.ipv6LinkLocalAddress), interfaceIndex));
    if (file.empty()) Process::current().exit(EXIT_SUCCESS);
    transfers_.async([this, transfer = std::move(transfer)] {
      try {
        transfer();
      } catch (const std::system_error& error) {
        fail(error.code() == std::errc::resource_unavailable_try_again ? "the other end does not go on" : error.what());
      }
    });
  }

  /// Confirms the transfer and ends the program. No handler runs meanwhile, because the datapath ends with the first of
  /// the two programs, and that is no failure of the other.
  void conclude(const std::function<void()>& confirm) const {
    queue.runAndWait([&] {
      confirm();
      Process::current().exit(EXIT_SUCCESS);
    });
  }

  const std::string name;
  const std::string service;
  const std::string file;
  std::optional<crypto::SecretBytes> passphrase;
  const SerialQueue queue{"filedrop"};

 private:
  const SerialQueue transfers_{"transfers"};
};

class Receiver final : End {
 public:
  explicit Receiver(std::span<char*> arguments) : End{arguments} {
    sockaddr_in6 own{};
    socklen_t size = sizeof own;
    checked(listen(listener_.get(), SOMAXCONN), "listen");  // The kernel chooses the port.
    checked(getsockname(listener_.get(), reinterpret_cast<sockaddr*>(&own), &size), "getsockname");

    WiFiAwarePublishDatapathConfiguration datapath{.serviceSpecificInfo = {{.servicePort = ntohs(own.sin6_port)}}};
    if (passphrase) datapath.securityConfiguration = {.passphraseList = {*passphrase}};
    publisher_.emplace(
        WiFiAwarePublishConfiguration{
            .serviceName = service, .authenticationType = authenticationType(), .datapathConfiguration = datapath},
        queue,
        WiFiAwarePublisher::Handlers{.started = [this](auto) { tell(fmt::format("offers \"{}\"", service)); },
                                     .dataConfirmed =
                                         [this](const auto& handle, std::uint32_t index, const auto&) {
                                           if (session_) return;
                                           session_ = handle;
                                           const auto& peer = handle.initiatorDataAddress;
                                           begin(peer, index,
                                                 [this, address = socketAddress(peer, index, 0)] { receive(address); });
                                         },
                                     .dataTerminated =
                                         [this](const auto& handle, auto) {
                                           if (handle == session_) fail("the sender has gone");
                                         },
                                     .ended = [this](const Error& error) { fail(error.description()); }});
  }

 private:
  /// The socket listens on all interfaces, but only the peer of the datapath has proved its key.
  Descriptor acceptFrom(const sockaddr_in6& peer) const {
    for (;;) {
      sockaddr_in6 caller{};
      socklen_t size = sizeof caller;
      Descriptor connection{checked(accept(listener_.get(), reinterpret_cast<sockaddr*>(&caller), &size), "accept")};
      if (caller.sin6_scope_id == peer.sin6_scope_id && IN6_ARE_ADDR_EQUAL(&caller.sin6_addr, &peer.sin6_addr)) {
        return connection;
      }
    }
  }

  void receive(const sockaddr_in6& peer) const {
    const auto connection = acceptFrom(peer);
    const auto start = now();
    const auto partial = std::filesystem::is_other(file) ? file : file + ".part";  // A device cannot be renamed.
    const auto size = copyAll(connection, Descriptor{checked(creat(partial.c_str(), 0600), partial)});
    checked(rename(partial.c_str(), file.c_str()), file);
    const auto seconds = (now() - start).fractionalSeconds();
    tell(fmt::format("has received {} bytes in {:.2f} s: {:.0f} Mbit/s", size, seconds, 8e-6 * size / seconds));
    conclude([&] { checked(write(connection.get(), &confirmation, sizeof confirmation), "write"); });
  }

  const Descriptor listener_ = newTCPSocket();
  std::optional<WiFiAwarePublisher::Handle> session_;
  std::optional<WiFiAwarePublisher> publisher_;
};

class Sender final : End {
 public:
  explicit Sender(std::span<char*> arguments) : End{arguments} {
    subscriber_.emplace(
        WiFiAwareSubscribeConfiguration{.serviceName = service, .authenticationType = authenticationType()}, queue,
        WiFiAwareSubscriber::Handlers{.started = [this](auto) { tell(fmt::format("looks for \"{}\"", service)); },
                                      .found = [this](const auto& result) { requestDatapath(result); },
                                      .ended = [this](const Error& error) { fail(error.description()); }});
  }

 private:
  void requestDatapath(const WiFiAwareDiscoveryResult& result) {
    if (datapath_) return;
    tell(fmt::format("finds {} and asks for a datapath", result.publisherAddress.description()));
    datapath_.emplace(WiFiAwareDatapathConfiguration{.discoveryResult = result, .passphrase = passphrase}, queue,
                      WiFiAwareDatapath::Handlers{
                          .started = [this](auto, const auto&, std::uint32_t index) { interfaceIndex_ = index; },
                          .confirmed =
                              [this](const WiFiMACAddress& peer, const auto& info) {
                                if (!info) fail("the peer names no port");
                                const auto address = socketAddress(peer, interfaceIndex_, info->servicePort);
                                begin(peer, interfaceIndex_, [this, address] { send(address); });
                              },
                          .ended = [this](const Error& error) { fail("no datapath: " + error.description()); }});
  }

  void send(const sockaddr_in6& peer) const {
    const Descriptor source{checked(open(file.c_str(), O_RDONLY), file)};
    const auto connection = newTCPSocket();
    // Should this program die, its connection is reset. Only a whole file ends like one.
    setOption(connection, SOL_SOCKET, SO_LINGER, linger{.l_onoff = 1, .l_linger = 0});
    checked(connect(connection.get(), reinterpret_cast<const sockaddr*>(&peer), sizeof peer), "connect");
    copyAll(source, connection);
    checked(shutdown(connection.get(), SHUT_WR), "shutdown");
    conclude([&] {
      char answer = 0;
      checked(read(connection.get(), &answer, sizeof answer), "read");
      if (answer != confirmation) fail("the receiver has not stored the file");
    });
  }

  std::optional<WiFiAwareSubscriber> subscriber_;
  std::optional<WiFiAwareDatapath> datapath_;
  std::uint32_t interfaceIndex_ = 0;
};

template <class Side>
[[noreturn]] void play(std::span<char*> arguments) {
  Side side{arguments};
  Process::serve();
}

}  // namespace

int main(int argc, char** argv) {
  const std::span arguments{argv, argv + argc};
  const std::string_view verb = argc == 4 || argc == 5 ? argv[1] : "";
  if (verb == "receive") play<Receiver>(arguments.subspan(2));
  if (verb == "send") play<Sender>(arguments.subspan(2));
  fmt::print(stderr, "usage: filedrop receive|send NAME SERVICE [FILE]\n");
  return 2;
}
