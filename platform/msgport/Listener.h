#pragma once

#include "platform/msgport/Connection.h"

namespace platform::msgport {

/// Offers an endpoint until it is destroyed, which leaves its connections open. Clients can connect as soon as it
/// exists; they are let in after `resume`.
class Listener {
 public:
  /// Decides about a new connection on the listener's queue, which is the connection's too. It resumes one that it
  /// accepts, then or later. One that it refuses is closed.
  using Delegate = UniqueFunction<bool(const std::shared_ptr<Connection>&)>;

  /// Both throw `std::system_error`, as when a living process offers that service.
  static Listener named(std::string_view serviceName, SerialQueue queue, Delegate delegate);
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
