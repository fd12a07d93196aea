#pragma once

#include <array>
#include <atomic>
#include <map>

#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"
#include "WlanCtl/WlanCtlAPI/Events/EventRingReader.h"
#include "platform/net/EventSocket.h"
#include "platform/queue/Timer.h"

namespace wlanctl {

/// The event monitoring of a handle, from its start to its halt: the source of events, the subscriptions and the
/// client's listener. The handle owns the monitor; an event that is being delivered keeps both alive.
class EventMonitor : public std::enable_shared_from_this<EventMonitor> {
 public:
  enum class Delivery { decoded, raw };

  static constexpr std::uint32_t highestCode = 203;  ///< No higher code can be subscribed to.

  /// Events arrive on `queue`.
  EventMonitor(Handle& handle, platform::SerialQueue queue, Delivery delivery, EventListener listener);

  /// Events come from the driver's event pipe or from an event socket. If `startPipe` fails, the socket can be started.
  std::int32_t startPipe();
  void startSocket(bool isRunLoop);
  void halt();

  void setSubscribed(std::uint32_t code, bool isSubscribed) { subscriptions_.at(code) = isSubscribed; }
  void subscribeToAll() { takesAll_ = true; }

  const void* runLoopSocket() const { return isRunLoop_ ? &socket_ : nullptr; }

 private:
  std::int32_t checkPipeIsOffered() const;
  std::int32_t connectPipe();
  void stopPipe() const;
  void drainPipe();
  bool isWanted(std::uint32_t code) const;
  void receive(const EventMessage& message);

  const std::weak_ptr<Handle> handle_;
  const std::shared_ptr<const Binding> binding_;
  const platform::SerialQueue queue_;
  const Delivery delivery_;
  const EventListener listener_;

  std::array<std::atomic<bool>, highestCode + 1> subscriptions_{};
  std::atomic<bool> takesAll_ = false;
  std::atomic<bool> isHalted_ = false;

  std::map<std::uint32_t, platform::Timer> repetitions_;  ///< For each code, the event that is to be decoded again.

  std::optional<drvbus::NotificationPort> pipePort_;
  drvbus::NotificationPort::Sender drainLater_;
  std::optional<EventRingReader> ring_;
  std::optional<platform::net::EventSocket> socket_;
  bool isRunLoop_ = false;
};

}  // namespace wlanctl
