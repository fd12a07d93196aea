#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Channels/ChannelInformation.h"

/// A Tandem link runs in *retro mode*, a slow fallback, when the two radios cannot serve it together with the channels
/// of their infrastructure networks.
namespace peerlink {

struct RetroModeSide {
  ChannelInformation infra;  ///< It is `none` for a device without a network.
  bool dualBand = false;     ///< Simultaneous dual band (SDB).
  bool dfsProxy = false;
};

bool wouldRunRetro(const RetroModeSide& responder, const RetroModeSide& initiator);

/// Lets two devices find out whether they are on the same network without naming it on the air.
WiFiAddress ssidHash(std::string_view ssid, const WiFiAddress& initiator, const WiFiAddress& responder);

}  // namespace peerlink
