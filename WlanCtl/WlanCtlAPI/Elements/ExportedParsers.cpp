/*
 * Offers the element parsers as C functions that take raw bytes and fill a dictionary supplied by
 * the caller. The parsing functions go through `run`, which checks the pointers and then calls the
 * chosen parser inside `exported`. Some of them test the pointer or the length first, which gives
 * missing input a status of its own. The short SSID function does not use `run`, since it takes a
 * byte string value and hands back a new value.
 */
#include "WlanCtl/Morvane80211Elements.h"
#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"
#include "platform/value/ValueRef.h"

using namespace wlanctl;

namespace {

// The parser writes into the caller's dictionary itself, not into a copy, so entries stored before
// a failure can remain there.
std::int32_t run(Parser* parse, const void* bytes, std::uint32_t length, MorvaneValueRef result) {
  auto* dictionary = platform::payloadOf<platform::Dictionary>(result);
  // A length of 0 with a non-null pointer passes this test. The parser then gets an empty view and
  // decides the status itself.
  if (bytes == nullptr || dictionary == nullptr) return kM11ParamErr;
  return exported([&] { return parse({static_cast<const std::uint8_t*>(bytes), length}, *dictionary); });
}

}  // namespace

int32_t Morvane80211ParseSSIDIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseSSID, bytes, length, result);
}

int32_t Morvane80211ParseDSIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseDSParameters, bytes, length, result);
}

int32_t Morvane80211Parse80211dIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseCountry, bytes, length, result);
}

int32_t Morvane80211ParseQBSSLoadIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseBSSLoad, bytes, length, result);
}

int32_t Morvane80211ParseMobilityDomainIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseMobilityDomain, bytes, length, result);
}

int32_t Morvane80211ParseExtCapsIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseExtendedCapabilities, bytes, length, result);
}

int32_t Morvane80211ParseHT_Caps(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseHTCapabilities, bytes, length, result);
}

int32_t Morvane80211ParseHT_IE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseHTOperation, bytes, length, result);
}

int32_t Morvane80211ParseVhtCapsIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseVHTCapabilities, bytes, length, result);
}

int32_t Morvane80211ParseVHT_Caps(const void* bytes, uint32_t length, MorvaneValueRef result) {
  // This is a different parser from the one behind `Morvane80211ParseVhtCapsIE`, so the two
  // functions cannot stand in for each other.
  return run(parseVHTCapabilitiesWithLongKeys, bytes, length, result);
}

int32_t Morvane80211ParseVhtOpIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseVHTOperation, bytes, length, result);
}

int32_t Morvane80211ParseHE_IEs(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseHEElements, bytes, length, result);
}

int32_t Morvane80211ParseInterworkingIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseInterworking, bytes, length, result);
}

int32_t Morvane80211ParseHS20IE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseHotspotIndication, bytes, length, result);
}

int32_t Morvane80211ParseWPAIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  // A null pointer has to be caught before `run`, which would answer `kM11ParamErr` instead. If
  // the pointer is good but `result` holds no dictionary, the status is still `kM11ParamErr`.
  return bytes == nullptr ? kM11NotSupportedErr : run(parseWPA, bytes, length, result);
}

int32_t Morvane80211ParseRSNIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  // As for WPA, the pointer is tested first, so a null pointer together with an unusable `result`
  // gives `kM11NotSupportedErr`.
  return bytes == nullptr ? kM11NotSupportedErr : run(parseRSN, bytes, length, result);
}

int32_t Morvane80211ParseMorvaneIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  // An empty blob is refused here because `run` would let it through. A valid pointer with length
  // 0 gives `kM11ParamErr`, whereas `Morvane80211ParseSSIDIE` would leave the same input to its
  // parser.
  return length == 0 ? kM11ParamErr : run(parseBaseStation, bytes, length, result);
}

int32_t Morvane80211ParseMorvaneHandwareIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return length == 0 ? kM11ParamErr : run(parsePhone, bytes, length, result);
}

int32_t Morvane80211ParseMorvaneDeviceIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return length == 0 ? kM11ParamErr : run(parseDevice, bytes, length, result);
}

int32_t Morvane80211ParseMorvaneGABLEIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return length == 0 ? kM11ParamErr : run(parseSharingAccessPoint, bytes, length, result);
}

int32_t Morvane80211ParseMorvaneP2PIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseMakerP2P, bytes, length, result);
}

int32_t Morvane80211ParseP2PIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseP2P, bytes, length, result);
}

int32_t Morvane80211ParseWPS_IE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseWPS, bytes, length, result);
}

int32_t Morvane80211ParseSES_IE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseSES, bytes, length, result);
}

int32_t Morvane80211ParseLookoutIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseLookout, bytes, length, result);
}

int32_t Morvane80211ParseRNRIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseReducedNeighborReport, bytes, length, result);
}

int32_t Morvane80211ParseMBOOCEIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseMBOOCE, bytes, length, result);
}

int32_t Morvane80211ParseHEOperationIE(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseHEOperation, bytes, length, result);
}

int32_t Morvane80211ParseFILSDiscoveryFrame(const void* bytes, uint32_t length, MorvaneValueRef result) {
  return run(parseFILSDiscoveryFrame, bytes, length, result);
}

int32_t Morvane80211CalculateShortSSIDCopy(MorvaneValueRef ssid, MorvaneValueRef* shortSSID) {
  const auto* bytes = platform::payloadOf<ByteString>(ssid);
  // On this path `*shortSSID` is not written, so a caller must look at the status before using it.
  if (bytes == nullptr) return kM11ParamErr;
  return exported([&] {
    // A null `shortSSID` is allowed. Nothing is computed then, and the status is still 0.
    if (shortSSID != nullptr) *shortSSID = platform::ownedRef(shortSSIDOf(*bytes));
    return 0;
  });
}
