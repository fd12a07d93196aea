#pragma once

#include "platform/files/Descriptor.h"
#include "platform/files/Files.h"
#include "platform/queue/DescriptorSource.h"
#include "platform/radio/Air.h"

namespace platform::radio {

/// The air of the host: a directory with one local datagram socket for each radio. MORVANE_AIR names it; without that
/// it is "air" in the runtime directory. A radio that cannot get its socket says so in the log and hears nothing.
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
};

}  // namespace platform::radio
