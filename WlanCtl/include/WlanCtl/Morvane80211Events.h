#pragma once

#include "WlanCtl/Morvane80211Handle.h"
#include "platform/queue/MorvaneQueue.h"

#ifdef __cplusplus
extern "C" {
#endif

/// A run loop is a thread that serves event sources. On this platform a queue plays that part.
typedef MorvaneQueueRef MorvaneRunLoopRef;

/// `data` is valid only during the call. It is the payload, null when that is empty; for an event that the library
/// decodes it is a `MorvaneValueRef` or null, and `length` is the size of a pointer.
typedef void (*Morvane80211EventCallback)(int32_t status, Morvane80211Ref handle, uint32_t code, void* data,
                                          uint32_t length, void* context);

/// A block is a callback that owns its context. The library takes the block over, even when the call fails, and calls
/// `release` (if set) once no further call of `invoke` can follow.
typedef struct {
  void (*invoke)(void* context, uint32_t code, void* data, uint32_t length);
  void (*release)(void* context);
  void* context;
} Morvane80211EventBlock;

// Each of the next six calls halts any running monitoring and starts again without subscriptions. Events arrive one at
// a time, through the driver's event pipe if it has one and otherwise through the kernel's event socket. The library
// keeps its own reference to the queue or run loop, so the caller may release it at once.

/// These two deliver decoded events. The caller owns `context` and must keep it valid until monitoring is halted.
int32_t Morvane80211EventMonitoringInit(Morvane80211Ref handle, Morvane80211EventCallback callback, void* context,
                                        MorvaneRunLoopRef runLoop);
int32_t Morvane80211EventMonitoringInit2(Morvane80211Ref handle, Morvane80211EventCallback callback, void* context,
                                         MorvaneQueueRef queue);
/// Delivers decoded events, always through the kernel's event socket.
int32_t Morvane80211MonitorEventsWithBlock(Morvane80211Ref handle, MorvaneQueueRef queue, Morvane80211EventBlock block);
/// These two deliver payloads as the driver sent them.
int32_t Morvane80211RawEventMonitoringInit(Morvane80211Ref handle, MorvaneQueueRef queue, Morvane80211EventBlock block);
int32_t Morvane80211RawEventMonitoringInitWithRunLoop(Morvane80211Ref handle, MorvaneRunLoopRef runLoop,
                                                      Morvane80211EventBlock block);
/// Delivers the payloads of all events through the event pipe. Returns `kM11NotSupportedErr` if the driver has no pipe.
int32_t Morvane80211RawP2PEventMonitoringInit(Morvane80211Ref handle, MorvaneQueueRef queue,
                                              Morvane80211EventBlock block);

/// These subscribe to and unsubscribe from one event code (1 to 203) while monitoring runs.
int32_t Morvane80211StartMonitoringEvent(Morvane80211Ref handle, uint32_t code);
int32_t Morvane80211StopMonitoringEvent(Morvane80211Ref handle, uint32_t code);
/// Subscribes to every code. The call has no effect on decoded monitoring.
int32_t Morvane80211RawStartMonitoringEventAll(Morvane80211Ref handle);

/// If this is called on the events' queue (a callback included), no further callback follows. If it is called from
/// another thread, a callback that has begun may still finish.
int32_t Morvane80211EventMonitoringHalt(Morvane80211Ref handle);

/// Identifies the kernel socket that a run loop serves for this handle, or returns null. The library owns the socket.
const void* Morvane80211EventSocketRef(Morvane80211Ref handle);

#ifdef __cplusplus
}
#endif
