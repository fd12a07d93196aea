#pragma once

#include "WlanCtl/WlanCtlAPI/Join/Association.h"

namespace wlanctl {

/// The outcome of a join and, for WEP, the kind of attempt that produced it.
struct JoinOutcome {
  std::int32_t status = 0;
  bool isOpenSystem = false;
  bool is40Bit = false;
};

/// A WEP network advertises neither its key length nor its authentication, so this tries the likely ones in turn.
JoinOutcome joinWithWEP(Association& association);

}  // namespace wlanctl
