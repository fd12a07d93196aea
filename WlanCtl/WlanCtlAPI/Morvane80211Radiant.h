#pragma once

#include <stdint.h>

#include "platform/value/MorvaneValue.h"

#ifdef __cplusplus
extern "C" {
#endif

/// Sends a command to the system radio daemon and waits for its answer, without a time limit: 0, or -1 when none came.
/// `parameters` is a dictionary or null. `reply` may be null; else it receives null or a value that is the caller's.
int32_t radiantd_send_command(MorvaneValueRef command, MorvaneValueRef parameters, MorvaneValueRef* reply);

/// Each reads the preference of its name, which is 1 unless it is set.
int32_t getP2PDevicesManaged(void);
int32_t getP2PFirewall(void);
/// Whether that was other than 0 when this process last read it.
bool gP2PDevicesManaged(void);
bool gP2PFirewall(void);

#ifdef __cplusplus
}
#endif
