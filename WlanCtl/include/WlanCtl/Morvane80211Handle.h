#pragma once

#include <stdint.h>

#include "platform/value/MorvaneValue.h"

#ifdef __cplusplus
extern "C" {
#endif

/// A handle connects one client to one radio interface. Requests may run on several threads at once. On one handle,
/// binding, closing and the calls of event monitoring must not overlap each other. Calls that are running when their
/// handle is closed, in a callback or by another thread, finish safely, as a rule with an error. None may begin later.
///
/// A child made by `fork` opens handles and queues of its own, because those of its parent no longer work there.
typedef struct Morvane80211Handle* Morvane80211Ref;

/// Makes an unbound handle, which the caller closes.
int32_t Morvane80211Open(Morvane80211Ref* handle);
/// Halts event monitoring and frees the handle.
int32_t Morvane80211Close(Morvane80211Ref handle);

/// Replaces any earlier binding and halts its event monitoring. A failure leaves the handle unbound, except that a name
/// which the driver registry does not know changes nothing. After the driver has restarted, requests and event
/// monitoring fail until the handle is bound again.
///
/// A process that is entitled to the peer-to-peer daemon binds the Fennel interface in compatibility mode: the daemon
/// answers the common Fennel requests in the driver's place, others are not supported, and no events are monitored.
/// Traffic registrations end with the handle or the daemon. Whoever wants them back after a restart of the daemon,
/// which then reports no active services, makes them again.
int32_t Morvane80211BindToInterface(Morvane80211Ref handle, const char* name);
/// Binds like the call above, but always to the driver. It is for callers that know the interface's number in the
/// driver registry. `reserved` is 0.
int32_t Morvane80211BindToInterfaceWithService(Morvane80211Ref handle, uint32_t service, const char* name,
                                               int32_t reserved);

/// Copies the name of the bound interface, as a text.
int32_t Morvane80211GetInterfaceNameCopy(Morvane80211Ref handle, MorvaneValueRef* name);
/// Copies the names of the infrastructure interfaces, as an array. Returns `kM11NotSupportedErr` if there are none.
int32_t Morvane80211GetIfListCopy(Morvane80211Ref handle, MorvaneValueRef* names);
/// Copies the names of the virtual interfaces in the same way.
int32_t Morvane80211GetVirtualIfListCopy(Morvane80211Ref handle, MorvaneValueRef* names);

/// Gives the registry's number for the service that holds the legend of the driver's statistics. The number need not be
/// released.
int32_t Morvane80211GetCountertapingService(uint32_t* service);

#ifdef __cplusplus
}
#endif
