#pragma once

#include <functional>

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "WlanCtl/WlanCtlAPI/Handle/Reply.h"
#include "platform/value/Value.h"

namespace wlanctl {

/// The client's callback or block.
using EventListener = std::function<void(std::int32_t status, std::uint32_t code, void* data, std::uint32_t length)>;

/// An event that a client has subscribed to. Its methods call the client, so no lock may be held around them.
struct Event {
  Handle& handle;
  const Binding& binding;  ///< The event has come over this one.
  std::uint32_t code;
  ByteView payload;
  const EventListener& listener;
  /// Decodes the event once more a little later, unless another one with its code comes first.
  std::function<void()> repeat{};

  /// Asks the driver for what the event has announced.
  Reply get(Request type, MutableBytes record = {}, std::int32_t value = 0) const;

  /// Delivers the payload as the driver sent it.
  void deliverPayload(std::int32_t status = 0) const;
  /// Delivers a decoded object instead of the payload, or null if there is none.
  void deliver(std::int32_t status, std::optional<platform::Value> object) const;

  /// Calls `finish` with the pending work that the event may have ended. If it returns `errors::busy`, that work still
  /// goes on, or the driver is busy for a moment, so `finish` is called again a little later.
  template <class Work, class F>
  void conclude(PendingWork<Work>& pending, F finish) const {
    const auto work = pending.take();
    if (!work || finish(*work) != errors::busy) return;
    pending.putBack(*work);
    repeat();
  }

  /// Fetches and delivers the results of a query, unless the event has ended that of another client.
  void deliverResults(PendingQuery& query, std::int32_t (*fetch)(const Event& event, platform::Array& results)) const;
};

}  // namespace wlanctl
