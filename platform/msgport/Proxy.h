#pragma once

#include "platform/msgport/Connection.h"

namespace platform::msgport {

/// Calls the protocol `P` on the peer of a connection, or directly on an object of this process. The calls of an empty
/// proxy go unanswered. A proxy keeps neither the connection nor the object alive.
///
///     client_.call<&Delegate::subscribeStarted>(instanceID);
template <Protocol P>
class Proxy {
 public:
  Proxy() = default;
  explicit Proxy(const std::shared_ptr<Connection>& remote) : remote_{remote} {}
  explicit Proxy(const std::shared_ptr<P>& local) : local_{local} {}

  template <auto method, class... Argument>
    requires std::same_as<typename detail::SignatureOf<method>::Owner, P>
  void call(Argument&&... argument) const {
    if (const auto connection = remote_.lock())
      return connection->template call<method>(std::forward<Argument>(argument)...);
    typename detail::SignatureOf<method>::Arguments arguments{std::forward<Argument>(argument)...};
    if (const auto object = local_.lock()) {
      std::apply([&](auto&... each) { (*object.*method)(std::move(each)...); }, arguments);
    }
  }

  /// Returns the object if it belongs to this process.
  std::shared_ptr<P> local() const { return local_.lock(); }

  explicit operator bool() const { return !remote_.expired() || !local_.expired(); }
  bool operator==(const Proxy& other) const {
    return remote_.lock() == other.remote_.lock() && local() == other.local();
  }

 private:
  std::weak_ptr<Connection> remote_;
  std::weak_ptr<P> local_;
};

}  // namespace platform::msgport
