/*
 * Connects the processes of a simulated machine through memory instead of sockets. A client's
 * `connect` makes two pipes and gives them to a stream for each end, crossed, so that one end
 * reads what the other writes. The listener's end waits in a backlog until the port accepts it.
 * Whoever changes a pipe or a backlog must then notify its readiness, or a handler that waits on
 * another queue would not run.
 */
#include <deque>
#include <map>
#include <system_error>

#include "platform/msgport/Transport.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/queue/Process.h"

// Only one task of a simulation runs at a time, so nothing here is locked.

namespace platform::msgport {
namespace {

/// A condition that can be watched, in the way that a descriptor is polled.
class Readiness {
 public:
  // The caller owns the watcher, and dropping it ends the watch. Only the latest watcher is
  // remembered, so a condition serves one at a time. The first poll catches a condition that holds
  // already.
  Watch watch(const SerialQueue& queue, std::function<bool()> isReady, Task handler) {
    const auto watcher = std::make_shared<Watcher>(queue, std::move(isReady), std::move(handler));
    watcher_ = watcher;
    watcher->poll();
    return watcher;
  }

  void mayHaveChanged() const {
    if (const auto watcher = watcher_.lock()) watcher->poll();
  }

 private:
  struct Watcher : std::enable_shared_from_this<Watcher> {
    Watcher(SerialQueue queue, std::function<bool()> isReady, Task handler)
        : queue{std::move(queue)}, isReady{std::move(isReady)}, handler{std::move(handler)} {}

    void poll() {
      // However many changes come before the handler runs, one task is queued: three writes in a
      // row lead to one call.
      if (isReady() && !std::exchange(isDue, true)) queue.async(weakly(weak_from_this(), &Watcher::fire));
    }

    void fire() {
      isDue = false;
      handler();
      // If the handler read 4 of 10 bytes, the condition still holds, and this queues another run.
      poll();
    }

    SerialQueue queue;
    std::function<bool()> isReady;
    Task handler;
    bool isDue = false;
  };

  std::weak_ptr<Watcher> watcher_;
};

/// One direction of a stream.
struct Pipe {
  static constexpr std::size_t capacity = 200 * 1024;  // A local socket holds about as much.

  void close() {
    isClosed = true;
    readable.mayHaveChanged();
    writable.mayHaveChanged();
  }

  ByteString bytes;
  bool isClosed = false;
  Readiness readable;
  Readiness writable;
};

class MemoryStream final : public Stream {
 public:
  MemoryStream(std::shared_ptr<Pipe> in, std::shared_ptr<Pipe> out, Peer peer)
      : in_{std::move(in)}, out_{std::move(out)}, peer_{std::move(peer)} {}

  ~MemoryStream() override {
    in_->close();
    out_->close();
  }

  const Peer& peer() const override { return peer_; }

  std::optional<std::size_t> read(MutableBytes into) override {
    // The end shows only after the remaining bytes: with 10 left in a closed pipe, reads of 4 give
    // 4, 4, 2 and then none. An open but empty pipe gives 0.
    if (in_->bytes.empty() && in_->isClosed) return std::nullopt;
    const auto count = copyPrefix(into, in_->bytes);
    in_->bytes.erase(in_->bytes.begin(), in_->bytes.begin() + count);
    in_->writable.mayHaveChanged();
    return count;
  }

  std::size_t write(ByteView bytes) override {
    // Bytes for a closed pipe count as written, so that a sender does not wait for room that
    // nobody will make.
    if (out_->isClosed) return bytes.size();
    if (EdgeFaults::strikes(EdgeFault::connectionIsDropped)) return dropWithin(bytes);
    // The difference cannot wrap, because only `dropWithin` may overfill a pipe, and it closes it
    // as well. Of 250,000 bytes, an empty pipe takes 204,800.
    const auto count = std::min(bytes.size(), Pipe::capacity - out_->bytes.size());
    append(out_->bytes, bytes.first(count));
    out_->readable.mayHaveChanged();
    return count;
  }

