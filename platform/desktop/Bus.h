#pragma once

#include <functional>
#include <map>
#include <variant>

#include "platform/desktop/BusMessage.h"
#include "platform/queue/DescriptorSource.h"

namespace platform {

/// A connection to a D-Bus message bus of the host. It has no thread: it belongs to one queue, on which its handlers
/// run later, and never after its destruction. It connects at the first call, and again at the next after a loss.
class Bus : public std::enable_shared_from_this<Bus> {
 public:
  enum class Kind { session, system };

  /// The object that a call goes to.
  struct Object {
    std::string service;
    const char* path;
    const char* interface;
  };

  struct Subscription {
    std::vector<std::string> matchRules;
    /// Gets the broadcasts that match a rule, and every signal that anybody sends straight to this connection.
    std::function<void(const BusMessage&)> signal;
    std::function<void()> connectionLost;
  };

  using Arguments = std::function<void(BusMessage&)>;
  using Answer = std::variant<BusMessage, std::string>;  ///< It holds the reply, or the reason why there is none.
  using AnswerHandler = UniqueFunction<void(const Answer&)>;

  static constexpr char ownName[] = "org.freedesktop.DBus";  ///< The bus itself sends under this name.

  /// Make it with `std::make_shared`.
  Bus(Kind kind, SerialQueue queue, Subscription subscription);

  /// A call has no time limit, because a late reply may still name something that must be undone. The bus answers in
  /// place of a service that dies.
  void call(const Object& object, const char* method, const Arguments& arguments, AnswerHandler handler = {});

  /// Blocks until all calls are answered or `limit` has passed, and runs the handlers meanwhile.
  void finish(TimeInterval limit);

 private:
  struct Close {
    void operator()(sd_bus* bus) const { sd_bus_close_unref(bus); }
  };

  void connect();
  std::uint64_t send(const Object& object, const char* method, const Arguments& arguments);
  void process();
  void deliver(BusMessage message);
  void watchDescriptor();
  void disconnect(const std::string& reason);

  const Kind kind_;
  const SerialQueue queue_;
  const Subscription subscription_;
  std::unique_ptr<sd_bus, Close> connection_;
  DescriptorSource readable_;
  DescriptorSource writable_;
  std::map<std::uint64_t, AnswerHandler> awaiting_;  ///< The key is the call's serial number.
};

}  // namespace platform
