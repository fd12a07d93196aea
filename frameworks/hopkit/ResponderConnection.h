#pragma once

#include <atomic>

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/PeerlinkMsgportConnection.h"

namespace hopkit {

/// Keeps a responder on the daemon's peer-to-peer endpoint for as long as this object exists. The first request creates
/// the responder, and so does the next request after the daemon has refused or gone. Any thread may call; each handler
/// runs once on the queue.
class ResponderConnection {
 public:
  using LossHandler = std::function<void(const Error&)>;

  /// `lost` is called each time that a responder ends before this object does. It may be empty.
  ResponderConnection(PeerlinkMsgportResponderType type, platform::SerialQueue queue, LossHandler lost,
                      platform::msgport::ExportedObject delegate = {})
      : type_{type}, queue_{std::move(queue)}, lost_{std::move(lost)}, delegate_{std::move(delegate)} {}
  ~ResponderConnection();

  template <auto method, class T, class... Argument>
  void request(ResultHandler<T> handler, Argument... argument) {
    const auto [connection, fate] = currentAttempt();
    connection.template call<method>(std::move(argument)..., [fate = fate, handler = std::move(handler)](
                                                                 const platform::msgport::Answer<T>& answer) {
      if (const auto* result = std::get_if<T>(&answer)) return handler({boost::system::in_place_value, *result});
      handler(fate->refusal.value_or(Error{std::get<platform::msgport::Failure>(answer)}));
    });
  }

 private:
  struct Fate {
    std::atomic<bool> isOver = false;
    // If the daemon refused the responder, the calls behind it fail with this error. It is used only on the queue.
    std::optional<Error> refusal;
    bool wasAccepted = false;  // It is used only on the queue.
  };
  struct Attempt {
    PeerlinkMsgportConnection connection;
    std::shared_ptr<Fate> fate;
  };

  Attempt currentAttempt();
  Attempt connect() const;

  const PeerlinkMsgportResponderType type_;
  const platform::SerialQueue queue_;
  const LossHandler lost_;
  const platform::msgport::ExportedObject delegate_;
  std::mutex mutex_;
  std::optional<Attempt> attempt_;
};

}  // namespace hopkit
