/*
 * Lets a process sample the radio's statistics through a user client that is bound to one run of
 * the driver. `open` checks the type and the driver but sends nothing to the radio; each `call`
 * then forwards one blocking get request to the port. Both references are weak, so an open client
 * keeps neither the port nor the driver's run alive.
 */
#include "platform/radioport/StatisticsClient.h"

#include "platform/drvbus/CountertapRecords.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/radioport/RadioPort.h"

namespace platform::radioport {

std::int32_t StatisticsClient::open(const std::weak_ptr<RadioPort>& port, const DriverLifetime& driver,
                                    drvbus::ConnectionType type, drvbus::Connection& connection) {
  if (type != drvbus::statistics::connectionType) return kernel::unsupported;
  if (driver.expired()) return kernel::noDevice;
  connection = drvbus::Connection{std::make_unique<StatisticsClient>(port, driver)};
  return 0;
}

drvbus::CallResult StatisticsClient::call(std::uint32_t selector, ByteView input, MutableBytes output) {
  if (selector != drvbus::statistics::sampleSelector) return {kernel::unsupported};
  // The locked pointer keeps the port alive while the request blocks.
  const auto port = port_.lock();
  if (!port) return {kernel::noDevice};
  const auto outcome =
      port->request(Role::infrastructure, drvbus::statistics::sampleRequest, Direction::get, 0, input, output);
  // The test comes last, because the news of a restart arrives before any answer of the new driver.
  if (driver_.expired()) return {kernel::noDevice};
  return {outcome.status, outcome.outputSize};
}

std::int32_t StatisticsClient::callAsync(std::uint32_t, ByteView, drvbus::NotificationPort::Sender) {
  return kernel::unsupported;
}

}  // namespace platform::radioport
