#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"

#include "platform/value/ValueRef.h"

namespace wlanctl {

constexpr auto busyWait = 100ms;

void Event::deliverPayload(std::int32_t status) const {
  // The bytes are the reader's own copy, so a callback that writes to them does no harm.
  listener(status, code, payload.empty() ? nullptr : const_cast<std::uint8_t*>(payload.data()),
           static_cast<std::uint32_t>(payload.size()));
}

void Event::deliver(std::int32_t status, std::optional<platform::Value> object) const {
  listener(status, code, object ? platform::borrowedRef(*object) : nullptr, sizeof(MorvaneValueRef));
}

void Event::deliverResults(std::atomic<bool>& isPending,
                           std::int32_t (*fetch)(const Event& event, platform::Array& results)) const {
  if (!isPending.exchange(false)) return;
  platform::Array results;
  const auto status = fetch(*this, results);
  if (status != errors::busy) return deliver(status, std::move(results));
  isPending = true;
  repeat(busyWait);  // The query may have ended all the same, with a driver that is busy for a moment.
}

}  // namespace wlanctl
