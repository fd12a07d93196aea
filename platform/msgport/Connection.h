#pragma once

#include <atomic>
#include <map>
#include <mutex>

#include "platform/msgport/Frame.h"
#include "platform/msgport/Protocol.h"
#include "platform/msgport/Transport.h"

namespace platform::msgport {

class Outbox;

/// One end of a conversation between two processes, in which either side may call the other. Calls, results and the
/// invalidation arrive on its queue in the order in which they were sent, and none before `resume`. A peer that sends
/// what cannot be read, or that stops reading, loses its connection and is named in the log.
///
/// It lives, and keeps its exported object alive, until one side invalidates it. `call`, `resume` and `invalidate`
/// are for any thread; the rest is for its queue, or for its maker before `resume`.
class Connection : public std::enable_shared_from_this<Connection> {
 public:
  using InvalidationHandler = UniqueFunction<void(Failure)>;

  /// The client's end, on which `delegate` takes the other side's calls. If nobody listens, it is invalidated with
  /// `noSuchService` when it is resumed.
  static std::shared_ptr<Connection> open(const Endpoint& endpoint, SerialQueue queue, ExportedObject delegate = {});

  const SerialQueue& queue() const { return queue_; }
  const Peer& peer() const { return peer_; }

  /// Whether the client has a delegate of this protocol. Known by the time its first call arrives.
  template <Protocol P>
  bool peerAnswersTo() const {
    return peerDelegateProtocol_ == P::protocolName;
  }

  /// Calls in another protocol than the object's, such as those under way to the one before it, go unanswered.
  void setExportedObject(ExportedObject object);
  /// Runs once, after the calls that still wait have failed for the same reason.
  void setInvalidationHandler(InvalidationHandler handler);

  void resume();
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
  /// Takes the encoded result of a call. If that throws `Malformed`, it can still take a failure.
  using Awaiting = UniqueFunction<void(Answer<ByteView>)>;

  Connection(std::unique_ptr<Stream> stream, SerialQueue queue);
  static std::shared_ptr<Connection> make(std::unique_ptr<Stream> stream, SerialQueue queue);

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
  void sendReturn(std::uint64_t replyID, const Answer<ByteString>& answer);
  bool send(const frame::Header& header, ByteView body = {});
  void fail(Awaiting awaiting, Failure failure) const;
  Awaiting takeAwaiting(std::uint64_t replyID);
  std::map<std::uint64_t, Awaiting> takeAllAwaiting();

  void startReading();
  void read();
  void deliver(ByteView frame);
  void receive(const frame::Hello& hello, Decoder& body);
  void receive(const frame::Call& call, Decoder& body);
  void receive(const frame::Return& result, Decoder& body);
  void receive(const frame::Farewell& farewell, Decoder& body);

  void turnAway(Failure reason);
  /// True for the first to end it, whose reason counts.
  bool end(Failure reason);
  void finish();
  void release();

  const SerialQueue queue_;
  const Peer peer_;
  std::shared_ptr<Stream> stream_;
  const std::shared_ptr<Outbox> outbox_;
  Registry& registry_;
  std::uint64_t number_ = 0;  // in the registry

  Watch readable_;
  ByteString received_;                              // the beginning of a frame
  std::optional<std::string> peerDelegateProtocol_;  // none until the client's hello
  ExportedObject exportedObject_;
  InvalidationHandler invalidationHandler_;
  bool isReleased_ = false;

  std::mutex mutex_;
  std::atomic<std::optional<Failure>> ending_;  // set with the lock held
  std::uint64_t lastReplyID_ = 0;
  std::map<std::uint64_t, Awaiting> awaiting_;
};

}  // namespace platform::msgport
