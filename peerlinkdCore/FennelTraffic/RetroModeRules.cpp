#include "peerlinkdCore/FennelTraffic/RetroModeRules.h"

#include "platform/crypto/Digest.h"

namespace peerlink {

bool wouldRunRetro(const RetroModeSide& responder, const RetroModeSide& initiator) {
  const auto &own = responder.infra, &peer = initiator.infra;
  const bool isShared = own.isSameChannel(peer);
  const bool clashesOn2_4GHz =
      (own.is2_4GHz() && !responder.dualBand) || (peer.is2_4GHz() && !initiator.dualBand && !isShared);
  if (isShared && !clashesOn2_4GHz) return false;
  if (!own.isDFS() && !peer.isDFS()) {
    return clashesOn2_4GHz || (own.is5GHz() && peer.is5GHz()) || (own.is6GHz() && !peer.is6GHz());
  }

  // With the DFS proxy on both sides, it is enough that one of them is free to follow the other to its DFS channel.
  if (!responder.dfsProxy || !initiator.dfsProxy) return true;
  const bool isResponderFree = (own.is2_4GHz() || own == ChannelInformation::none) && responder.dualBand;
  const bool isInitiatorFree = (peer.is2_4GHz() && initiator.dualBand) || peer == ChannelInformation::none;
  return !isResponderFree && !isInitiatorFree;
}

WiFiAddress ssidHash(std::string_view ssid, const WiFiAddress& initiator, const WiFiAddress& responder) {
  const auto digest =
      platform::crypto::SHA256{}.update(asBytes(ssid)).update(initiator.address).update(responder.address).finish();
  return *WiFiAddress::fromData(ByteView{digest}.first(WiFiAddress::length));
}

}  // namespace peerlink
