#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/value/Value.h"

/// The parsers behind Morvane80211Elements.h, which tells what each stores and gives.
namespace wlanctl {

using Parser = std::int32_t(ByteView blob, platform::Dictionary& result);

// StandardElements.cpp
Parser parseSSID, parseDSParameters, parseCountry, parseBSSLoad, parseMobilityDomain, parseExtendedCapabilities;
Parser parseHTCapabilities, parseHTOperation, parseVHTCapabilities, parseVHTCapabilitiesWithLongKeys;
Parser parseVHTOperation, parseHEElements, parseInterworking, parseHotspotIndication;
// SecurityElements.cpp
Parser parseWPA, parseRSN;
// VendorElements.cpp
Parser parseBaseStation, parsePhone, parseDevice, parseSharingAccessPoint, parseP2P, parseMakerP2P;
Parser parseSES, parseLookout;
// WPSElement.cpp
Parser parseWPS;
// DiscoveryElements.cpp
Parser parseReducedNeighborReport, parseMBOOCE, parseHEOperation, parseFILSDiscoveryFrame;

/// What stands for an SSID on 6 GHz.
std::int32_t shortSSIDOf(ByteView ssid);

/// Whether the radio can use 6 GHz and the machine lets it. This reads a file, so ask once for a whole scan.
bool is6GHzEnabled(ByteView capabilities);

/// All that a client wants to know of a network's elements but WPA and RSN, and the blob itself under "IE". A bad
/// element does not keep the others from being read; the status is that of the first.
std::int32_t parseIEs(ByteView blob, platform::Dictionary& result, bool with6GHz);

}  // namespace wlanctl
