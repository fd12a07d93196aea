#pragma once

#include "WlanCtl/Morvane80211Handle.h"

#ifdef __cplusplus
extern "C" {
#endif

/// This describes one numbered request. The caller owns the record and its data.
struct morvane80211req {
  char req_if_name[16];  ///< This is ignored: the request goes to the handle's interface.
  int32_t req_type;
  int32_t req_val;   ///< This holds a small argument, and receives the answer to a get without data.
  uint32_t req_len;  ///< This is the length of `req_data`, and after the call that of the answer.
  void* req_data;    ///< The data must be writable even for a set, because some sets are answered in it.
};

/// Both calls block until the driver has answered. A failure returns -1 if the request went by ioctl, and otherwise the
/// driver's status. `Morvane80211LastError` gives the cause in both cases.
int32_t Morvane80211RawGet(Morvane80211Ref handle, struct morvane80211req* request);
int32_t Morvane80211RawSet(Morvane80211Ref handle, struct morvane80211req* request);

#ifdef __cplusplus
}
#endif
