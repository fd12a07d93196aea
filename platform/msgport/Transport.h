#pragma once

#include <memory>
#include <optional>

#include "platform/msgport/Endpoint.h"
#include "platform/msgport/Peer.h"
#include "platform/queue/DescriptorSource.h"

namespace platform::msgport {

/// Calls its handler on its queue for as long as something is ready. Released on that queue, it never calls again.
using Watch = std::shared_ptr<void>;

/// One end of a byte stream between two processes. Nothing blocks, and destroying it closes it.
class Stream {
 public:
  using Direction = DescriptorSource::Direction;

  virtual ~Stream() = default;

  virtual const Peer& peer() const = 0;
  /// How many bytes were read, perhaps 0; none once the peer is gone and all that it sent has been read.
  virtual std::optional<std::size_t> read(MutableBytes into) = 0;
  /// How many bytes there was room for. A peer that is gone takes everything: the reader finds out.
  virtual std::size_t write(ByteView bytes) = 0;
  /// Throws `std::system_error`.
  virtual Watch watch(Direction direction, const SerialQueue& queue, Task handler) = 0;
};

/// Where streams arrive for one endpoint. Destroying it frees the name.
class Port {
 public:
  virtual ~Port() = default;

  /// The next stream that waits, if any. Both throw `std::system_error` when the process runs out of descriptors.
  virtual std::unique_ptr<Stream> accept() = 0;
  virtual Watch watch(const SerialQueue& queue, Task handler) = 0;
};

/// What carries connections on one machine: local sockets on the host, memory in the simulation.
class Transport {
 public:
  virtual ~Transport() = default;

  static Transport& current() { return World::current().isSimulated() ? inMemory() : localSockets(); }

  /// Throws `std::system_error`, as when a living process has the name.
  virtual std::unique_ptr<Port> listen(const Endpoint& endpoint) = 0;
  /// Null when nobody listens there.
  virtual std::unique_ptr<Stream> connect(const Endpoint& endpoint) = 0;

 private:
  static Transport& localSockets();
  static Transport& inMemory();
};

}  // namespace platform::msgport
