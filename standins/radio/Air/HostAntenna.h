#pragma once

#include "platform/files/Descriptor.h"
#include "platform/files/Files.h"
#include "platform/log/DropCounter.h"
#include "platform/queue/DescriptorSource.h"
#include "standins/radio/Air/Air.h"

namespace standins::radio {

/// The air of the host: a directory with one local datagram socket for each radio. MORVANE_AIR names it; without that
/// it is "air" in the runtime directory. Whoever may write to the directory may send to the radios in it. The kernel
/// queues a few datagrams for each radio, and the sender drops and counts what does not fit.
class HostAntenna final : public Antenna {
 public:
  HostAntenna(const SerialQueue& queue, Receiver receiver);
  ~HostAntenna() override;

  void transmit(Frame frame) override;

 private:
  void receive();

  const Receiver receiver_;
  const Path path_;
  const Descriptor socket_;
  ByteString buffer_;
  DescriptorSource source_;
  DropCounter drops_{"frames for other radios"};
};

}  // namespace standins::radio
