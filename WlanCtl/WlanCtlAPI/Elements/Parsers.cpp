#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"

#include "platform/crypto/Digest.h"
#include "platform/system/System.h"

namespace wlanctl {
namespace {

constexpr Parser* commonParsers[] = {
    parseBaseStation,
    parsePhone,
    parseDevice,
    parseSharingAccessPoint,
    parseCountry,
    parseSES,
    parseHTCapabilities,
    parseHTOperation,
    parseP2P,
    parseMakerP2P,
    parseInterworking,
    parseHotspotIndication,
    parseVHTCapabilities,
    parseVHTOperation,
    parseBSSLoad,
    parseMobilityDomain,
    parseExtendedCapabilities,
    parseLookout,
    parseHEElements,
};

constexpr Parser* parsersFor6GHz[] = {parseReducedNeighborReport, parseMBOOCE, parseHEOperation};

}  // namespace

std::int32_t shortSSIDOf(ByteView ssid) { return static_cast<std::int32_t>(platform::crypto::crc32(ssid)); }

bool is6GHzEnabled(ByteView capabilities) {
  return hasCapability(capabilities, drvbus::Capability::band6GHz) && platform::isFeatureEnabled("WiFi6E");
}

std::int32_t parseIEs(ByteView blob, platform::Dictionary& result, bool with6GHz) {
  if (blob.empty()) return 0;

  std::int32_t firstFailure = 0;
  const auto note = [&](std::int32_t status) {
    if (firstFailure == 0) firstFailure = status;
  };
  for (const auto parse : commonParsers) note(parse(blob, result));
  if (with6GHz) {
    for (const auto parse : parsersFor6GHz) parse(blob, result);
  }
  // Many access points order their WPS attributes in ways of their own, which is no failure.
  if (parseWPS(blob, result) == kM11NoMemoryErr) note(kM11NoMemoryErr);
  result.set("IE", blob);
  return firstFailure;
}

}  // namespace wlanctl
