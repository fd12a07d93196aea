#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/value/Value.h"

/// These parsers implement Morvane80211Elements.h, which says what each stores and returns.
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

/// Computes the short SSID, which stands for an SSID on 6 GHz.
std::int32_t shortSSIDOf(ByteView ssid);

/// Tells whether the radio supports 6 GHz and the feature flag allows it. This reads a file, so call it once for a
/// whole scan.
bool is6GHzEnabled(ByteView capabilities);

/// Parses all elements of a network except WPA and RSN, and stores the blob itself under "IE". A bad element does not
/// keep the others from being read. The status is that of the first failure.
std::int32_t parseIEs(ByteView blob, platform::Dictionary& result, bool with6GHz);

}  // namespace wlanctl
