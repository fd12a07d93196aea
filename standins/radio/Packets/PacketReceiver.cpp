/*
 * Accepts connections from other radios on a socket in the air folder and passes each frame that
 * arrives to the handler. The listening source creates senders, and each sender has a source of
 * its own that reads its frames. All of it runs on the given queue, so the list of senders needs
 * no lock.
 */
#include "standins/radio/Packets/PacketReceiver.h"

#include <sys/socket.h>

#include "platform/errors/HostCall.h"
#include "standins/radio/Air/AirFolder.h"
#include "standins/radio/Base/Log.h"

namespace standins::radio {

PacketReceiver::PacketReceiver(Path path, SerialQueue queue, Handler handler)
    : path_{std::move(path)},
      queue_{std::move(queue)},
      handler_{std::move(handler)},
      socket_{newAirSocket(SOCK_SEQPACKET)} {
  unlink(path_.c_str());  // A radio that has died with this address may have left its socket behind.
  bindInAir(socket_, path_);
  checked(listen(socket_.get(), SOMAXCONN), path_);
  source_ = {socket_.get(), DescriptorSource::Direction::read, queue_, [this] { acceptSender(); }};
}

PacketReceiver::~PacketReceiver() { unlink(path_.c_str()); }

void PacketReceiver::acceptSender() {
  constexpr std::size_t spareConnections = 8;
  Descriptor socket{accept4(socket_.get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC)};
  if (!socket) return;
  // With two expected senders the limit is 10. This is a loop because `expectedSenders` may have
  // fallen since the last connection.
  while (senders_.size() >= expectedSenders + spareConnections) {
    senders_.erase(std::ranges::min_element(senders_, {}, &Sender::lastHeard));
  }
  // The sender joins the list first because its source captures the iterator, which stays valid
  // while other senders come and go.
  const auto sender = senders_.insert(senders_.end(), {std::move(socket)});
  try {
    sender->source = {sender->socket.get(), DescriptorSource::Direction::read, queue_,
                      [this, sender] { receiveFrom(sender); }};
  } catch (const std::system_error& error) {
    logger.logError("Refusing a sender of packets: {}", error.what());
    senders_.erase(sender);
  }
}

void PacketReceiver::receiveFrom(std::list<Sender>::iterator sender) {
  FrameBuffer frame;
  for (int count = 0; count < mostFramesInOneTurn; ++count) {
    const auto size = recv(sender->socket.get(), frame.data(), frame.size(), 0);
    if (size < 0 && errno == EAGAIN) return;
    // Zero means that the other side has closed. Nothing may use `sender` after the erasure.
    if (size <= 0) return void(senders_.erase(sender));
    // Only frames from peers count, so other traffic does not save a connection from being
    // replaced.
    if (handler_(ByteView{frame}.first(size))) sender->lastHeard = now();
  }
}

}  // namespace standins::radio
