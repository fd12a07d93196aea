#pragma once

#include <ostream>

#include "platform/queue/Condition.h"
#include "testing/BoundLibrary.h"

namespace wlanctl {

/// A bound handle that monitors one of the events that the library decodes into an object.
class MonitoredLibrary : public BoundLibrary {
 public:
  struct Delivered {
    std::int32_t status = 0;
    platform::Value object{};

    bool operator==(const Delivered&) const = default;
    friend void PrintTo(const Delivered& delivered, std::ostream* out) {
      *out << delivered.status << ", " << delivered.object.description();
    }
  };

  explicit MonitoredLibrary(std::int32_t code, const standins::radio::RadioConfiguration& configuration = {})
      : BoundLibrary{configuration}, code_{code} {
    Morvane80211EventMonitoringInit2(handle, receive, this, &queue_);
    Morvane80211StartMonitoringEvent(handle, code);
  }
  ~MonitoredLibrary() { Morvane80211EventMonitoringHalt(handle); }

  /// From now on events wait for that long.
  void delayEvents(platform::TimeInterval time) {
    queue_.queue.async([=] { platform::sleepFor(time); });
  }

  /// Returns none if no event comes within a second.
  std::optional<Delivered> next() {
    simulation.runUntil([&] { return delivered_.has_value(); }, std::chrono::seconds{1});
    return std::exchange(delivered_, std::nullopt);
  }

  /// Injects the event with this payload, and returns the object that the library makes of it.
  std::optional<Delivered> decode(platform::ByteView payload) {
    radio.injectEvent(standins::radio::Role::infrastructure, platform::drvbus::Event{code_}, payload);
    return next();
  }

 private:
  static void receive(std::int32_t status, Morvane80211Ref, std::uint32_t, void* data, std::uint32_t, void* context) {
    const auto* object = platform::valueOf(static_cast<MorvaneValueRef>(data));
    static_cast<MonitoredLibrary*>(context)->delivered_ = {status, object != nullptr ? *object : platform::Value{}};
  }

  const std::int32_t code_;
  const MorvaneQueue queue_{platform::SerialQueue{"events"}};
  std::optional<Delivered> delivered_;
};

}  // namespace wlanctl
