#pragma once

#include "platform/drvbus/Connection.h"

namespace platform::radioport {

class RadioPort;

/// The user client through which a process takes samples of the statistics channels.
class StatisticsClient final : public drvbus::UserClient {
 public:
  /// Expires when the run of the driver ends for which the client was opened.
  using DriverLifetime = std::weak_ptr<const void>;

  /// Returns 0 and fills `connection`, or returns one of `kernel`.
  static std::int32_t open(const std::weak_ptr<RadioPort>& port, const DriverLifetime& driver,
                           drvbus::ConnectionType type, drvbus::Connection& connection);

  StatisticsClient(std::weak_ptr<RadioPort> port, DriverLifetime driver)
      : port_{std::move(port)}, driver_{std::move(driver)} {}

  drvbus::CallResult call(std::uint32_t selector, ByteView input, MutableBytes output) override;
  std::int32_t callAsync(std::uint32_t selector, ByteView input, drvbus::NotificationPort::Sender completion) override;
  std::shared_ptr<drvbus::EventRing> mapEventRing() override { return nullptr; }

 private:
  const std::weak_ptr<RadioPort> port_;
  const DriverLifetime driver_;
};

}  // namespace platform::radioport
