#pragma once

#include "PeerFabric/MorvaneDevice/CommandSender.h"

namespace peerlink {

/// A device that can also pass the chip vendor's own commands through to the chip.
class VendorCommandSender : public WlanCtlCommandSender {
 public:
  enum class Direction { get, set };
  BOOST_DESCRIBE_NESTED_ENUM(Direction, get, set)

  /// Sends an I/O variable (iovar): a name, a zero byte and a body. The chip writes its reply into `buffer`, for a set
  /// as well as for a get. Blocks and throws as a numbered request does.
  virtual void sendIovar(MutableBytes buffer, Direction direction, const std::string& interfaceName) = 0;
};

}  // namespace peerlink
