#pragma once

#include <stdint.h>

#include "platform/value/MorvaneValue.h"

#ifdef __cplusplus
extern "C" {
#endif

/// One client's way to one radio interface. Requests may run on several threads at once. Binding, closing and the
/// calls of event monitoring must not run at the same time as each other on one handle.
typedef struct Morvane80211Handle* Morvane80211Ref;

/// Makes an unbound handle, which the caller closes.
int32_t Morvane80211Open(Morvane80211Ref* handle);
/// Halts event monitoring and frees the handle.
int32_t Morvane80211Close(Morvane80211Ref handle);

/// Replaces an earlier binding and halts its event monitoring. After a failure the handle is unbound, unless the
/// driver registry does not know the name: that changes nothing.
///
/// A process that is entitled to the peer-to-peer daemon binds the Fennel interface in compatibility mode: the daemon
/// answers the common Fennel requests in the driver's place, others are not supported, and no events are monitored.
int32_t Morvane80211BindToInterface(Morvane80211Ref handle, const char* name);
/// The same, but always to the driver, for a caller that knows the interface's number in the driver registry.
/// `reserved` is 0.
int32_t Morvane80211BindToInterfaceWithService(Morvane80211Ref handle, uint32_t service, const char* name,
                                               int32_t reserved);

/// The name of the bound interface: a text, the caller's.
int32_t Morvane80211GetInterfaceNameCopy(Morvane80211Ref handle, MorvaneValueRef* name);
/// The names of the infrastructure interfaces: an array, the caller's. `kM11NotSupportedErr` when there is none.
int32_t Morvane80211GetIfListCopy(Morvane80211Ref handle, MorvaneValueRef* names);
/// The same for the virtual interfaces.
int32_t Morvane80211GetVirtualIfListCopy(Morvane80211Ref handle, MorvaneValueRef* names);

/// The registry's number for the service that carries the legend of the driver's statistics; nothing to release.
int32_t Morvane80211GetCountertapingService(uint32_t* service);

#ifdef __cplusplus
}
#endif
