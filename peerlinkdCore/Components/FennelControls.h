#pragma once

#include <memory>

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "peerlinkdCore/Components/FennelActivityControls.h"

namespace peerlink {

class FennelPeer;
class FennelWiFiDriver;
class MsgportSession;

/// What the control plane asks of the Fennel interface, always on the Fennel queue.
class FennelControls : public FennelActivityControls {
 public:
  virtual FennelWiFiDriver& driver() = 0;
  /// Gives null for a peer that the interface has not heard.
  virtual const FennelPeer* peer(const WiFiAddress& address) const = 0;
  virtual hopkit::PeerlinkFennelState stateObject(bool includingChannelSequence) = 0;
  virtual platform::Dictionary lowLatencyStatisticsDictionary() = 0;
  /// Gives 0 when Vidcast could be registered for the peer, else a number of `platform::errors` or a status of the
  /// driver.
  virtual std::int32_t queryVidcastConnectivity(const WiFiAddress& peer) = 0;

  /// Both calls take the session over. The first may throw `WiFiError` instead.
  virtual void monitorState(const std::shared_ptr<MsgportSession>& session,
                            const hopkit::PeerlinkFennelStateMonitorConfiguration& configuration) = 0;
  virtual void queryPeers(const std::shared_ptr<MsgportSession>& session, hopkit::Reply<PeerlinkError> reply) = 0;
  /// Takes over the session of the system's DNS-SD service.
  virtual void serveSonarOffload(const std::shared_ptr<MsgportSession>& session) = 0;

  virtual void updatedPowerState(bool isOn) = 0;
  /// Stops every browse, advertisement and datapath, then switches the link off.
  virtual void shutDown() = 0;
};

}  // namespace peerlink
