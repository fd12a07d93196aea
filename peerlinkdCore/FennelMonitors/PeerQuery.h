#pragma once

#include <memory>

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "platform/msgport/Reply.h"

namespace peerlink {

class FennelLink;
class MsgportSession;

/// Describes the given peers to the session's client, one at a time, and then replies. A peer that is not heard when
/// its turn comes is left out. A client without a delegate gets `invalidRequest`.
void deliverPeerInformation(std::weak_ptr<const FennelLink> link, std::vector<WiFiAddress> peers,
                            const MsgportSession& session, platform::msgport::Reply<PeerlinkError> reply);

}  // namespace peerlink
