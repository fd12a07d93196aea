#pragma once

#include "platform/files/Descriptor.h"
#include "platform/files/Files.h"
#include "platform/log/DropCounter.h"
#include "platform/queue/DescriptorSource.h"
#include "standins/radio/Air/Air.h"

namespace standins::radio {

/// On the host, each radio has one datagram socket in the air folder. The kernel queues a few datagrams for each radio,
/// and the sender drops and counts what does not fit.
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
