#pragma once

#include <stdarg.h>
#include <stdint.h>

#include "platform/value/MorvaneValue.h"

#ifdef __cplusplus
extern "C" {
#endif

/// These bits form the `flags` of `WlcLog2`. The lowest category bit that is set names the line, and the lowest level
/// bit sets its level.
enum {
  kWlcLogDriverDiscovery = 0x1,
  kWlcLogDriverEvent = 0x2,
  kWlcLogInfo = 0x4,
  kWlcLogSC = 0x8,
  kWlcLogUserEvent = 0x10,
  kWlcLogNetworkList = 0x20,
  kWlcLogAutoJoin = 0x40,
  kWlcLogIPC = 0x80,
  kWlcLogScan = 0x100,
  kWlcLog8021X = 0x200,
  kWlcLogAssoc = 0x400,
  kWlcLogRSNAuth = 0x1000,
  kWlcLogWoW = 0x2000,
  kWlcLogP2P = 0x4000,
  kWlcLogRoam = 0x8000,
  kWlcLogBTC = 0x10000,
  kWlcLogOffload = 0x20000,

  kWlcLogLevelInfo = 0x80000,
  kWlcLogLevelError = 0x100000,
  kWlcLogLevelFault = 0x200000,
  kWlcLogPrivate = 0x400000,  ///< The log shows that there was a line, but not its text.
};

/// Starts this process's logging and watches the debug flags. Returns 0 or -1. Further calls change nothing until
/// `nrv_stop`.
int32_t nrv_init(const char* identifier, const char* facility);
void nrv_stop(void);
/// Returns the identifier, or null before `nrv_init`. The library owns the text, which is valid until `nrv_stop`.
const char* nrv_tag(void);
int32_t nrv_pid(void);

// Formats are those of printf, and "%@" takes a `MorvaneValueRef`. Any thread may log.

/// Writes to the legacy message log, at a level from 0 (emergency) to 7 (debug). Calls `nrv_init` if nobody has.
void NRV_LOG(int32_t level, const char* format, ...);
/// These write to the unified log. Nothing is written before `nrv_init`.
void WlcLog(const char* format, ...);
void WlcLogv(const char* format, va_list arguments);
void WlcLog2(uint32_t flags, const char* format, ...);
void WlcLogv2(uint32_t flags, const char* format, va_list arguments);
/// The calls above share one rate limit. This one writes a finished message under the limit of the caller's own
/// statement, to whose `std::source_location` the pointer `where` leads.
void WlcLogAt(uint32_t flags, const void* where, const char* message);

/// The unified log needs no setting up; these are there for clients that still call them.
int32_t unified_logger_init(void);
int32_t unified_temp_logger_init(void);
void unified_logger_deinit(void);
void unified_temp_logger_deinit(void);

/// Returns the `platform::LogHandle` for timing marks, which the library owns.
const void* get_morvane80211_log(void);

/// These return the preferences "RadiantUserLandDebug" and "RadiantGlobalDebug" as last read, or 0 if absent.
uint32_t gUserLandDebugFlags(void);
uint32_t gGlobalDebugFlags(void);
void updateDebugFlagPreferences(void);

/// These copy an interface's debug flags from the current set of the network configuration, or return null.
MorvaneValueRef copyFamilyDebugFlagsForInterface(const char* interfaceName);
MorvaneValueRef copyVendorDebugFlagsForInterface(const char* interfaceName);
/// These store a copy of `flags`, or remove the flags if it is null. They return true if the change was committed and
/// applied.
bool setFamilyDebugFlagsForInterface(const char* interfaceName, MorvaneValueRef flags);
bool setVendorDebugFlagsForInterface(const char* interfaceName, MorvaneValueRef flags);

#ifdef __cplusplus
}
#endif
