#pragma once

#include "platform/msgport/Connection.h"
#include "platform/notices/Notices.h"
#include "platform/queue/Timer.h"

namespace wavekit {

/// A connection to a service of the radio daemon that is made again whenever the daemon starts or may have room again.
/// Use it on its queue.
class DaemonLink : public std::enable_shared_from_this<DaemonLink> {
 public:
  /// `lost` runs whenever a connection has ended, and whenever none could be made.
  static std::shared_ptr<DaemonLink> open(
      std::string_view serviceName, const platform::SerialQueue& queue, platform::msgport::ExportedObject delegate,
      platform::Task lost = [] {});
  ~DaemonLink();

  /// Connects first if need be. Without a daemon, the calls on the result fail.
  platform::msgport::Connection& connection();
  void invalidate();

 private:
  enum class State {
    closed,       ///< There is no daemon, as far as the link knows.
    open,         ///< The connection stands, or has not yet failed.
    outdated,     ///< A daemon has started since the connection was opened, so another is tried if that one ends.
    invalidated,  ///< The owner has ended the link for good.
  };

  DaemonLink(std::string_view serviceName, platform::SerialQueue queue, platform::msgport::ExportedObject delegate,
             platform::Task lost);

  void daemonStarted();
  void ended(platform::msgport::Failure reason);

  const platform::msgport::Endpoint endpoint_;
  const platform::SerialQueue queue_;
  platform::msgport::ExportedObject delegate_;
  const platform::Task lost_;
  platform::NoticeObserver starts_;
  State state_ = State::closed;
  platform::Timer nextAttempt_;
  std::shared_ptr<platform::msgport::Connection> connection_;
};

}  // namespace wavekit
