#pragma once

#include <functional>
#include <map>

#include "platform/queue/SerialQueue.h"
#include "standins/radio/Air/Frame.h"

namespace standins::radio {

/// An antenna connects one radio to the air. It hears every frame of the other radios, on the queue that it was given.
/// That queue's process must have ended before the antenna is destroyed.
class Antenna {
 public:
  using Receiver = std::function<void(const Frame&)>;

  /// Connects to the air of the current world.
  static std::unique_ptr<Antenna> raise(const SerialQueue& queue, Receiver receiver);

  virtual ~Antenna() = default;
  /// This never waits, and the frame may be lost.
  virtual void transmit(Frame frame) = 0;
};

/// The air of a simulation, which all its machines share.
class SimulatedAir {
 public:
  static SimulatedAir& current();

  TimeInterval delay = 2ms;
  /// The share of the frames, 0 to 1, that a radio misses. The seed decides which.
  double loss = 0;
  /// Radios hear each other only in the same room. A machine that is not named here is in room 0.
  std::map<std::string, std::size_t> rooms;
  /// This handler sees each frame as it is sent.
  Antenna::Receiver tap;

  /// Sends a frame that comes from no radio.
  void inject(Frame frame) { carry(std::move(frame), nullptr); }

 private:
  friend class Antenna;
  class Place;

  void carry(Frame frame, const Place* sender);

  // The places share the list, because a simulation frees its air before its own machine and that machine's radio.
  const std::shared_ptr<std::vector<const Place*>> places_ = std::make_shared<std::vector<const Place*>>();
};

}  // namespace standins::radio
