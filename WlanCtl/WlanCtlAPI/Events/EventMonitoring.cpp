/*
 * Implements the exported C functions that start, adjust and halt the event monitoring of a
 * handle. The start functions wrap the client's callback or block in an `EventListener`, and
 * `replaceMonitor` puts a new monitor into the handle, halts the previous one and connects the new
 * one to its source. Subscriptions are stored in the monitor, so a client has to make them after a
 * start and loses them with the next one.
 */
#include "WlanCtl/WlanCtlAPI/Events/EventMonitoring.h"

#include "WlanCtl/Morvane80211Events.h"
#include "WlanCtl/WlanCtlAPI/Events/EventMonitor.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"

namespace wlanctl {
namespace {

using Delivery = EventMonitor::Delivery;

/// Both overloads return an empty listener if there is no function to call.
EventListener listenerFor(Handle* handle, Morvane80211EventCallback callback, void* context) {
  if (callback == nullptr) return {};
  return [=](std::int32_t status, std::uint32_t code, void* data, std::uint32_t length) {
    callback(status, handle, code, data, length, context);
  };
}

EventListener listenerFor(Morvane80211EventBlock block) {
  // The shared pointer is made before `invoke` is tested, so `release` also runs for a block that
  // is refused. Copies of the listener share the context, and it is released once, when the last
  // of them is gone.
  const std::shared_ptr<void> context{block.context, block.release != nullptr ? block.release : +[](void*) {}};
  if (block.invoke == nullptr) return {};
  return [context, invoke = block.invoke](std::int32_t, std::uint32_t code, void* data, std::uint32_t length) {
    invoke(context.get(), code, data, length);
  };
}

/// `start` connects the new monitor to the event pipe or the socket, and returns a status.
template <class Start>
std::int32_t replaceMonitor(Handle* handle, MorvaneQueueRef queue, Delivery delivery, EventListener listener,
                            Start start) {
  // A refused call returns before the exchange and leaves a monitor that is already running
  // untouched.
  if (handle == nullptr || queue == nullptr || !listener) return kM11ParamErr;
  const auto monitor = std::make_shared<EventMonitor>(*handle, queue->queue, delivery, std::move(listener));
  // The handle gets the monitor before it starts, because the callback of the first event may already halt it.
  if (const auto previous = handle->exchangeMonitor(monitor)) previous->halt();
  const std::int32_t status = start(*monitor);
  // The previous monitor is already halted, so after a failed start the handle has none, and later
  // subscription calls return `kM11ParamErr`.
  if (status != 0) haltMonitoring(*handle);
  return status;
}

std::int32_t monitorByBestPath(Handle* handle, MorvaneQueueRef queue, bool isRunLoop, Delivery delivery,
                               EventListener listener) {
  const auto* function = isRunLoop ? "Morvane80211EventMonitoringInit" : "Morvane80211EventMonitoringInit2";
  logger.log("{}", function);
  if (handle == nullptr || handle->binding()->interfaceName.empty()) return kM11ParamErr;
  // The Fennel bridge has no events, so monitoring succeeds and does nothing. Only the run-loop call still refuses a
  // missing callback.
  if (handle->binding()->path == Binding::Path::fennelBridge) return isRunLoop && !listener ? kM11ParamErr : 0;
  return replaceMonitor(handle, queue, delivery, std::move(listener), [&](EventMonitor& monitor) {
    if (monitor.startPipe() == 0) {
      logger.log("{}: Using DrvUC event pipe", function);
    } else {
      // A missing pipe is no error here: the socket takes over, and the caller gets 0 in both
      // cases.
      monitor.startSocket(isRunLoop);
    }
    return 0;
  });
}

std::shared_ptr<EventMonitor> monitorOf(const Handle* handle) {
  return handle != nullptr ? handle->monitor() : nullptr;
}

std::int32_t setSubscribed(const Handle* handle, std::uint32_t code, bool isSubscribed) {
  const auto monitor = monitorOf(handle);
  // The bound keeps `std::array::at` from throwing: 203 is accepted, 204 is refused. Code 0 is
  // refused too, although the array has a place for it.
  if (!monitor || code == 0 || code > EventMonitor::highestCode) return kM11ParamErr;
  monitor->setSubscribed(code, isSubscribed);
  return 0;
}

}  // namespace

void haltMonitoring(Handle& handle) {
  if (const auto monitor = handle.exchangeMonitor(nullptr)) monitor->halt();
}

extern "C" std::int32_t Morvane80211EventMonitoringInit(Morvane80211Ref handle, Morvane80211EventCallback callback,
                                                        void* context, MorvaneRunLoopRef runLoop) {
  return exported(handle, [&] {
    return monitorByBestPath(handle, runLoop, /*isRunLoop=*/true, Delivery::decoded,
                             listenerFor(handle, callback, context));
  });
}

extern "C" std::int32_t Morvane80211EventMonitoringInit2(Morvane80211Ref handle, Morvane80211EventCallback callback,
                                                         void* context, MorvaneQueueRef queue) {
  return exported(handle, [&] {
    return monitorByBestPath(handle, queue, /*isRunLoop=*/false, Delivery::decoded,
                             listenerFor(handle, callback, context));
  });
}

extern "C" std::int32_t Morvane80211RawEventMonitoringInit(Morvane80211Ref handle, MorvaneQueueRef queue,
                                                           Morvane80211EventBlock block) {
  return exported(
      handle, [&] { return monitorByBestPath(handle, queue, /*isRunLoop=*/false, Delivery::raw, listenerFor(block)); });
}

extern "C" std::int32_t Morvane80211RawEventMonitoringInitWithRunLoop(Morvane80211Ref handle, MorvaneRunLoopRef runLoop,
                                                                      Morvane80211EventBlock block) {
  return exported(handle, [&] {
    return monitorByBestPath(handle, runLoop, /*isRunLoop=*/true, Delivery::raw, listenerFor(block));
  });
}

extern "C" std::int32_t Morvane80211RawP2PEventMonitoringInit(Morvane80211Ref handle, MorvaneQueueRef queue,
                                                              Morvane80211EventBlock block) {
  return exported(handle, [&] {
    return replaceMonitor(handle, queue, Delivery::raw, listenerFor(block), [&](EventMonitor& monitor) {
      // Subscribing before the start lets the very first event through. There is no fallback to
      // the socket, so a driver without the pipe makes the call fail.
      monitor.subscribeToAll();
      return monitor.startPipe();
    });
  });
}

extern "C" std::int32_t Morvane80211MonitorEventsWithBlock(Morvane80211Ref handle, MorvaneQueueRef queue,
                                                           Morvane80211EventBlock block) {
  return exported(handle, [&] {
    return replaceMonitor(handle, queue, Delivery::decoded, listenerFor(block), [&](EventMonitor& monitor) {
      // The pipe is not tried here, even if the driver offers it.
      monitor.startSocket(/*isRunLoop=*/false);
      return 0;
    });
  });
}

extern "C" std::int32_t Morvane80211StartMonitoringEvent(Morvane80211Ref handle, std::uint32_t code) {
  return setSubscribed(handle, code, true);
}

extern "C" std::int32_t Morvane80211StopMonitoringEvent(Morvane80211Ref handle, std::uint32_t code) {
  return setSubscribed(handle, code, false);
}

extern "C" std::int32_t Morvane80211RawStartMonitoringEventAll(Morvane80211Ref handle) {
  const auto monitor = monitorOf(handle);
  if (!monitor) return kM11ParamErr;
  // In raw delivery, a later `Morvane80211StopMonitoringEvent(handle, 4)` doesn't take code 4 out
  // again, since `takesAll_` is tested before the single subscriptions and is not reset. A decoded
  // monitor also returns 0 here but delivers no more than before.
  monitor->subscribeToAll();
  return 0;
}

extern "C" std::int32_t Morvane80211EventMonitoringHalt(Morvane80211Ref handle) {
  return exported(handle, [&]() -> std::int32_t {
    if (handle == nullptr) return kM11ParamErr;
    haltMonitoring(*handle);
    return 0;
  });
}

extern "C" const void* Morvane80211EventSocketRef(Morvane80211Ref handle) {
  const auto monitor = monitorOf(handle);
  // The result is null unless a run-loop start fell back to the socket. It points into the
  // monitor, so it must not be used once the monitor has been halted or replaced.
  return monitor ? monitor->runLoopSocket() : nullptr;
}

}  // namespace wlanctl
