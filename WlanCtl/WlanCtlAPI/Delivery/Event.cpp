/*
 * Carries an event's traffic both ways: queries go to the driver over the binding that the event
 * came on, and results go to the client's listener as raw bytes or as a borrowed object reference.
 */
#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"

#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {

Reply Event::get(Request type, MutableBytes record, std::int32_t value) const {
  return transact(handle, binding, Direction::get, type, record, value);
}

void Event::deliverPayload(std::int32_t status) const {
  // The bytes are the reader's own copy, so a callback that writes to them does no harm.
  listener(status, code, payload.empty() ? nullptr : const_cast<std::uint8_t*>(payload.data()),
           static_cast<std::uint32_t>(payload.size()));
}

void Event::deliver(std::int32_t status, std::optional<platform::Value> object) const {
  listener(status, code, object ? platform::borrowedRef(*object) : nullptr, sizeof(MorvaneValueRef));
}

void Event::deliverResults(PendingQuery& query,
                           std::int32_t (*fetch)(const Event& event, platform::Array& results)) const {
  conclude(query, [&](auto) {
    platform::Array results;
    const auto status = fetch(*this, results);
    // The client does not hear of a busy driver, since `conclude` puts the query back and asks for
    // a repeat. Any other error is delivered, with whatever `fetch` has gathered.
    if (status != errors::busy) deliver(status, std::move(results));
    return status;
  });
}

}  // namespace wlanctl
