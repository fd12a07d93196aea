#include "platform/msgport/Listener.h"

#include <ranges>
#include <system_error>

#include "platform/log/LogHandle.h"
#include "platform/msgport/Outbox.h"
#include "platform/queue/Process.h"
#include "platform/queue/Random.h"
#include "platform/queue/Timer.h"
#include "platform/system/Users.h"

namespace platform::msgport {
namespace {

constexpr LogHandle listenerLogger{"morvanesys.msgport", "listener"};

}  // namespace

class Listener::Acceptor : public std::enable_shared_from_this<Acceptor> {
 public:
  Acceptor(std::unique_ptr<Port> port, SerialQueue queue, Delegate delegate)
      : port_{std::move(port)}, queue_{std::move(queue)}, delegate_{std::move(delegate)} {}

  void resume() { queue_.async(accepting()); }

 private:
  /// A client's stream stays open until it has got its last messages, which may be after its connection has ended.
  struct Guest {
    std::uint32_t userID;
    std::shared_ptr<Connection::Turn> turn;  // All guests of a user share one.
    std::weak_ptr<Connection> connection;
    std::weak_ptr<Outbox> outbox;
    std::weak_ptr<Stream> stream;
  };

  /// Returns a task that accepts the waiting streams, until its turn is over or the listener has gone. If it took one
  /// at a time, the connected clients would have their turns in between, and a user who connects in a loop could keep
  /// all others out.
  Task accepting() {
    return [listener = weak_from_this()] {
      constexpr auto longestTurn = 20ms;
      const auto endOfTurn = now() + longestTurn;
      for (bool isMoreWaiting = true; isMoreWaiting && now() <= endOfTurn;) {
        const auto self = listener.lock();
        isMoreWaiting = self && self->acceptNext();
      }
    };
  }

  /// Returns false if no stream was waiting.
  bool acceptNext() {
    auto stream = nextStream();
    if (!stream) return false;
    admit(std::move(stream));
    return true;
  }

  void admit(std::unique_ptr<Stream> stream) {
    const auto connection = Connection::make(Connection::Side::listener, std::move(stream), queue_);
    const auto userID = connection->peer().userID;
    if (!hasRoomFor(userID) || !hasDescriptorFor(*connection)) return connection->turnAway(Failure::busy);
    if (userID != rootUserID) {
      const auto fellow = std::ranges::find(guests_, userID, &Guest::userID);
      if (fellow != guests_.end()) connection->turn_ = fellow->turn;
      guests_.push_back({userID, connection->turn_, connection, connection->outbox_, connection->stream_});
    }
    if (delegate_(connection)) return;
    connection->turnAway(connection->peer().executable.empty() ? Failure::unidentified : Failure::refused);
  }

  bool hasRoomFor(std::uint32_t userID) {
    std::erase_if(guests_, [](const Guest& guest) { return guest.stream.expired(); });
    if (userID == rootUserID || guests_.size() < mostConnections) return true;
    const auto countOf = [&](std::uint32_t user) { return std::ranges::count(guests_, user, &Guest::userID); };
    const auto greediest = std::ranges::max(guests_, {}, [&](const Guest& guest) { return countOf(guest.userID); });
    // Two users who have as many as each other would otherwise take the last connection from each other for ever.
    const bool isFair = countOf(userID) + 1 < countOf(greediest.userID);
    listenerLogger.logError("Turning away a client of user {}: too many connections are open",
                            isFair ? greediest.userID : userID);
    if (isFair) closeNewestOf(greediest.userID);
    return isFair;
  }

  /// The stream is closed at once, so a client that has not read all before does not hear why.
  void closeNewestOf(std::uint32_t userID) {
    const auto newest = std::ranges::find(guests_ | std::views::reverse, userID, &Guest::userID);
    if (const auto connection = newest->connection.lock()) connection->turnAway(Failure::busy);
    if (const auto outbox = newest->outbox.lock()) outbox->abandon();
    guests_.erase(std::next(newest).base());
  }

  /// Without a further descriptor the client's entitlements could not be read, and it would seem to have none.
  bool hasDescriptorFor(const Connection& connection) const {
    try {
      connection.stream_->watch(Stream::Direction::read, queue_, [] {});
      return true;
    } catch (const std::system_error& error) {
      listenerLogger.logError("Turning away {}: {}", connection.peer(), error.what());
      return false;
    }
  }

  /// A port that cannot accept stays ready, so watching it would spin. It is tried again after a pause.
  std::unique_ptr<Stream> nextStream() {
    try {
      if (!waiting_) waiting_ = port_->watch(queue_, accepting());
      return port_->accept();
    } catch (const std::system_error& error) {
      listenerLogger.logError("Cannot accept connections for now: {}", error.what());
      waiting_.reset();
      Timer::scheduleOneShot(1s, queue_, accepting());
      return nullptr;
    }
  }

  const std::unique_ptr<Port> port_;
  const SerialQueue queue_;
  const Delegate delegate_;
  Watch waiting_;
  std::vector<Guest> guests_;
};

Listener::Listener(Endpoint endpoint, SerialQueue queue, Delegate delegate)
    : endpoint_{std::move(endpoint)},
      acceptor_{
          std::make_shared<Acceptor>(Transport::current().listen(endpoint_), std::move(queue), std::move(delegate))} {}

Listener Listener::named(std::string_view serviceName, SerialQueue queue, Delegate delegate) {
  return {Endpoint{std::string{serviceName}}, std::move(queue), std::move(delegate)};
}

Listener Listener::ofThisUser(std::string_view serviceName, SerialQueue queue, Delegate delegate) {
  return {Endpoint::ofThisUser(serviceName), std::move(queue), std::move(delegate)};
}

Listener Listener::anonymous(SerialQueue queue, Delegate delegate) {
  const auto name = "msgport." + hexString(randomInFullRange<std::array<std::uint8_t, 16>>());
  return {Endpoint{name, Process::current().identity().userID}, std::move(queue), std::move(delegate)};
}

void Listener::resume() { acceptor_->resume(); }

}  // namespace platform::msgport
