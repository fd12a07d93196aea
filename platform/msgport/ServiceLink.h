#pragma once

#include "platform/msgport/Connection.h"
#include "platform/notices/Notices.h"
#include "platform/queue/Timer.h"

namespace platform::msgport {

/// A client's connection to a service, made again whenever the service starts or may have room again. Use it on its
/// queue.
class ServiceLink : public std::enable_shared_from_this<ServiceLink> {
 public:
  struct Service {
    std::string_view name;
    /// The service posts this notice once its clients can connect. Without one, the link connects only when it is used.
    std::string_view startedNotice;
  };
  struct Handlers {
    std::function<void(Connection&)> opened;  ///< It makes the first calls of each connection.
    /// It runs whenever a connection has ended, and whenever none could be made.
    std::function<void(Failure)> lost;
  };

  static std::shared_ptr<ServiceLink> open(const Service& service, const SerialQueue& queue, ExportedObject delegate,
                                           Handlers handlers = {});
  ~ServiceLink();

  /// Connects first if need be. Without a service, the calls on the result fail.
  Connection& connection();
  /// Ends the connection if there is one. The link makes another, which the service takes for a new client.
  void hangUp();

 private:
  enum class State {
    closed,    ///< The service is absent or has no room, as far as the link knows.
    open,      ///< The connection stands, or has not yet failed.
    outdated,  ///< A service has started since the connection was opened, so another is tried if that one ends.
  };

  ServiceLink(const Service& service, SerialQueue queue, ExportedObject delegate, Handlers handlers);

  void awaitStarts();
  void serviceStarted();
  void ended(Failure reason);

  const Endpoint endpoint_;
  const std::string startedNotice_;
  const SerialQueue queue_;
  const ExportedObject delegate_;
  const Handlers handlers_;
  NoticeObserver starts_;
  State state_ = State::closed;
  Timer nextAttempt_;
  std::shared_ptr<Connection> connection_;
};

}  // namespace platform::msgport
