#include "PeerFabric/MorvaneDevice/EventSlotClient.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;

constexpr auto logger = loggerFor(LogCategory::userClient);

constexpr std::uint64_t highestEventCode = 0x7FFF'FFFE;

}  // namespace

std::shared_ptr<EventSlotClient> EventSlotClient::start(const drvbus::Service& service, drvbus::ConnectionType type,
                                                        const SerialQueue& queue, const std::string& interfaceName,
                                                        RawEventHandler handler) {
  auto client = std::make_shared<EventSlotClient>(std::move(handler));
  if (service.open(type, client->connection_) != 0) {
    logger.logFault("Failed to open service matching {}", interfaceName);
    throw WiFiError{Morvane80211Status::genericError};
  }
  client->port_.emplace(SerialQueue{"peerlinkd.MorvaneEventProvider", queue},
                        weakly(std::weak_ptr{client}, &EventSlotClient::complete));

  const drvbus::DeviceRingSlots slots{client->slots_.data(), slotCount};
  if (const auto status = client->connection_.callAsync(drvbus::ringSelectors::registerSlots, platform::bytesOf(slots),
                                                        *client->port_)) {
    logger.logFault("Failed to connect to user client because {}", statusCodeDescription(status));
    throw WiFiError{Morvane80211Status::genericError};
  }
  client->hasStarted_ = true;
  logger.logInfo("Started user client");
  return client;
}

EventSlotClient::~EventSlotClient() {
  if (hasStarted_) logger.logInfo("Stopped user client");
}

void EventSlotClient::complete(std::span<const std::uint64_t> arguments) const {
  if (arguments.size() != 3) return;
  const auto code = arguments[0], length = arguments[1], slot = arguments[2];
  if (slot >= slotCount) return;

  // The slot is returned to the driver even if its contents are invalid, and before the handler, which may take long.
  const bool isValid = length <= drvbus::deviceRingSlotSize && code <= highestEventCode;
  const auto payload = copyOf(ByteView{slots_}.subspan(slot * drvbus::deviceRingSlotSize, isValid ? length : 0));
  releaseSlot(static_cast<std::uint32_t>(slot));
  if (isValid) handler_(static_cast<std::int32_t>(code), payload);
}

void EventSlotClient::releaseSlot(std::uint32_t slot) const {
  if (const auto status = connection_.callAsync(drvbus::ringSelectors::releaseSlot, platform::bytesOf(slot), *port_)) {
    logger.logError("Failed to notify user client read at {} because {}", slot, statusCodeDescription(status));
  }
}

}  // namespace peerlink
