// Stands for the system's DNS-SD service: it hands records to the daemon, which carries them over the Fennel link.
//
//     sonar advertise HOST INSTANCE TYPE TEXT   offers INSTANCE, which sends TEXT to each caller, until it is stopped
//     sonar browse    HOST TYPE [INTERFACE]     finds an instance, resolves it and registers traffic to its machine;
//                                               with INTERFACE it fetches the text. It ends when that machine is gone.
//
// TYPE is a service type over TCP, such as _ipp.

#include <net/if.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <fmt/format.h>

#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "frameworks/hopkit/LinkLocalAddress.h"
#include "frameworks/hopkit/PeerlinkDNSServiceDiscovery.h"
#include "platform/errors/HostCall.h"
#include "platform/files/Descriptor.h"
#include "platform/net/AddressText.h"
#include "platform/queue/Process.h"

namespace {

using namespace hopkit;
using namespace platform;
using namespace std::string_literals;

/// A record is a key and a value. The key is the owner name, the record type in two bytes and the version 1. A name is
/// a series of labels, each with its length in front, and ends in a compression pointer to a well-known ending.
namespace dns {

enum Type : char { PTR = 12, TXT = 16, AAAA = 28, SRV = 33 };
const auto tcpLocal = "\xC0\x0C"s, local = "\xC0\x11"s, ownerName = "\xC0\x27"s;

std::string label(std::string_view text) { return static_cast<char>(text.size()) + std::string{text}; }
std::string firstLabel(std::string_view name) {
  return name.empty() ? "" : std::string{name.substr(1, static_cast<std::uint8_t>(name.front()))};
}

ByteString key(const std::string& name, Type type) {
  return copyOf(asBytes(name + '\0' + static_cast<char>(type) + '\1'));
}
Type typeOf(ByteView key) { return key.size() >= 2 ? static_cast<Type>(key[key.size() - 2]) : Type{}; }

/// The value of an SRV record is a weight, a priority, the big-endian port and the host's name.
constexpr std::size_t portOffset = 4, hostOffset = 6;
std::string service(std::uint16_t port, std::string_view host) {
  return std::string(portOffset, '\0') + static_cast<char>(port >> 8) + static_cast<char>(port) + label(host) + local;
}

}  // namespace dns

Descriptor newTCPSocket() { return Descriptor{checked(socket(AF_INET6, SOCK_STREAM, 0), "socket")}; }

/// What both sides have. All handlers run on one queue.
class Program {
 protected:
  explicit Program(std::string host) : host{std::move(host)} {}

  /// Whatever a neighbour sends, it does not get to drive the terminal.
  void tell(std::string news) const {
    std::erase_if(news, [](char character) { return character < ' ' || character > '~'; });
    fmt::print("  {:>6}  {}\n", host, news);
    std::fflush(stdout);
  }

  [[noreturn]] void fail(std::string_view reason) const {
    tell(fmt::format("gives up: {}", reason));
    Process::current().exit(EXIT_FAILURE);
  }

  PeerlinkDNSServiceDiscovery connectToDaemon(std::function<void(const PeerlinkDNSServiceDiscovery::Event&)> event) {
    return {PeerlinkDNSServiceDiscovery::Link::fennel,
            queue,
            {.event = std::move(event), .ended = [this](const Error& error) { fail(error.description()); }}};
  }

  const std::string host;
  const SerialQueue queue{"sonar"};
};

class Advertiser final : Program {
 public:
  explicit Advertiser(std::span<char*> arguments) : Program{arguments[0]}, text_{arguments[3]} {
    sockaddr_in6 own{};
    socklen_t size = sizeof own;
    checked(listen(listener_.get(), SOMAXCONN), "listen");  // The kernel chooses the port.
    checked(getsockname(listener_.get(), reinterpret_cast<sockaddr*>(&own), &size), "getsockname");

    const auto instance = dns::label(arguments[1]), type = dns::label(arguments[2]) + dns::tcpLocal;
    advertise(dns::key(type, dns::PTR), instance + dns::ownerName);
    advertise(dns::key(instance + type, dns::TXT), dns::label("txtvers=1"));
    advertise(dns::key(instance + type, dns::SRV), dns::service(ntohs(own.sin6_port), host));
    tell(fmt::format("advertises \"{}\" of the type {}", arguments[1], arguments[2]));
    serverQueue_.async([this] { serve(); });
  }

 private:
  void advertise(ByteString key, const std::string& value) {
    discovery_.start({std::move(key), copyOf(asBytes(value))});
  }

