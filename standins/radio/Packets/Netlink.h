#pragma once

#include <memory>

#include "platform/base/Bytes.h"
#include "platform/net/Layouts.h"
#include "standins/radio/Base/Names.h"

struct mnl_socket;
struct nlmsghdr;

namespace standins::radio {

/// Changes links, addresses and neighbour entries in the host's kernel over rtnetlink, in the network namespace in
/// which it was made. A change has been made when its call returns. Every call throws `std::system_error`.
class Netlink {
 public:
  enum class Change { add, remove };

  struct Address {
    ByteString bytes;  ///< An IPv4 or an IPv6 address.
    std::uint8_t prefixLength = 0;

    bool operator==(const Address&) const = default;
  };
  using Neighbor = std::pair<net::IPv6Bytes, MACAddress>;

  Netlink();

  void setLinkAddress(int index, const MACAddress& address);
  void setLinkUp(int index, bool isUp);
  void deleteLink(int index);
  /// An address skips duplicate address detection (DAD), during which no socket could be bound to it.
  void change(Change change, int index, const Address& address);
  /// A neighbour entry is permanent.
  void change(Change change, int index, const Neighbor& neighbor);

 private:
  template <class Body>
  nlmsghdr* begin(std::uint16_t type, const Body& body, std::uint16_t flags = 0);
  void perform(const nlmsghdr* request, const char* subject);

  const std::unique_ptr<mnl_socket, int (*)(mnl_socket*)> socket_;
  std::uint32_t sequence_ = 0;
  ByteString buffer_;  // It holds the request, and then the answer.
};

}  // namespace standins::radio
