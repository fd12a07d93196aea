#pragma once

#include <functional>

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "platform/value/Value.h"

namespace wlanctl {

/// The client's callback or block.
using EventListener = std::function<void(std::int32_t status, std::uint32_t code, void* data, std::uint32_t length)>;

/// An event that a client has subscribed to, and the ways to hand it over. Take them with no lock held.
struct Event {
  Handle& handle;
  std::uint32_t code;
  ByteView payload;
  const EventListener& listener;

  /// Hands over the payload as it came.
  void deliverPayload(std::int32_t status = 0) const;
  /// Hands over an object in its place, or the null that stands for one.
  void deliver(std::int32_t status, std::optional<platform::Value> object) const;
};

}  // namespace wlanctl
