/*
 * Changes links, addresses and neighbours by sending one rtnetlink request at a time and waiting
 * for its acknowledgement. `begin` writes the header into the shared buffer, `putAttribute`
 * appends to it, and `perform` sends it and reads the answer into the same buffer. A request
 * pointer is therefore of no use after `perform`, and two calls must not overlap.
 */
#include "standins/radio/Packets/Netlink.h"

#include <libmnl/libmnl.h>
#include <linux/rtnetlink.h>
#include <net/if.h>

#include "platform/errors/HostCall.h"

namespace standins::radio {
namespace {

// With these flags, adding an entry that exists updates it instead of failing. A removal has no
// such leeway and fails if the entry is missing.
constexpr std::uint16_t flagsFor(Netlink::Change change) {
  return change == Netlink::Change::add ? NLM_F_CREATE | NLM_F_REPLACE : 0;
}

void putAttribute(nlmsghdr* request, std::uint16_t type, ByteView value) {
  mnl_attr_put(request, type, value.size(), value.data());
}

}  // namespace

Netlink::Netlink()
    : socket_{mnl_socket_open2(NETLINK_ROUTE, SOCK_CLOEXEC), mnl_socket_close}, buffer_(MNL_SOCKET_BUFFER_SIZE) {
  // If no socket was opened, the -1 makes `checked` throw with the error number that the opening
  // left.
  checked(socket_ ? mnl_socket_bind(socket_.get(), 0, MNL_SOCKET_AUTOPID) : -1, "Opening a netlink socket");
}

template <class Body>
nlmsghdr* Netlink::begin(std::uint16_t type, const Body& body, std::uint16_t flags) {
  std::ranges::fill(buffer_, 0);  // libmnl does not clear the padding of attributes.
  auto* request = mnl_nlmsg_put_header(buffer_.data());
  request->nlmsg_type = type;
  // The kernel answers a successful change only if asked to acknowledge it. Without that flag
  // `perform` would wait for ever.
  request->nlmsg_flags = NLM_F_REQUEST | NLM_F_ACK | flags;
  request->nlmsg_seq = ++sequence_;
  *static_cast<Body*>(mnl_nlmsg_put_extra_header(request, sizeof body)) = body;
  return request;
}

void Netlink::perform(const nlmsghdr* request, const char* subject) {
  checked(mnl_socket_sendto(socket_.get(), request, request->nlmsg_len), subject);
  // The kernel has queued its answer by now, so this does not wait.
  const auto size = checked(mnl_socket_recvfrom(socket_.get(), buffer_.data(), buffer_.size()), subject);
  // This fails if the answer carries an error, or if its sequence number or port is not that of
  // the request.
  checked(mnl_cb_run(buffer_.data(), size, sequence_, mnl_socket_get_portid(socket_.get()), nullptr, nullptr), subject);
}

void Netlink::setLinkAddress(int index, const MACAddress& address) {
  auto* request = begin(RTM_SETLINK, ifinfomsg{.ifi_index = index});
  putAttribute(request, IFLA_ADDRESS, address);
  perform(request, "Setting the MAC address");
}

void Netlink::setLinkUp(int index, bool isUp) {
  // `ifi_change` is a mask, so the link's other flags keep their values.
  const ifinfomsg link{.ifi_index = index, .ifi_flags = isUp ? unsigned{IFF_UP} : 0, .ifi_change = IFF_UP};
  perform(begin(RTM_SETLINK, link), "Setting the link state");
}

void Netlink::deleteLink(int index) { perform(begin(RTM_DELLINK, ifinfomsg{.ifi_index = index}), "Deleting the link"); }

void Netlink::change(Change change, int index, const Address& address) {
  // The length alone decides the family: 16 bytes mean IPv6, and anything else is taken for IPv4.
  const bool isIPv6 = address.bytes.size() == sizeof(net::IPv6Bytes);
  const ifaddrmsg body{.ifa_family = static_cast<std::uint8_t>(isIPv6 ? AF_INET6 : AF_INET),
                       .ifa_prefixlen = address.prefixLength,
                       .ifa_flags = IFA_F_NODAD,
                       .ifa_index = static_cast<std::uint32_t>(index)};
  auto* request = begin(change == Change::add ? RTM_NEWADDR : RTM_DELADDR, body, flagsFor(change));
  putAttribute(request, IFA_LOCAL, address.bytes);
  perform(request, "Changing an address");
}

void Netlink::change(Change change, int index, const Neighbor& neighbor) {
  const ndmsg body{.ndm_family = AF_INET6, .ndm_ifindex = index, .ndm_state = NUD_PERMANENT};
  auto* request = begin(change == Change::add ? RTM_NEWNEIGH : RTM_DELNEIGH, body, flagsFor(change));
  putAttribute(request, NDA_DST, neighbor.first);
  putAttribute(request, NDA_LLADDR, neighbor.second);
  perform(request, "Changing a neighbour entry");
}

}  // namespace standins::radio
