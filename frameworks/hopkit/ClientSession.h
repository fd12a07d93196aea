#pragma once

#include <atomic>

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/PeerlinkMsgportConnection.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"

namespace hopkit {

/// The client's side of an object that exists in the daemon for as long as their connection does. Publisher,
/// subscriber, data session and monitor each derive their delegate from this class. It makes sure that the user is told
/// of the end exactly once, and of nothing after that.
class ClientSession : public std::enable_shared_from_this<ClientSession> {
 public:
  using EndHandler = std::function<void(const Error&)>;

  /// Asks the daemon to create its side. The session lasts until it ends or the returned pointer is released.
  template <auto create, class Delegate, class Session, class Configuration>
  static std::shared_ptr<ClientSession> start(std::shared_ptr<Session> session, PeerlinkEndpointType type,
                                              const platform::SerialQueue& queue, Configuration configuration) {
    session->connect(type, queue, platform::msgport::ExportedObject::as<Delegate>(session));
    session->template request<create>(platform::weakly(session->weak_from_this(), &ClientSession::created),
                                      std::move(configuration));
    return {session.get(), [session](ClientSession*) { session->abandon(); }};
  }

  /// Makes a call that has no result.
  template <auto method, class... Argument>
  void notify(Argument... argument) {
    connection_->call<method>(std::move(argument)...);
  }

  /// Asks the daemon to end its side, which it reports by a call of its own.
  template <auto method>
  void cancel() {
    notify<method>();
    connection_->ping();
  }

  /// Makes a call whose result is a code.
  template <auto method, class... Argument>
  void request(Completion completion, Argument... argument) {
    notify<method>(std::move(argument)..., unlessAbandoned([completion](const Answer<PeerlinkError>& answer) {
                     if (completion) completion(errorIn(answer));
                   }));
  }

  /// Makes a call whose result is a code and a value.
  template <auto method, class T, class... Argument>
  void query(ResultHandler<T> handler, Argument... argument) {
    notify<method>(std::move(argument)..., unlessAbandoned([handler](const Answer<CodeAnd<T>>& answer) {
                     const auto* result = std::get_if<CodeAnd<T>>(&answer);
                     if (result == nullptr) return handler(Error{std::get<platform::msgport::Failure>(answer)});
                     if (result->second) return handler(*result->second);
                     handler(errorIn(result->first).value_or(Error{PeerlinkError::unavailable}));
                   }));
  }

  /// Returns none for `success`.
  static std::optional<Error> errorIn(const platform::msgport::Answer<PeerlinkError>& answer);

 protected:
  explicit ClientSession(EndHandler ended) : ended_{std::move(ended)} {}

  /// Calls a handler of the user, if there is one and the session has not ended.
  template <class... Argument>
  void tell(const auto& handler, Argument&&... argument) const {
    if (handler && !hasEnded_) handler(std::forward<Argument>(argument)...);
  }

  void end(const Error& error);

 private:
  template <class T>
  using Answer = platform::msgport::Answer<T>;

  auto unlessAbandoned(auto handler) {
    return platform::weakly(weak_from_this(),
                            [handler = std::move(handler)](const ClientSession& self, const auto& answer) {
                              if (!self.isAbandoned_) handler(answer);
                            });
  }

  void connect(PeerlinkEndpointType type, const platform::SerialQueue& queue,
               platform::msgport::ExportedObject delegate);
  void created(const std::optional<Error>& error);
  void abandon();

  const EndHandler ended_;
  std::mutex mutex_;  // The queue may end the session before `connect` has stored the connection.
  std::optional<PeerlinkMsgportConnection> connection_;
  std::atomic<bool> hasEnded_ = false;
  std::atomic<bool> isAbandoned_ = false;
};

}  // namespace hopkit
