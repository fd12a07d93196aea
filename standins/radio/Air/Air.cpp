/*
 * Connects radios to the air: to a shared simulated one in a simulation, or else to the host's. In
 * a simulation each antenna enters itself in a common list, and a sent frame goes to every other
 * antenna in the same room, unless it is lost.
 */
#include "standins/radio/Air/Air.h"

#include "platform/queue/Process.h"
#include "platform/queue/Random.h"
#include "platform/queue/Timer.h"
#include "standins/radio/Air/HostAntenna.h"

namespace standins::radio {

class SimulatedAir::Place final : public Antenna {
 public:
  Place(SerialQueue queue, Receiver receiver)
      : queue_{std::move(queue)}, receiver_{std::make_shared<const Receiver>(std::move(receiver))} {
    places_->push_back(this);
  }
  ~Place() override { std::erase(*places_, this); }

  void transmit(Frame frame) override { air_.carry(std::move(frame), this); }

  std::size_t room() const {
    const auto found = air_.rooms.find(machine_);
    return found != air_.rooms.end() ? found->second : 0;
  }

  void hear(std::shared_ptr<const Frame> frame) const {
    // The delayed call holds the receiver only weakly, so a frame still on its way when the
    // antenna is destroyed is dropped.
    Timer::scheduleOneShot(
        air_.delay, queue_,
        weakly(std::weak_ptr{receiver_}, [frame = std::move(frame)](const Receiver& receive) { receive(*frame); }));
  }

 private:
  SimulatedAir& air_ = SimulatedAir::current();
  const std::shared_ptr<std::vector<const Place*>> places_ = air_.places_;
  const std::string machine_ = Machine::current().name;
  const SerialQueue queue_;
  const std::shared_ptr<const Receiver> receiver_;
};

std::unique_ptr<Antenna> Antenna::raise(const SerialQueue& queue, Receiver receiver) {
  if (World::current().isSimulated()) return std::make_unique<SimulatedAir::Place>(queue, std::move(receiver));
  return std::make_unique<HostAntenna>(queue, std::move(receiver));
}

SimulatedAir& SimulatedAir::current() { return World::current().the<SimulatedAir>(); }

void SimulatedAir::carry(Frame frame, const Place* sender) {
  // Scales the share to the range of a 32-bit number: a loss of 0.25 loses draws below 1073741824,
  // and 1 loses all. Each receiver in reach has its own draw.
  const auto isLost = [&] { return loss > 0 && randomInFullRange<std::uint32_t>() < loss * 0x1p32; };
  const auto shared = std::make_shared<const Frame>(std::move(frame));
  if (tap) tap(*shared);
  for (const auto* place : *places_) {
    // An injected frame has no sender and reaches every room.
    if (place == sender || (sender != nullptr && place->room() != sender->room())) continue;
    if (!isLost()) place->hear(shared);
  }
}

}  // namespace standins::radio
