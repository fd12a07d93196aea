#include "platform/msgport/Connection.h"

#include <system_error>

#include "platform/log/LogHandle.h"
#include "platform/msgport/Outbox.h"
#include "platform/system/Users.h"

namespace platform::msgport {
namespace {

constexpr LogHandle logger{"morvanesys.msgport", "connection"};
constexpr std::chrono::seconds peerCheckInterval{5};

/// How many bytes a client may cost its listener before its next call must wait. Until it is answered, a call costs its
/// own size and what a service usually keeps for it. A message costs its size until the client has taken it.
constexpr std::size_t largestDebt = 256 << 10, costOfCall = 1 << 10;
/// While its user's account is full, a client may still have a few small calls unanswered. With fewer, it could neither
/// cancel a call nor answer what its listener asks meanwhile, and the call would never end.
constexpr std::size_t largestDebtOnFullAccount = 8 * costOfCall;
/// A client may make many calls at once, which costs only its own memory.
constexpr std::size_t largestAccountOfCaller = 32 << 20;

/// A turn is short, because each of a hundred users may use up their own before a quiet client gets one.
constexpr TimeInterval longestTurn = 1ms;

}  // namespace

/// Owns the open connections of a process, and closes them when it ends, as the kernel would.
class Connection::Registry {
 public:
  ~Registry() {
    for (const auto& [_, connection] : open_) connection->ending_ = Failure::invalidated;
    for (const auto& [_, connection] : open_) connection->release();
  }

  void add(const std::shared_ptr<Connection>& connection) {
    const std::lock_guard lock{mutex_};
    open_.emplace(connection->number_ = ++lastNumber_, connection);
  }

  void remove(const Connection& connection) {
    const std::lock_guard lock{mutex_};
    open_.erase(connection.number_);
  }

  std::shared_ptr<Account> accountOf(std::uint32_t userID) {
    const std::lock_guard lock{mutex_};
    auto& account = accounts_[userID];
    if (!account || userID == rootUserID) account = std::make_shared<Account>();
    return account;
  }

