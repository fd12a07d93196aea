/*
 * Brings a handle's events from the driver's pipe or from an event socket to the client's
 * listener. Both sources end in `receive`, which filters by halt, interface name and subscription
 * and then delivers the payload raw or decoded. Pipe wake-ups, socket messages and repetition
 * timers refer to the monitor weakly, so a `std::shared_ptr` must own it before either start
 * method is called. `isHalted_` is set once and never cleared; monitoring again takes a new
 * monitor.
 */
#include "WlanCtl/WlanCtlAPI/Events/EventMonitor.h"

#include "WlanCtl/WlanCtlAPI/Events/Decoder.h"

namespace wlanctl {
namespace {

namespace selectors = drvbus::selectors;

constexpr std::string_view pipeFunction = "Morvane80211EventMonitoringInitDrvUC";

}  // namespace

EventMonitor::EventMonitor(Handle& handle, platform::SerialQueue queue, Delivery delivery, EventListener listener)
    : handle_{handle.weak_from_this()},
      binding_{handle.binding()},
      queue_{std::move(queue)},
      delivery_{delivery},
      // Decoding may take seconds, because some results are fetched from the driver.
      listener_{[this, listener = std::move(listener)](auto... event) {
        // A halt may come while the event is being decoded, after `receive` has made its own test,
        // so the flag is read again just before the client is called.
        if (!isHalted_) listener(event...);
      }} {}

std::int32_t EventMonitor::startPipe() {
  logger.log("{}: Enter", pipeFunction);
  if (const auto status = checkPipeIsOffered()) return status;
  pipePort_.emplace(queue_,
                    platform::weakly(weak_from_this(), [](EventMonitor& monitor, auto) { monitor.drainPipe(); }));
  drainLater_ = pipePort_->sender();
  const auto status = connectPipe();
  if (status != 0) {
    // Undoes whatever `connectPipe` achieved before it failed. Without the reset, `halt` would
    // take the pipe for connected and stop it a second time.
    stopPipe();
    pipePort_.reset();
  }
  return status;
}

std::int32_t EventMonitor::checkPipeIsOffered() const {
  const auto& name = binding_->interfaceName;
  if (!binding_->userClient) {
    logger.log("{}: no user client connected for {}", pipeFunction, name);
    return kM11ParamErr;
  }
  std::uint8_t isOffered = 0;
  if (const auto status = binding_->userClient.call(selectors::offersEventPipe, {}, {&isOffered, 1}).status) {
    logger.log("{}: useDrvUCEventPipe query failed for {} with {}", pipeFunction, name, status);
    return kM11NotSupportedErr;
  }
  logger.log("{}: {} useDrvUCEventPipe {}", pipeFunction, name, isOffered != 0 ? "TRUE" : "FALSE");
  return isOffered != 0 ? 0 : kM11NotSupportedErr;
}

std::int32_t EventMonitor::connectPipe() {
  const auto& name = binding_->interfaceName;
  const auto& userClient = binding_->userClient;
  if (userClient.call(selectors::startEventPipe).status != 0) {
    logger.log("{}: Failed to init event monitoring in DrvUC for {}", pipeFunction, name);
    return kM11NotSupportedErr;
  }
  const auto ring = userClient.mapEventRing();
  if (!ring) {
    logger.log("Failed to get Ring buffer address for {}", name);
    return kM11NotSupportedErr;
  }
  logger.log("{}: {} mapped buffer info: ringSize[{:#x}]", pipeFunction, name, ring->size);
  // The ring must be in place before the wake-ups are registered, because `drainPipe` uses `ring_`
  // without testing it.
  ring_.emplace(ring);
  if (userClient.callAsync(selectors::registerEventPipe, {}, *pipePort_) != 0) {
    logger.log("{}: DrvConnectCallAsyncMethod failed for {}", pipeFunction, name);
    return kM11NotSupportedErr;
  }
  return 0;
}

void EventMonitor::stopPipe() const { binding_->userClient.call(selectors::stopEventPipe); }

void EventMonitor::drainPipe() {
  if (isHalted_) return;
  const auto handle = [this](const EventMessage& message) {
    receive(message);
    return !isHalted_;
  };
  // The ring of a removed interface is read to its end at once. Nothing more can be written to it, and the news of the
  // removal, which may be waiting on this queue, must not overtake its events.
  const auto isRemoved = [this] { return binding_->userClient.mapEventRing() == nullptr; };
  // `drain` returns true after 32 entries, and the wake-up sent here then continues the work in a
  // later turn of the queue: 70 waiting entries take three turns, of 32, 32 and 6.
  while (ring_->drain(handle)) {
    drainLater_({});
    if (!isRemoved()) return;
  }
}

void EventMonitor::startSocket(bool isRunLoop) {
  isRunLoop_ = isRunLoop;
  socket_.emplace(queue_, platform::weakly(weak_from_this(), [](EventMonitor& monitor, ByteView bytes) {
                    if (const auto message = EventMessage::fromKernelEvent(bytes)) monitor.receive(*message);
                  }));
}

void EventMonitor::halt() {
  logger.log("Morvane80211EventMonitoringHaltDrvUC: Enter");
  isHalted_ = true;
  if (pipePort_) stopPipe();
}

bool EventMonitor::isWanted(std::uint32_t code) const {
  // The range test guards the index. Code 300 can therefore arrive only in raw delivery after
  // `subscribeToAll`, which has no effect on decoded delivery.
  return (delivery_ == Delivery::raw && takesAll_) || (code <= highestCode && subscriptions_[code]);
}

void EventMonitor::receive(const EventMessage& message) {
  if (isHalted_ || message.interfaceName != binding_->interfaceName || !isWanted(message.code)) return;
  const auto handle = handle_.lock();
  if (!handle) return;
  // A newer event replaces an older one of the same code that still waits to be decoded again.
  repetitions_.erase(message.code);
  const auto repeat = [&] {
    // The payload is copied because the message's bytes may be gone in 100 ms. The repetition
    // passes through `receive` again, so an event whose code is unsubscribed meanwhile is dropped.
    auto again = [code = message.code, payload = platform::copyOf(message.payload)](EventMonitor& monitor) {
      monitor.receive({code, monitor.binding_->interfaceName, payload});
    };
    repetitions_[message.code] = {100ms, queue_, platform::weakly(weak_from_this(), std::move(again))};
  };
  const Event event{*handle, *binding_, message.code, message.payload, listener_, repeat};
  delivery_ == Delivery::raw ? event.deliverPayload() : decodeAndDeliver(event);
}

}  // namespace wlanctl
