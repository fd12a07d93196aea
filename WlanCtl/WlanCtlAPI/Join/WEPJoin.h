#pragma once

#include "WlanCtl/WlanCtlAPI/Join/Association.h"

namespace wlanctl {

/// How a join ended and, if it used WEP, which attempt that came from.
struct JoinOutcome {
  std::int32_t status = 0;
  bool isOpenSystem = false;
  bool is40Bit = false;
};

/// A WEP network tells neither its key length nor its authentication, so this tries the likely ones in turn.
JoinOutcome joinWithWEP(Association& association);

}  // namespace wlanctl
