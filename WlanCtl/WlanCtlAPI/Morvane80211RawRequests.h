#pragma once

#include "WlanCtl/WlanCtlAPI/Morvane80211Handle.h"

#ifdef __cplusplus
extern "C" {
#endif

/// One numbered request. The record and its data stay the caller's.
struct morvane80211req {
  char req_if_name[16];  ///< The request goes to the handle's interface, whatever stands here.
  int32_t req_type;
  int32_t req_val;   ///< A small argument, and the answer to a get without data.
  uint32_t req_len;  ///< Of `req_data`; afterwards, of the answer.
  void* req_data;    ///< Must be writable also for a set, since some are answered in it.
};

/// Both block until the driver has answered. A failure gives -1 or the driver's status, depending on the way that the
/// request took; `Morvane80211LastError` tells the cause either way.
int32_t Morvane80211RawGet(Morvane80211Ref handle, struct morvane80211req* request);
int32_t Morvane80211RawSet(Morvane80211Ref handle, struct morvane80211req* request);

#ifdef __cplusplus
}
#endif
