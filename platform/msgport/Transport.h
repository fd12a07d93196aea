#pragma once

#include <memory>
#include <optional>

#include "platform/msgport/Endpoint.h"
#include "platform/msgport/Peer.h"
#include "platform/queue/DescriptorSource.h"

namespace platform::msgport {

/// Calls a handler on a queue for as long as a stream or port is ready. Once the watch is released on that queue, the
/// handler is never called again.
using Watch = std::shared_ptr<void>;

/// One end of a byte stream between two processes. Nothing blocks, and destroying it closes it.
class Stream {
 public:
  using Direction = DescriptorSource::Direction;

  virtual ~Stream() = default;

  virtual const Peer& peer() const = 0;
  /// Returns the number of bytes read, which may be 0, or none once the peer is gone and all its bytes have been read.
  virtual std::optional<std::size_t> read(MutableBytes into) = 0;
  /// Returns the number of bytes written. If the peer is gone, all count as written, and `read` reports the end.
  virtual std::size_t write(ByteView bytes) = 0;
  /// Tells whether the peer is gone, although some of its bytes may not have been read.
  virtual bool hasHungUp() const = 0;
  /// The peer's end makes the stream ready for both directions. Throws `std::system_error`.
  virtual Watch watch(Direction direction, const SerialQueue& queue, Task handler) = 0;
};

/// Accepts the streams that arrive for one endpoint. Destroying the port frees the name.
class Port {
 public:
  virtual ~Port() = default;

  /// Returns the next waiting stream, or null. Both methods throw `std::system_error` if no descriptor is left.
  virtual std::unique_ptr<Stream> accept() = 0;
  virtual Watch watch(const SerialQueue& queue, Task handler) = 0;
};

/// Carries the connections of one machine: over local sockets on the host, and through memory in a simulation.
class Transport {
 public:
  virtual ~Transport() = default;

  static Transport& current() { return World::current().isSimulated() ? inMemory() : localSockets(); }

  /// Throws `std::system_error`, for example if a running process already has the name.
  virtual std::unique_ptr<Port> listen(const Endpoint& endpoint) = 0;
  /// Returns null if nobody listens there. If the listener's backlog is full, this waits a few seconds for a place.
  /// Throws `std::system_error` if there is none after that, or if no descriptor is left.
  virtual std::unique_ptr<Stream> connect(const Endpoint& endpoint) = 0;

 private:
  static Transport& localSockets();
  static Transport& inMemory();
};

}  // namespace platform::msgport
