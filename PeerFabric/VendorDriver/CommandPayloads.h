#pragma once

#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/VendorDriver/Codes.h"
#include "platform/crypto/SecretBytes.h"

// The payloads of the commands whose length varies. Each function throws `invalidParameters` for a value that does not
// fit its field.
namespace peerlink::vendor {

/// A payload may hold a pairwise master key (PMK), so it is wiped after use.
using Payload = platform::crypto::SecretBytes;

/// The values of XTLVs and the payloads of commands are padded to a multiple of this.
inline constexpr std::size_t alignment = 4;

/// Gives one element: its type, its length, the value and the padding.
Payload packXTLV(Element type, ByteView value);

Payload publishPayload(const NANPublish::Configuration& publish);
Payload subscribePayload(const NANSubscribe::Configuration& subscribe);
Payload followUpPayload(ByteView serviceInfo, std::uint8_t localInstanceID, WiFiAddress peerAddress,
                        std::uint8_t peerInstanceID);
Payload outOfBandFramePayload(const NANActionFrame& frame, WiFiAddress source, WiFiAddress destination,
                              WiFiAddress bssid, NANBitmap::Band band);

Payload datapathRequestPayload(const NANDatapath::Configuration& request);
Payload datapathResponsePayload(const NANDatapath::ResponseConfiguration& response);

Payload availabilityPayload(const NANAttribute::Availability& map);
Payload discoveryBeaconSlotsPayload(std::span<const NANScheduleEntry> entries);

}  // namespace peerlink::vendor
