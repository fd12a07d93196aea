#pragma once

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/Driver/InfrastructureWiFiDriver.h"
#include "PeerFabric/Driver/InternetSharingDriver.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"

namespace peerlink {

/// All that a back end implements, in one object for each interface. Users keep only the protocols that they need.
class RadioDriver : public NANWiFiDriver,
                    public FennelWiFiDriver,
                    public InfrastructureWiFiDriver,
                    public InternetSharingDriver {};

}  // namespace peerlink
