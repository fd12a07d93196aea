#pragma once

#include <list>

#include "platform/files/Descriptor.h"
#include "platform/files/Files.h"
#include "platform/queue/DescriptorSource.h"
#include "platform/queue/Time.h"
#include "standins/radio/Base/Names.h"

namespace standins::radio {

/// Has room for an Ethernet frame with the largest payload of 802.11 (an MSDU of 2,304 bytes).
using FrameBuffer = std::array<std::uint8_t, 2304 + 14>;

/// A handler gives its queue back after this many frames, so that one busy sender cannot hold the others up.
inline constexpr int mostFramesInOneTurn = 64;

/// The socket in the air folder to which other radios connect to send Ethernet frames to one interface. It belongs to
/// the queue that it is given.
class PacketReceiver {
 public:
  /// Returns whether the frame came from a peer.
  using Handler = std::function<bool(ByteView frame)>;

  /// Throws `std::runtime_error`.
  PacketReceiver(Path path, SerialQueue queue, Handler handler);
  ~PacketReceiver();

  /// Anybody on the air can connect, so only a few connections more than this are kept. To make room, the one that has
  /// been without a frame from a peer for the longest time goes.
  std::size_t expectedSenders = 0;

 private:
  struct Sender {
    Descriptor socket;
    DescriptorSource source;
    TimePoint lastHeard;
  };

  void acceptSender();
  void receiveFrom(std::list<Sender>::iterator sender);

  const Path path_;
  const SerialQueue queue_;
  const Handler handler_;
  const Descriptor socket_;
  DescriptorSource source_;
  std::list<Sender> senders_;
};

}  // namespace standins::radio
