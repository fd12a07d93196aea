#pragma once

#include <deque>

#include "standins/radio/Chip/Chip.h"

namespace standins::radio {

/// Counts the frames between this radio and others.
struct Traffic {
  std::uint64_t sentFrames = 0;
  std::uint64_t failedFrames = 0;  ///< Not acknowledged after all attempts.
  std::uint64_t retries = 0;
  std::uint64_t receivedFrames = 0;
  std::int8_t lastRSSI = 0;
};

/// The medium access layer of NAN or Fennel. It passes up the frames that are meant for its interface, and repeats a
/// unicast frame until the peer acknowledges it. Unicast frames arrive in order and at most once.
class Link {
 public:
  enum class Outcome { accepted, refused, unanswered };
  using Completion = std::function<void(Outcome)>;

  Link(Chip& chip, Role role) : chip_{chip}, role_{role} {}

  /// `receive(frame, body)` may return whether it accepts the frame, and the acknowledgement tells the sender.
  template <class Body, class F>
  void on(F receive) {
    receivers_[Frame::Body{Body{}}.index()] = [receive](const Frame& frame) {
      const auto& body = std::get<Body>(frame.body);
      if constexpr (std::is_void_v<decltype(receive(frame, body))>) {
        receive(frame, body);
        return true;
      } else {
        return receive(frame, body);
      }
    };
  }

  bool isOpen() const { return isOpen_; }
  void open();
  /// A closed link passes no frames up, but still sends those that it has queued.
  void close() { isOpen_ = false; }
  /// Closes the link and drops its queued frames without calling their completions.
  void clear();

  MACAddress address() const { return chip_.address(role_); }

  /// Sends a frame once and expects no acknowledgement.
  void announce(Frame::Body body, const MACAddress& destination = broadcastAddress);
  /// Tells whether so many frames are queued that the host should try again later.
  bool isCongested() const;
  bool isSendingTo(const MACAddress& peer) const { return outboxes_.contains(peer); }
  /// `completion` runs later, exactly once.
  void send(const MACAddress& destination, Frame::Body body, Completion completion = {});

  void hear(const Frame& frame);

  const Traffic& traffic() const { return traffic_; }
  Traffic trafficWith(const MACAddress& peer) const;

 private:
  struct Pending {
    Frame frame;
    Completion completion;
    int attempts = 0;
  };
  struct Outbox {
    std::deque<Pending> frames;
    Chip::Job retry;
  };
  struct Peer {
    TimePoint lastUsed;
    std::uint32_t lastSequence = 0;
    bool wasAccepted = false;
    Traffic traffic;
  };

  void attempt(MACAddress destination);
  void finish(MACAddress destination, Outcome outcome);
  void hearAcknowledgement(const Frame& frame, const Acknowledgement& acknowledgement);
  bool passUp(const Frame& frame);
  Peer& peer(const MACAddress& address);
  void count(const MACAddress& address, std::uint64_t Traffic::* counter);

  Chip& chip_;
  const Role role_;
  bool isOpen_ = false;
  std::uint32_t lastSequence_ = 0;
  std::array<std::function<bool(const Frame&)>, std::variant_size_v<Frame::Body>> receivers_;
  std::map<MACAddress, Outbox> outboxes_;
  std::map<MACAddress, Peer> peers_;
  Traffic traffic_;
};

}  // namespace standins::radio
