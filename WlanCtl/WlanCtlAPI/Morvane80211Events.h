#pragma once

#include "WlanCtl/WlanCtlAPI/Morvane80211Handle.h"
#include "platform/queue/MorvaneQueue.h"

#ifdef __cplusplus
extern "C" {
#endif

/// A run loop is a thread that serves sources, which here is what a queue is.
typedef MorvaneQueueRef MorvaneRunLoopRef;

/// `data` is valid only during the call. It is the payload, null when that is empty; for an event that the library
/// decodes it is a `MorvaneValueRef` or null, and `length` is the size of a pointer.
typedef void (*Morvane80211EventCallback)(int32_t status, Morvane80211Ref handle, uint32_t code, void* data,
                                          uint32_t length, void* context);

/// A callback that owns its context. The library takes it over, also when the call fails, and calls `release`, if
/// there is one, once no call of `invoke` can follow.
typedef struct {
  void (*invoke)(void* context, uint32_t code, void* data, uint32_t length);
  void (*release)(void* context);
  void* context;
} Morvane80211EventBlock;

// Each of the next six halts the monitoring that is running and starts anew, without subscriptions. Events arrive one
// at a time, through the driver's event pipe where it has one and else through the kernel's event socket.
// The library keeps a reference of its own to the queue or run loop, so the caller may release theirs at once.

/// Decoded events. `context` stays the caller's and must last until the halt.
int32_t Morvane80211EventMonitoringInit(Morvane80211Ref handle, Morvane80211EventCallback callback, void* context,
                                        MorvaneRunLoopRef runLoop);
int32_t Morvane80211EventMonitoringInit2(Morvane80211Ref handle, Morvane80211EventCallback callback, void* context,
                                         MorvaneQueueRef queue);
/// Decoded events, always through the kernel's socket.
int32_t Morvane80211MonitorEventsWithBlock(Morvane80211Ref handle, MorvaneQueueRef queue, Morvane80211EventBlock block);
/// Payloads as the driver sent them.
int32_t Morvane80211RawEventMonitoringInit(Morvane80211Ref handle, MorvaneQueueRef queue, Morvane80211EventBlock block);
int32_t Morvane80211RawEventMonitoringInitWithRunLoop(Morvane80211Ref handle, MorvaneRunLoopRef runLoop,
                                                      Morvane80211EventBlock block);
/// The payloads of all events, through the pipe alone: `kM11NotSupportedErr` when the driver has none.
int32_t Morvane80211RawP2PEventMonitoringInit(Morvane80211Ref handle, MorvaneQueueRef queue,
                                              Morvane80211EventBlock block);

/// Subscriptions, for the codes 1 to 203, while monitoring runs.
int32_t Morvane80211StartMonitoringEvent(Morvane80211Ref handle, uint32_t code);
int32_t Morvane80211StopMonitoringEvent(Morvane80211Ref handle, uint32_t code);
/// Subscribes to every code. Decoded monitoring takes no notice of it.
int32_t Morvane80211RawStartMonitoringEventAll(Morvane80211Ref handle);

/// Called on the queue of the events, also from a callback, no further callback follows. From another thread, one
/// that is under way may still finish.
int32_t Morvane80211EventMonitoringHalt(Morvane80211Ref handle);

/// Identifies the kernel socket that a run loop serves for this handle, or is null. It stays the library's.
const void* Morvane80211EventSocketRef(Morvane80211Ref handle);

#ifdef __cplusplus
}
#endif
