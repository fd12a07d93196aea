#pragma once

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// How transmissions have failed, over all access categories of a stall snapshot. The types count from 1.
struct TxFailures {
  std::uint32_t majorType = 0;  ///< The most frequent one, of equals the lowest; 0 when nothing has failed.
  std::uint32_t majorCount = 0;
  std::string pattern;  ///< For each type "1" if it has occurred, else "0".
};

TxFailures txFailuresOf(const Message& snapshot);

}  // namespace radiostatd
