#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"

#include "platform/value/ValueRef.h"

namespace wlanctl {

void Event::deliverPayload(std::int32_t status) const {
  // The bytes are the reader's own copy, so a callback that writes to them does no harm.
  listener(status, code, payload.empty() ? nullptr : const_cast<std::uint8_t*>(payload.data()),
           static_cast<std::uint32_t>(payload.size()));
}

void Event::deliver(std::int32_t status, std::optional<platform::Value> object) const {
  listener(status, code, object ? platform::borrowedRef(*object) : nullptr, sizeof(MorvaneValueRef));
}

}  // namespace wlanctl