 private:
  std::mutex mutex_;
  std::uint64_t lastNumber_ = 0;
  // The order is by age and not by address, so that a simulation is repeatable.
  std::map<std::uint64_t, std::shared_ptr<Connection>> open_;
  std::map<std::uint32_t, std::shared_ptr<Account>> accounts_;
};

/// The time that connections share to deliver their messages. Whichever uses up the last of it puts the next turn at
/// the end of their queue, and only that queue uses this.
struct Connection::Turn {
  TimeInterval left = longestTurn;
  std::deque<std::weak_ptr<Connection>> waiting;
};

Connection::Connection(Side side, std::unique_ptr<Stream> stream, SerialQueue queue, Failure obstacle)
    : isClient_{side == Side::client},
      obstacle_{obstacle},
      queue_{std::move(queue)},
      peer_{stream ? stream->peer() : Peer{}},
      stream_{std::move(stream)},
      outbox_{stream_ ? std::make_shared<Outbox>(stream_, queue_) : nullptr},
      registry_{Process::current().the<Registry>()},
      account_{isClient_ ? std::make_shared<Account>() : registry_.accountOf(peer_.userID)},
      turn_{std::make_shared<Turn>()},
      peerDelegateProtocol_{isClient_ ? std::optional{""} : std::nullopt} {}

std::shared_ptr<Connection> Connection::make(Side side, std::unique_ptr<Stream> stream, SerialQueue queue,
                                             Failure obstacle) {
  std::shared_ptr<Connection> connection{new Connection{side, std::move(stream), std::move(queue), obstacle}};
  connection->registry_.add(connection);
  return connection;
}

std::shared_ptr<Connection> Connection::open(const Endpoint& endpoint, SerialQueue queue, ExportedObject delegate) {
  std::unique_ptr<Stream> stream;
  auto obstacle = Failure::noSuchService;
  try {
    stream = Transport::current().connect(endpoint);
  } catch (const std::system_error& error) {
    logger.logError("Cannot connect to {}: {}", endpoint.name, error.what());
    obstacle = error.code() == std::errc::resource_unavailable_try_again ? Failure::unresponsive : Failure::busy;
  }
  if (stream && endpoint.owner() && stream->peer().userID != endpoint.owner()) stream.reset();
  auto connection = make(Side::client, std::move(stream), std::move(queue), obstacle);
  connection->send(frame::Hello{.delegateProtocol = std::string{delegate.protocolName()}});
  connection->exportedObject_ = std::move(delegate);
  return connection;
}

void Connection::setExportedObject(ExportedObject object) {
  if (!isReleased_) std::swap(exportedObject_, object);
}

void Connection::setInvalidationHandler(InvalidationHandler handler) {
  if (!isReleased_) std::swap(invalidationHandler_, handler);
}

void Connection::setLongestSilence(std::chrono::seconds limit) {
  mostSilentIntervals_ = static_cast<int>(limit / peerCheckInterval);
}

std::size_t Connection::backlogSize() const { return outbox_ ? outbox_->backlogSize() : 0; }

void Connection::resume() { queue_.async(weakly(weak_from_this(), &Connection::startReading)); }

// Sending

void Connection::sendCall(std::string_view protocol, std::string_view method, ByteView arguments, Awaiting awaiting) {
  frame::Call call{std::string{protocol}, std::string{method}};
  std::unique_lock lock{mutex_};
  if (const auto ending = ending_.load()) {
    lock.unlock();
    return fail(std::move(awaiting), *ending);
  }
  if (awaiting) awaiting_.emplace(call.replyID.emplace(++lastReplyID_), std::move(awaiting));
  if (call.replyID && isClient_ && !peerCheck_) {
    peerCheck_ = {peerCheckInterval, queue_, peerCheckInterval, weakly(weak_from_this(), &Connection::checkPeer)};
  }
  lock.unlock();
  if (!send(call, arguments) && call.replyID) fail(takeAwaiting(*call.replyID), Failure::tooLong);
}

void Connection::sendReturn(std::uint64_t replyID, const Answer<Encoder>& answer) {
  const auto* result = std::get_if<Encoder>(&answer);
  if (result != nullptr && send(frame::Return{replyID}, result->bytes())) return;
  send(frame::Return{replyID, result != nullptr ? Failure::tooLong : Failure::unanswered});
}

/// No object takes a call without a protocol, so the other end of the connection answers it at once.
void Connection::ping() {
  sendCall("", "", {}, [](const Answer<ByteView>&) {});
}

/// Returns false for a message that is too long. Any other failure ends the connection.
bool Connection::send(const frame::Header& header, ByteView body) {
  if (!outbox_ || ending_.load()) return true;
  auto frame = frame::make(header, body);
  if (!frame) {
    logger.logError("Not sending a message of {} bytes to {}: it is too long", body.size(), peer_);
    return false;
  }
  const auto bytes = crypto::SecretBytes::adopt(*std::move(frame));
  if (!isAccountFull() || outbox_->backlogSize() <= largestDebt) {
    outbox_->send(bytes.bytes(), charge(bytes.size()));
  } else if (end(Failure::overrun)) {
    logger.logError("Closing the connection to {}: it does not read its messages", peer_);
  }
  return true;
}

void Connection::fail(Awaiting awaiting, Failure failure) const {
  if (awaiting) queue_.async([awaiting = std::move(awaiting), failure] { awaiting(failure); });
}

Connection::Awaiting Connection::takeAwaiting(std::uint64_t replyID) {
  const std::lock_guard lock{mutex_};
  auto entry = awaiting_.extract(replyID);
  if (awaiting_.empty()) peerCheck_ = {};
  return entry ? std::move(entry.mapped()) : Awaiting{};
}

std::map<std::uint64_t, Connection::Awaiting> Connection::takeAllAwaiting() {
  const std::lock_guard lock{mutex_};
  peerCheck_ = {};
  return std::exchange(awaiting_, {});
}

/// Gives up a peer that leaves its pings unanswered. Intervals are counted instead of time, so that a peer that was
/// asleep or stopped together with us gets its chance to answer.
void Connection::checkPeer() {
  if (!readable_) return;  // Messages may be waiting here.
  if (++silentIntervals_ == mostSilentIntervals_) {
    if (end(Failure::unresponsive)) logger.logError("Closing the connection to {}: it does not answer", peer_);
    return;
  }
  ping();
}

// Receiving

/// The peer costs so much more until the result is released, which any thread may do.
std::shared_ptr<void> Connection::charge(std::size_t cost) {
  debt_ += cost;
  *account_ += cost;
  return {nullptr, [cost, account = account_, pay = weakly(weak_from_this(), &Connection::pay)](void*) mutable {
            *account -= cost;
            pay(cost);
          }};
}

void Connection::pay(std::size_t cost) {
  debt_ -= cost;
  if (awaitsPayment_ && !isInDebt()) queue_.async(weakly(weak_from_this(), &Connection::readOn));
}

bool Connection::isAccountFull() const { return *account_ > (isClient_ ? largestAccountOfCaller : largestAccount); }
bool Connection::isInDebt() const {
  return !isClient_ && debt_ > (isAccountFull() ? largestDebtOnFullAccount : largestDebt);
}

void Connection::readOn() {
  if (!isInDebt() && awaitsPayment_.exchange(false)) read();
}

/// The end of a client lies behind its waiting calls, and so do its pings. Nobody takes the answers once it has gone,
/// so what is left of its calls is dropped. Until then it is told that this side is alive.
void Connection::checkWaitingClient() {
  if (stream_->hasHungUp()) {
    end(Failure::peerGone);
  } else {
    send(frame::Call{});
    readOn();  // Other connections may have emptied the user's account.
  }
}

/// Closes the connection if there is no descriptor left.
void Connection::startReading() {
  if (!outbox_) end(obstacle_);
  if (ending_.load() || readable_) return;
  // The check goes on for a client that has hung up, because more of its calls may lie in the stream.
  if (clientCheck_ && !stream_->hasHungUp()) clientCheck_ = {};
  try {
    readable_ = stream_->watch(Stream::Direction::read, queue_, weakly(weak_from_this(), &Connection::read));
  } catch (const std::system_error& error) {
    logger.logError("Closing the connection to {}: {}", peer_, error.what());
    turnAway(Failure::busy);
  }
}

/// Lets the waiting connections read on in the order in which they came, as far as the turn lasts.
void Connection::begin(Turn& turn) {
  turn.left = longestTurn;
  while (turn.left > 0ms && !turn.waiting.empty()) {
    const auto next = turn.waiting.front().lock();
    turn.waiting.pop_front();
    if (next) next->read();
  }
}

/// Reads one portion for each call, so that a peer that never pauses cannot monopolise the queue. A portion may hold a
/// thousand costly calls, so those that do not fit into one turn wait for the next, and the stream is not watched
/// meanwhile.
void Connection::read() {
  if (readable_) {
    std::array<std::uint8_t, 32 * 1024> portion;
    const auto count = stream_->read(portion);
    if (!count) {
      end(Failure::peerGone);
      return;
    }
    received_.append(ByteView{portion}.first(*count));
    crypto::wipe(MutableBytes{portion}.first(*count));
  }

  const bool hasTurn = turn_->left > 0ms;
  const auto endOfTurn = now() + turn_->left;
  bool isTurnOver = false, mustWait = isInDebt();
  auto rest = received_.bytes(), following = rest;
  try {
    while (const auto frame = ending_.load() || mustWait ? std::nullopt : frame::take(following)) {
      isTurnOver = now() >= endOfTurn;
      if (isTurnOver) break;
      rest = following;
      deliver(*frame);
      mustWait = isInDebt();
    }
  } catch (const Malformed& error) {
    logger.logError("Closing the connection to {}: {}", peer_, error.what());
    turnAway(Failure::malformed);
  }
  received_.removePrefix(received_.size() - rest.size());
  turn_->left = endOfTurn - now();
  if (hasTurn && turn_->left <= 0ms) queue_.async([turn = turn_] { begin(*turn); });

  if (ending_.load()) return;
  if (!isTurnOver && !mustWait) return startReading();
  readable_.reset();
  if (!isClient_ && !clientCheck_) {
    clientCheck_ = {peerCheckInterval, queue_, peerCheckInterval,
                    weakly(weak_from_this(), &Connection::checkWaitingClient)};
  }
  if (!mustWait) return turn_->waiting.push_back(weak_from_this());
  awaitsPayment_ = true;
  pay(0);  // Another thread may have paid before it could see that.
}

void Connection::deliver(ByteView frame) {
  silentIntervals_ = 0;
  Decoder body{frame};
  const auto header = body.read<frame::Header>();
  if (std::holds_alternative<frame::Hello>(header) == peerDelegateProtocol_.has_value()) {
    throw Malformed{"a hello must come first, and only then"};
  }
  std::visit([&](const auto& known) { receive(known, body); }, header);
}

void Connection::receive(const frame::Hello& hello, Decoder& body) {
  body.expectEnd();
  if (hello.version != frame::Hello::currentVersion)
    throw Malformed{fmt::format("it speaks version {}", hello.version)};
  peerDelegateProtocol_ = hello.delegateProtocol;
}

void Connection::receive(const frame::Call& call, Decoder& body) {
  // A call costs as much if nobody waits for its answer.
  Reply<Encoder> reply =
      weakly(weak_from_this(), [replyID = call.replyID, cost = charge(costOfCall + body.rest().size())](
                                   Connection& self, const Answer<Encoder>& answer) {
        if (replyID) self.sendReturn(*replyID, answer);
      });
  const auto object = exportedObject_;  // The call may replace the exported object.
  if (!object || call.protocol != object.protocolName()) return;
  try {
    object.call(call.method, body, reply);
  } catch (const Malformed& error) {
    reply.release();  // The farewell tells the caller more than `unanswered` would.
    throw Malformed{fmt::format("{:.64}: {}", call.method, error.what())};
  }
}

void Connection::receive(const frame::Return& result, Decoder& body) {
  auto awaiting = takeAwaiting(result.replyID);
  if (!awaiting) throw Malformed{"it answers a call that was not made"};
  try {
    awaiting(result.failure ? Answer<ByteView>{*result.failure} : Answer<ByteView>{body.rest()});
  } catch (const Malformed&) {
    awaiting(Failure::malformed);
    throw;
  }
}

void Connection::receive(const frame::Farewell& farewell, Decoder&) { end(farewell.reason); }

// Ending

void Connection::turnAway(Failure reason) {
  send(frame::Farewell{reason});
  end(reason);
}

bool Connection::end(Failure reason) {
  const std::lock_guard lock{mutex_};
  if (ending_.load()) return false;
  ending_ = reason;
  queue_.async([self = shared_from_this()] { self->finish(); });
  return true;
}

void Connection::finish() {
  const auto reason = *ending_.load();
  if (const auto handler = std::move(invalidationHandler_)) handler(reason);
  for (const auto& [_, awaiting] : takeAllAwaiting()) awaiting(reason);
  release();
  registry_.remove(*this);
}

/// Closes the stream and breaks the cycles that run through handlers and the exported object.
void Connection::release() {
  isReleased_ = true;
  readable_.reset();
  clientCheck_ = {};
  stream_.reset();
  if (outbox_) ending_.load() == Failure::overrun ? outbox_->abandon() : outbox_->close();
  const auto object = std::exchange(exportedObject_, {});
  const auto handler = std::move(invalidationHandler_);
  const auto unanswered = takeAllAwaiting();
}

}  // namespace platform::msgport