  bool hasHungUp() const override { return in_->isClosed; }

  Watch watch(Direction direction, const SerialQueue& queue, Task handler) override {
    // A closed pipe counts as ready in both directions, so that a waiting handler runs and finds
    // out.
    const auto hasBytes = [pipe = in_] { return pipe->isClosed || !pipe->bytes.empty(); };
    const auto hasRoom = [pipe = out_] { return pipe->isClosed || pipe->bytes.size() < Pipe::capacity; };
    return direction == Direction::read ? in_->readable.watch(queue, hasBytes, std::move(handler))
                                        : out_->writable.watch(queue, hasRoom, std::move(handler));
  }

 private:
  std::size_t dropWithin(ByteView bytes) {
    // The peer gets data that breaks off, such as 3 bytes of 7, while the sender is told that all
    // were written.
    append(out_->bytes, bytes.first(bytes.size() / 2));
    in_->close();
    out_->close();
    return bytes.size();
  }

  std::shared_ptr<Pipe> in_;
  std::shared_ptr<Pipe> out_;
  Peer peer_;
};

Peer currentProcessAsPeer() {
  const auto& identity = Process::current().identity();
  return {identity.processID, identity.userID, identity.groupID, identity.executable};
}

/// The streams that wait to be accepted.
struct Backlog {
  // This is filled in during `listen`, so it names the listening process, which `connect` shows to
  // clients as their peer.
  Peer owner = currentProcessAsPeer();
  std::deque<std::unique_ptr<Stream>> streams;
  Readiness readiness;
};

class MemoryPort final : public Port {
 public:
  explicit MemoryPort(std::shared_ptr<Backlog> backlog) : backlog_{std::move(backlog)} {}

  std::unique_ptr<Stream> accept() override {
    if (backlog_->streams.empty()) return nullptr;
    auto stream = std::move(backlog_->streams.front());
    backlog_->streams.pop_front();
    return stream;
  }

  Watch watch(const SerialQueue& queue, Task handler) override {
    // The condition must not own the backlog, or a watch could keep the address taken after its
    // port is gone.
    const auto hasStreams = [weak = std::weak_ptr{backlog_}] {
      return !weak.expired() && !weak.lock()->streams.empty();
    };
    return backlog_->readiness.watch(queue, hasStreams, std::move(handler));
  }

 private:
  std::shared_ptr<Backlog> backlog_;
};

class MemoryTransport final : public Transport {
 public:
  std::unique_ptr<Port> listen(const Endpoint& endpoint) override {
    // Without this, the entry of a destroyed port would make its address look taken.
    std::erase_if(backlogs_, [](const auto& entry) { return entry.second.expired(); });
    auto backlog = std::make_shared<Backlog>();
    if (!backlogs_.emplace(Address{endpoint.serviceOwner, endpoint.name}, backlog).second) {
      throw std::system_error{std::make_error_code(std::errc::address_in_use), endpoint.name};
    }
    return std::make_unique<MemoryPort>(std::move(backlog));
  }

  std::unique_ptr<Stream> connect(const Endpoint& endpoint) override {
    const auto found = backlogs_.find({endpoint.serviceOwner, endpoint.name});
    const auto backlog = found != backlogs_.end() ? found->second.lock() : nullptr;
    if (!backlog) return nullptr;
    const auto toListener = std::make_shared<Pipe>();
    const auto toClient = std::make_shared<Pipe>();
    backlog->streams.push_back(std::make_unique<MemoryStream>(toListener, toClient, currentProcessAsPeer()));
    backlog->readiness.mayHaveChanged();
    return std::make_unique<MemoryStream>(toClient, toListener, backlog->owner);
  }

 private:
  using Address = std::pair<std::optional<std::uint32_t>, std::string>;

  std::map<Address, std::weak_ptr<Backlog>> backlogs_;
};

}  // namespace

Transport& Transport::inMemory() { return Machine::current().the<MemoryTransport>(); }

}  // namespace platform::msgport
