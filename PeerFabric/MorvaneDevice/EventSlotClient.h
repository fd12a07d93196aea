#pragma once

#include "PeerFabric/MorvaneDevice/CommandSender.h"
#include "platform/drvbus/Service.h"

namespace peerlink {

/// Receives an interface's events from a driver that has no event pipe. It opens a user client, through which the
/// driver writes each payload into a slot of our memory. Destroying it closes the connection.
class EventSlotClient {
 public:
  /// `handler` runs on a queue that targets `queue`. Throws `WiFiError`.
  static std::shared_ptr<EventSlotClient> start(const platform::drvbus::Service& service,
                                                platform::drvbus::ConnectionType type,
                                                const platform::SerialQueue& queue, const std::string& interfaceName,
                                                RawEventHandler handler);

  explicit EventSlotClient(RawEventHandler handler) : handler_{std::move(handler)} {}
  ~EventSlotClient();

 private:
  static constexpr std::uint32_t slotCount = 300;

  void complete(std::span<const std::uint64_t> arguments) const;
  void releaseSlot(std::uint32_t slot) const;

  const RawEventHandler handler_;
  bool hasStarted_ = false;
  ByteString slots_ = ByteString(slotCount * platform::drvbus::deviceRingSlotSize);
  std::optional<platform::drvbus::NotificationPort> port_;
  platform::drvbus::Connection connection_;  // Declared last, so that it closes before the slots are freed.
};

}  // namespace peerlink
