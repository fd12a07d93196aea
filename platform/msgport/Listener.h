#pragma once

#include "platform/msgport/Connection.h"

namespace platform::msgport {

/// Offers an endpoint until it is destroyed, which leaves its connections open. Clients can connect as soon as it
/// exists; they are let in after `resume`.
class Listener {
 public:
  /// So many connections the users share; root neither counts nor is turned away. Once they are all taken, a user who
  /// has fewer than another takes one from whoever has most. Anybody else is turned away as `busy`.
  static constexpr std::size_t mostConnections = 128;

  /// Decides whether to accept a new connection. It runs on the listener's queue, which is the connection's queue too.
  /// The delegate must resume a connection that it accepts, at once or later. A refused connection is closed.
  using Delegate = UniqueFunction<bool(const std::shared_ptr<Connection>&)>;

  /// All three throw `std::system_error`, for example if a running process already offers the service.
  static Listener named(std::string_view serviceName, SerialQueue queue, Delegate delegate);
  /// Offers `Endpoint::ofThisUser(serviceName)`. The delegate still decides which users it admits.
  static Listener ofThisUser(std::string_view serviceName, SerialQueue queue, Delegate delegate);
  static Listener anonymous(SerialQueue queue, Delegate delegate);

  const Endpoint& endpoint() const { return endpoint_; }
  void resume();

 private:
  class Acceptor;

  Listener(Endpoint endpoint, SerialQueue queue, Delegate delegate);

  Endpoint endpoint_;
  std::shared_ptr<Acceptor> acceptor_;
};

}  // namespace platform::msgport
