#include "PeerFabric/Driver/FennelEvents.h"

namespace peerlink {

std::string FennelRealtimeModeEvent::description() const {
  return fmt::format("{}({})", name, hasStarted ? "started" : "ended");
}

std::string FennelActionFrameEvent::description() const { return fmt::format("{}({} {})", name, frame, header); }

std::string FennelChannelSequenceEvent::description() const { return fmt::format("{}({})", name, sequence); }

std::string FennelLostPeerEvent::description() const { return fmt::format("{}({})", name, address); }

}  // namespace peerlink
