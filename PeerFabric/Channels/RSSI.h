#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// A received signal strength; the greater is the stronger.
struct RSSI {
  std::int64_t value = 0;  ///< In dBm.

  auto operator<=>(const RSSI&) const = default;
};
BOOST_DESCRIBE_STRUCT(RSSI, (), (value))

}  // namespace peerlink