  [[noreturn]] void serve() const {
    for (;;) {
      const Descriptor caller{checked(accept(listener_.get(), nullptr, nullptr), "accept")};
      send(caller.get(), text_.data(), text_.size(), MSG_NOSIGNAL);
    }
  }

  const std::string text_;
  const Descriptor listener_ = newTCPSocket();
  const SerialQueue serverQueue_{"server"};
  const PeerlinkDNSServiceDiscovery discovery_ = connectToDaemon({});
};

class Browser final : Program {
 public:
  explicit Browser(std::span<char*> arguments)
      : Program{arguments[0]},
        type_{dns::label(arguments[1]) + dns::tcpLocal},
        interface_{arguments.size() > 2 ? arguments[2] : ""} {
    tell(fmt::format("browses for {}", arguments[1]));
    discovery_.start({dns::key(type_, dns::PTR)});
  }

 private:
  void handle(const PeerlinkDNSServiceDiscovery::Event& event) {
    const auto value = event.value.value_or(ByteString{});
    const auto type = dns::typeOf(event.key);
    if (event.type == DNSServiceDiscoveryEventType::add) return added(type, value);
    if (event.type == DNSServiceDiscoveryEventType::remove) {
      if (type == dns::PTR) tell(fmt::format("is told that \"{}\" has gone", dns::firstLabel(asText(value))));
    } else if (peer_ && std::ranges::equal(value, peer_->ipv6LinkLocalAddress)) {
      tell(fmt::format("is told that {} is no longer heard", peer_->description()));
      Process::current().exit(EXIT_SUCCESS);
    }
  }

  void added(dns::Type type, const ByteString& value) {
    if (type == dns::PTR && !std::exchange(isResolving_, true)) {
      tell(fmt::format("finds \"{}\"", dns::firstLabel(asText(value))));
      discovery_.start({.serviceKey = dns::key(type_, dns::PTR), .serviceValue = value, .isResolve = true});
    } else if (type == dns::SRV && value.size() > dns::hostOffset) {
      port_ = static_cast<std::uint16_t>(value[dns::portOffset] << 8 | value[dns::portOffset + 1]);
      tell(fmt::format("resolves it to {}.local, port {}", dns::firstLabel(asText(value).substr(dns::hostOffset)),
                       port_));
    } else if (const auto address = loadPrefix<WiFiMACAddress::IPv6Bytes>(value); type == dns::AAAA && address) {
      tell(fmt::format("learns the address {}", ipv6AddressText(*address)));
      peer_ = macAddressOfLinkLocal(*address);
      if (peer_) registerTraffic();
    }
  }

  void registerTraffic() {
    traffic_.setTrafficRegistration({services::vidcast, *peer_}, [this](const std::optional<ErrorObject>& error) {
      if (error) fail(error->description);
      tell(fmt::format("has registered {} traffic to {}", services::vidcast, peer_->description()));
      try {
        if (!interface_.empty()) fetch();
      } catch (const std::system_error& failure) {
        fail(failure.what());
      }
    });
  }

  /// A link-local address means something only together with its interface, the scope.
  void fetch() const {
    sockaddr_in6 address{
        .sin6_family = AF_INET6, .sin6_port = htons(port_), .sin6_scope_id = if_nametoindex(interface_.c_str())};
    std::ranges::copy(peer_->ipv6LinkLocalAddress, address.sin6_addr.s6_addr);
    const auto connection = newTCPSocket();
    checked(connect(connection.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address), "connect");
    std::string text(256, '\0');
    text.resize(checked(recv(connection.get(), text.data(), text.size(), MSG_WAITALL), "recv"));
    tell(fmt::format("fetches \"{}\" over TCP", text));
  }

  const std::string type_;
  const std::string interface_;
  bool isResolving_ = false;
  std::uint16_t port_ = 0;
  std::optional<WiFiMACAddress> peer_;
  FennelServiceDiscoveryManager traffic_{queue};
  const PeerlinkDNSServiceDiscovery discovery_ = connectToDaemon([this](const auto& event) { handle(event); });
};

template <class Side>
[[noreturn]] void play(std::span<char*> arguments) {
  Side side{arguments};
  Process::serve();
}

}  // namespace

int main(int argc, char** argv) {
  const std::span arguments{argv, argv + argc};
  const std::string_view verb = argc > 1 ? argv[1] : "";
  if (verb == "advertise" && argc == 6) play<Advertiser>(arguments.subspan(2));
  if (verb == "browse" && (argc == 4 || argc == 5)) play<Browser>(arguments.subspan(2));
  fmt::print(stderr, "usage: sonar advertise HOST INSTANCE TYPE TEXT\n       sonar browse HOST TYPE [INTERFACE]\n");
  return 2;
}
