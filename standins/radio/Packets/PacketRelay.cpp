/*
 * Carries Ethernet frames between one TAP device and the radios of its peers. Frames from the
 * kernel are read from the device and sent over a connection to each addressed peer, which is
 * opened on first use. Frames from peers arrive through a PacketReceiver and are written to the
 * device. `setPeers` decides who takes part in both directions, and everything shares the peer
 * table on one queue.
 */
#include "standins/radio/Packets/PacketRelay.h"

#include <fcntl.h>
#include <sys/socket.h>

#include "platform/base/Enumeration.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/errors/HostCall.h"
#include "standins/radio/Air/AirFolder.h"
#include "standins/radio/Base/Addresses.h"
#include "standins/radio/Base/Log.h"

namespace standins::radio {
namespace {

// It is laid over the first 14 bytes of a frame, so the fields must keep this order and have no
// padding between them.
struct EthernetHeader {
  MACAddress destination;
  MACAddress source;
  std::uint16_t type;
};

// Sender and receiver each work out this path, so both must format it alike. Address
// 02:00:00:00:00:01 and role value 3 give `020000000001-3.packets`.
Path packetSocketPath(const MACAddress& address, Role interface) {
  return airFolder() / fmt::format("{:02x}-{}.packets", fmt::join(address, ""), rawValue(interface));
}

/// Returns an invalid descriptor if it fails. That nobody listens is normal: the peer may carry no packets, or its end
/// of the datapath may have gone first.
Descriptor connectForPackets(const Path& path) {
  constexpr int queuedBytes = 1 << 20;  // The kernel may grant less.
  auto socket = newAirSocket(SOCK_SEQPACKET);
  setsockopt(socket.get(), SOL_SOCKET, SO_SNDBUF, &queuedBytes, sizeof queuedBytes);
  const auto failure = connectInAir(socket, path);
  if (failure == 0) return socket;
  if (failure != errors::noSuchEntry && failure != errors::connectionRefused) {
    logger.logError("The radio at {} gets no packets from this one: {}", path.string(), errorText(failure));
  }
  return Descriptor{};
}

}  // namespace

// The relay's own duplicate lets it outlive the TapDevice. It shares the original's status flags,
// so reads are non-blocking only if the original is.
PacketRelay::PacketRelay(Role role, const Descriptor& tap, SerialQueue queue)
    : role_{role},
      queue_{std::move(queue)},
      tap_{checked(fcntl(tap.get(), F_DUPFD_CLOEXEC, 0), "Duplicating the device")},
      drops_{fmt::format("packets of {}", interfaceName(role))},
      source_{tap_.get(), DescriptorSource::Direction::read, queue_, [this] { readFromKernel(); }} {}

void PacketRelay::setPeers(const MACAddress& ownAddress, const std::vector<DataPeer>& peers) {
  auto former = std::exchange(peers_, {});
  for (const auto& peer : peers) {
    // If an address occurs twice, its first entry stays. A peer that was known under the same
    // interface keeps its open connection.
    const auto [entry, isNew] = peers_.try_emplace(peer.address, Peer{peer.peerInterface});
    const auto known = former.find(peer.address);
    if (isNew && known != former.end() && known->second.interface == peer.peerInterface) {
      entry->second = std::move(known->second);
    }
  }
  // The exchange comes first so that the address is stored in any case. The receiver's path
  // contains the address, so a new address needs a new receiver.
  if (std::exchange(ownAddress_, ownAddress) != ownAddress || peers_.empty()) receiver_.reset();
  // This also tries again after an earlier failure to listen.
  if (!receiver_ && !peers_.empty()) listenAt(ownAddress);
  if (receiver_) receiver_->expectedSenders = peers_.size();
}

void PacketRelay::listenAt(const MACAddress& ownAddress) {
  try {
    receiver_.emplace(packetSocketPath(ownAddress, role_), queue_, std::bind_front(&PacketRelay::writeToKernel, this));
  } catch (const std::runtime_error& error) {
    logger.logError("{} will receive no packets: {}", interfaceName(role_), error.what());
  }
}

void PacketRelay::readFromKernel() {
  FrameBuffer buffer;
  for (int count = 0; count < mostFramesInOneTurn; ++count) {
    const auto size = read(tap_.get(), buffer.data(), buffer.size());
    if (size < 0) {
      if (errno != EAGAIN) source_ = {};  // The device has been deleted.
      return;
    }
    const auto frame = ByteView{buffer}.first(std::min<std::size_t>(size, buffer.size()));
    const auto header = loadPrefix<EthernetHeader>(frame);
    if (!header) continue;
    // Broadcast and multicast frames go to every peer. A frame for an address that is no peer's is
    // dropped.
    if (isGroupAddress(header->destination)) {
      for (auto& [address, peer] : peers_) sendTo(address, peer, frame);
    } else if (const auto found = peers_.find(header->destination); found != peers_.end()) {
      sendTo(found->first, found->second, frame);
    }
  }
}

void PacketRelay::sendTo(const MACAddress& address, Peer& peer, ByteView frame) {
  // Without MSG_NOSIGNAL, a peer that has closed its end would raise SIGPIPE here.
  const auto trySending = [&] { return send(peer.connection.get(), frame.data(), frame.size(), MSG_NOSIGNAL) >= 0; };
  if (peer.connection) {
    if (trySending()) return;
    // A full queue costs just this frame. Any other error means that the connection is broken, so
    // a new one is made and the frame is tried once more.
    if (errno == EAGAIN) return drops_.countDrop();
  }
  peer.connection = connectForPackets(packetSocketPath(address, peer.interface));
  if (peer.connection) trySending();
}

// The result tells the receiver whether the sender is a peer, so it is true even if the device
// refuses the frame.
bool PacketRelay::writeToKernel(ByteView frame) {
  const auto header = loadPrefix<EthernetHeader>(frame);
  if (!header || !peers_.contains(header->source)) return false;
  std::ignore = ::write(tap_.get(), frame.data(), frame.size());  // It fails while the link is down.
  return true;
}

}  // namespace standins::radio
