#pragma once

#include <atomic>
#include <map>
#include <mutex>

#include "platform/msgport/Frame.h"
#include "platform/msgport/Protocol.h"
#include "platform/msgport/Transport.h"
#include "platform/queue/Timer.h"

namespace platform::msgport {

class Outbox;

/// One end of a conversation between two processes, in which either side may call the other. Calls, results and the
/// invalidation arrive on its queue in the order in which they were sent, and none before `resume`. A peer that sends
/// what cannot be read, or that stops reading, loses its connection and is named in the log. So does a listener that
/// hangs while its client awaits an answer; a call as such may take as long as it likes.
///
/// A listener knows what each client costs it: the calls that are unanswered, and the messages that are unread. It
/// takes no further calls of one that costs too much until that has changed, so that whoever floods it waits for
/// themselves. All clients of a user share one account with a process, and one turn at a listener; only those of root
/// have their own. While the account is full, each of them has few calls at a time, and loses its connection if it is
/// far behind with reading.
///
/// A connection stays alive, and keeps its exported object alive, until one side invalidates it. Any thread may use
/// `call`, `resume` and `invalidate`. Use the other methods on its queue, or before `resume`.
class Connection : public std::enable_shared_from_this<Connection> {
 public:
  /// So many bytes the clients of a user may cost before their account is full. A service may tell a client of several
  /// changes and answer it at once, with the largest of messages.
  static constexpr std::size_t largestAccount = 4 * frame::largestSize;

  using InvalidationHandler = UniqueFunction<void(Failure)>;

  /// Opens the client's end, on which `delegate` takes the other side's calls. If nobody listens, the connection is
  /// invalidated with `noSuchService` when it is resumed. If a listener lets nobody in, that is `unresponsive`.
  static std::shared_ptr<Connection> open(const Endpoint& endpoint, SerialQueue queue, ExportedObject delegate = {});

  const SerialQueue& queue() const { return queue_; }
  const Peer& peer() const { return peer_; }
  /// Returns how many bytes wait because the peer is behind with reading. Any thread may call this.
  std::size_t backlogSize() const;

  /// Tells whether the client has a delegate of this protocol. That is known by the time its first call arrives.
  template <Protocol P>
  bool peerAnswersTo() const {
    return peerDelegateProtocol_ == P::protocolName;
  }

  /// Calls in any other protocol than the object's go unanswered, such as those still under way to the previous object.
  void setExportedObject(ExportedObject object);
  /// The handler runs once. The calls that still wait then fail for the same reason, so whoever repeats one of them
  /// already knows that it needs another connection.
  void setInvalidationHandler(InvalidationHandler handler);
  /// A listener that says nothing for so long while a client awaits an answer counts as hanging. The preset is 15 s. A
  /// listener that blocks its queue for longer needs more.
  void setLongestSilence(std::chrono::seconds limit);

  void resume();
  /// Awaits a sign of life. A client does this after a call without a result whose effect it waits for.
  void ping();
  /// Nothing more is sent or delivered, but what was sent before still reaches the peer.
  void invalidate() { end(Failure::invalidated); }

  /// `connection->call<&Calculator::add>(1, 2, [](Answer<int> sum) { ... })`
  template <auto method, class... Argument>
  void call(Argument&&... argument) {
    using Signature = detail::SignatureOf<method>;
    typename Signature::Arguments arguments{std::forward<Argument>(argument)...};
    Encoder body;
    Awaiting awaiting;
    const auto take = Overloaded{[&]<class Result>(Reply<Result>& reply) { awaiting = decoding(std::move(reply)); },
                                 [&](const auto& value) { body.write(value); }};
    std::apply([&](auto&... each) { (take(each), ...); }, arguments);
    sendCall(Signature::Owner::protocolName, detail::nameOf<method>(), body.bytes(), std::move(awaiting));
  }

 private:
  friend class Listener;
  class Registry;
  using Account = std::atomic<std::size_t>;  ///< It sums up what connections cost, in bytes.
  struct Turn;
  /// The handler for the encoded result of a call. If it throws `Malformed`, it can be called again with a failure.
  using Awaiting = UniqueFunction<void(Answer<ByteView>)>;

  enum class Side { client, listener };

  Connection(Side side, std::unique_ptr<Stream> stream, SerialQueue queue, Failure obstacle);
  /// A client's end without a stream names the obstacle.
  static std::shared_ptr<Connection> make(Side side, std::unique_ptr<Stream> stream, SerialQueue queue,
                                          Failure obstacle = {});

  template <class Result>
  static Awaiting decoding(Reply<Result> reply) {
    auto handler = reply.release();
    if (!handler) return {};
    return [handler = std::move(handler)](Answer<ByteView> answer) {
      const auto* result = std::get_if<ByteView>(&answer);
      handler(result ? Answer<Result>{decode<Result>(*result)} : Answer<Result>{std::get<Failure>(answer)});
    };
  }

  void sendCall(std::string_view protocol, std::string_view method, ByteView arguments, Awaiting awaiting);
  void sendReturn(std::uint64_t replyID, const Answer<Encoder>& answer);
  bool send(const frame::Header& header, ByteView body = {});
  void fail(Awaiting awaiting, Failure failure) const;
  Awaiting takeAwaiting(std::uint64_t replyID);
  std::map<std::uint64_t, Awaiting> takeAllAwaiting();

  void checkPeer();

  std::shared_ptr<void> charge(std::size_t cost);
  void pay(std::size_t cost);
  bool isAccountFull() const;
  bool isInDebt() const;
  void readOn();
  void checkWaitingClient();

  void startReading();
  static void begin(Turn& turn);
  void read();
  void deliver(ByteView frame);
  void receive(const frame::Hello& hello, Decoder& body);
  void receive(const frame::Call& call, Decoder& body);
  void receive(const frame::Return& result, Decoder& body);
  void receive(const frame::Farewell& farewell, Decoder& body);

  void turnAway(Failure reason);
  /// Returns false if the connection had already ended. The first reason is the one that is reported.
  bool end(Failure reason);
  void finish();
  void release();

  const bool isClient_;  // A daemon never gives up a silent client, which its user may have suspended.
  const Failure obstacle_;
  const SerialQueue queue_;
  const Peer peer_;
  std::shared_ptr<Stream> stream_;
  const std::shared_ptr<Outbox> outbox_;
  Registry& registry_;
  const std::shared_ptr<Account> account_;
  std::shared_ptr<Turn> turn_;
  std::uint64_t number_ = 0;  // This is the connection's key in the registry.

  Watch readable_;
  crypto::SecretBytes received_;                     // It holds the frames that are not yet delivered.
  std::optional<std::string> peerDelegateProtocol_;  // It is set by the client's hello; a listener sends none.
  int silentIntervals_ = 0;  // It counts how often `checkPeer` has heard nothing from the peer since its last message.
  int mostSilentIntervals_ = 3;
  ExportedObject exportedObject_;
  InvalidationHandler invalidationHandler_;
  bool isReleased_ = false;

  std::atomic<std::size_t> debt_ = 0;        // It is this connection's part of the account.
  std::atomic<bool> awaitsPayment_ = false;  // The client's next call is taken once its debt is smaller.
  Timer clientCheck_;                        // It runs while calls of the client wait here, for that or for their turn.

  std::mutex mutex_;
  std::atomic<std::optional<Failure>> ending_;  // It is only written with the lock held.
  std::uint64_t lastReplyID_ = 0;
  std::map<std::uint64_t, Awaiting> awaiting_;
  Timer peerCheck_;  // It is armed while a client awaits an answer.
};

}  // namespace platform::msgport
