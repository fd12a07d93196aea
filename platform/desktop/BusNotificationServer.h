#pragma once

#include <set>

#include "platform/desktop/Bus.h"
#include "platform/desktop/NotificationServer.h"

namespace platform {

/// The desktop's notification server, org.freedesktop.Notifications on the session bus.
class BusNotificationServer final : public NotificationServer {
 public:
  BusNotificationServer(SerialQueue queue, Handlers handlers);

  void show(const Notification& notification, Shown shown) override;
  void close(Number number) override;
  std::string serverName() const override { return serverName_; }
  void closeLeftover(const std::string& serverName, Number number) override;
  void finish() override;

 private:
  void notify(const BusMessage& capabilities, const Notification& notification, Shown shown);
  void handleSignal(const BusMessage& signal);
  void loseBanners();

  const Handlers handlers_;
  const std::shared_ptr<Bus> bus_;
  std::string serverName_;  ///< The unique name of the server that has our banners.
  std::set<Number> banners_;
};

}  // namespace platform
