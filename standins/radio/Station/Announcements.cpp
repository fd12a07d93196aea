/*
 * Builds what the configured access points tell stations that have not joined them: scan results
 * with their information elements, and the answers to ANQP queries. `scanResultOf` fills in the
 * fixed fields of the record and then lets `elementsOf` produce the elements, one subject after
 * the other, in a single Writer. Since an element's length comes before its body, a body is put
 * together first and then added as a whole. Everything is derived from the configuration at each
 * call, and no state is kept.
 */
#include "standins/radio/Station/Announcements.h"

#include "platform/crypto/Digest.h"
#include "standins/radio/Base/Channels.h"
#include "standins/radio/Base/Writer.h"
#include "standins/radio/Configuration/Securities.h"

namespace standins::radio {
namespace {

using OUI = std::array<std::uint8_t, 3>;
// Such a prefix opens a vendor element or a cipher or key management suite and says whose
// numbering the following byte belongs to.
constexpr OUI ieeeOUI{0x00, 0x0F, 0xAC};
constexpr OUI wpaAndWPSOUI{0x00, 0x50, 0xF2};
constexpr OUI allianceOUI{0x50, 0x6F, 0x9A};
constexpr OUI baseStationOUI{0x00, 0x03, 0x93};
constexpr OUI accessoryOUI{0x00, 0xA0, 0x40};

enum class ElementID : std::uint8_t {
  ssid = 0,
  rates = 1,
  dsParameters = 3,
  htCapabilities = 45,
  rsn = 48,
  htOperation = 61,
  interworking = 107,
  advertisementProtocol = 108,
  reducedNeighborReport = 201,
  vendorSpecific = 221,
};

// The length takes one byte, so a body must not be longer than 255 bytes.
void addElement(Writer& out, ElementID id, ByteView body) { out.u8(rawValue(id)).u8(body.size()).bytes(body); }

// The prefix counts towards the element's length, which leaves 252 bytes for the content.
void addVendorElement(Writer& out, const OUI& oui, const Writer& content) {
  addElement(out, ElementID::vendorSpecific, Writer{}.bytes(oui).bytes(content.view()).view());
}

void addPHYElements(Writer& out, const Network& network) {
  // The lowest rate is the basic one, which every station of the network must support.
  constexpr std::uint8_t basic = 0x80;
  // `ratesOf` returns a view of a constant table, so the mark goes into a copy. The first rate
  // turns from 12 into 0x8C, or from 2 into 0x82 in a network with only the 11b rates.
  auto rates = copyOf(ratesOf(network));
  rates.front() |= basic;
  addElement(out, ElementID::rates, rates);
  // The DS and HT elements belong to the lower bands and are left out on 6 GHz.
  if (network.is6GHz) return;
  addElement(out, ElementID::dsParameters, bytesOf(network.channel));
  if (network.hasOnly11bRates) return;
  constexpr std::array<std::uint8_t, 26> twoStreamsOn20MHz{0x2C, 0x00, 0x1B, 0xFF, 0xFF};
  addElement(out, ElementID::htCapabilities, twoStreamsOn20MHz);
  // The first byte is the primary channel; the other 21 stay zero.
  addElement(out, ElementID::htOperation, std::array<std::uint8_t, 22>{network.channel});
}

/// Writes what the WPA and RSN elements share: the version, the group cipher, one pairwise cipher and the AKM suites.
Writer& addSuites(Writer& body, const OUI& oui, std::uint8_t groupCipher, std::uint8_t pairwiseCipher,
                  std::span<const AKM> suites) {
  constexpr std::uint16_t version = 1, pairwiseCiphers = 1;
  // A list of suites may be padded at its end with `none`, so it is cut at the first one. A list
  // of `psk, none` is written with a count of 1.
  suites = {suites.begin(), std::ranges::find(suites, AKM::none)};
  body.u16(version).bytes(oui).u8(groupCipher).u16(pairwiseCiphers).bytes(oui).u8(pairwiseCipher).u16(suites.size());
  for (const auto suite : suites) body.bytes(oui).u8(rawValue(suite));
  return body;
}

void addSecurityElements(Writer& out, const SecurityKind& kind) {
  constexpr std::uint8_t tkip = 2, ccmp = 4, wpaType = 1;
  // All stations must be able to use the group cipher, so a network that admits WPA stays with TKIP for it.
  const bool hasWPA = kind.wpaSuite != AKM::none;
  // RSN offers CCMP for pairwise traffic in either case. A network with both WPA and RSN thus
  // announces 2 as the group cipher and 4 as the pairwise one.
  if (Writer body; kind.hasRSN()) {
    addSuites(body, ieeeOUI, hasWPA ? tkip : ccmp, ccmp, kind.rsnSuites).u16(rawValue(kind.mfp));
    addElement(out, ElementID::rsn, body.view());
  }
  if (hasWPA) {
    // The temporary Writer lives until the end of this statement, so the reference that
    // `addSuites` returns is still valid while the element is written.
    addVendorElement(out, wpaAndWPSOUI, addSuites(Writer{}.u8(wpaType), wpaAndWPSOUI, tkip, tkip, {&kind.wpaSuite, 1}));
  }
}

void addWPSElement(Writer& out, WPSMode mode) {
  if (mode == WPSMode::off) return;
  enum Attribute : std::uint16_t {
    passwordID = 0x1012,
    selectedRegistrar = 0x1041,
    setupState = 0x1044,
    version = 0x104A,
    registrarMethods = 0x1053
  };
  constexpr std::uint8_t wpsType = 4, version1 = 0x10, configured = 2;
  constexpr std::uint16_t pinID = 0, pushButtonID = 4, pushButtonMethod = 0x80, keypadMethod = 0x100;

  Writer body;
  // Attributes have a type and a length of 16 bits each, most significant byte first. The size
  // given here must match the value that the caller appends.
  const auto attribute = [&](Attribute type, std::size_t size) -> Writer& {
    return body.bigEndian16(type).bigEndian16(size);
  };
  body.u8(wpsType);
  attribute(version, 1).u8(version1);
  attribute(setupState, 1).u8(configured);
  attribute(selectedRegistrar, 1).u8(true);
  // The password ID and the method must agree: 0 with 0x100 for a PIN, 4 with 0x80 for the push
  // button.
  attribute(passwordID, 2).bigEndian16(mode == WPSMode::pin ? pinID : pushButtonID);
  attribute(registrarMethods, 2).bigEndian16(mode == WPSMode::pin ? keypadMethod : pushButtonMethod);
  addVendorElement(out, wpaAndWPSOUI, body);
}

void addPasspointElements(Writer& out) {
  constexpr std::uint8_t chargeablePublicNetwork = 0x02, hasInternet = 0x10, hotspotType = 0x10, release2 = 0x10;
  constexpr std::uint8_t anyAnswerLength = 0x7F, anqp = 0;
  // The two values combine to the single byte 0x12.
  addElement(out, ElementID::interworking, Writer{}.u8(chargeablePublicNetwork | hasInternet).view());
  addElement(out, ElementID::advertisementProtocol, Writer{}.u8(anyAnswerLength).u8(anqp).view());
  addVendorElement(out, allianceOUI, Writer{}.u8(hotspotType).u8(release2));
}

// The two kinds of device mark themselves in different formats: the base station with a flag of 16
// bits, 00 02, the accessory with a flag field that is preceded by its length, 01 40. Any other
// value adds nothing.
void addSetupElement(Writer& out, Unconfigured device) {
  if (device == Unconfigured::baseStation) {
    constexpr std::uint8_t version = 1, product = 0, unconfigured = 0x02;
    addVendorElement(out, baseStationOUI, Writer{}.u8(version).u8(product).bigEndian16(unconfigured));
  } else if (device == Unconfigured::accessory) {
    constexpr std::uint8_t deviceType = 0, features = 0, unconfigured = 0x40;
    addVendorElement(out, accessoryOUI, Writer{}.u8(deviceType).u8(features).u8(sizeof unconfigured).u8(unconfigured));
  }
}

/// In the Reduced Neighbor Report (RNR) each colocated network has one target beacon transmission time (TBTT) entry.
void addNeighborReport(Writer& out, const Network& network, std::span<const Network> neighbors) {
  constexpr std::uint8_t oneEntry = 0, unknownOffset = 255, sameSSID = 0x02, colocated = 0x40;
  Writer report;
  for (const auto& other : neighbors) {
    // A network without a device name has no colocated ones, even if others lack the name too. The
    // BSSID keeps a network from reporting itself.
    if (network.device.empty() || other.device != network.device || other.bssid == network.bssid) continue;
    Writer entry, neighbor;
    // The entry holds a checksum of the SSID instead of the name itself and comes to 1 + 6 + 4 + 1
    // = 12 bytes.
    entry.u8(unknownOffset).bytes(other.bssid).u32(crypto::crc32(asBytes(other.ssid)));
    // The flags are 0x42 if both networks have the same name and 0x40 if not.
    entry.u8(other.ssid == network.ssid ? colocated | sameSSID : colocated);
    // Channel numbers of 6 GHz also occur in the lower bands, so the operating class must say
    // which band is meant. The entry count is stored less one, hence 0 for one entry.
    neighbor.u8(oneEntry).u8(entry.size()).u8(other.is6GHz ? operatingClass6GHz : operatingClassOf(other.channel));
    neighbor.u8(other.channel).bytes(entry.view());
    // With its header of four bytes a neighbor takes 16, so 15 of them fill 240 bytes. A 16th
    // would make 256, more than an element can hold, and is left out.
    if (report.size() + neighbor.size() <= UINT8_MAX) report.bytes(neighbor.view());
  }
  if (report.size() != 0) addElement(out, ElementID::reducedNeighborReport, report.view());
}

// The SSID is passed separately, because a closed network leaves it empty in its beacon. The
// further elements of the configuration come last, as they are.
ByteString elementsOf(const Network& network, ByteView ssid, std::span<const Network> neighbors) {
  Writer out;
  addElement(out, ElementID::ssid, ssid);
  addPHYElements(out, network);
  addSecurityElements(out, kindOf(network.effectiveSecurity()));
  addNeighborReport(out, network, neighbors);
  if (network.passpoint) addPasspointElements(out);
  addWPSElement(out, network.wps);
  addSetupElement(out, network.unconfigured);
  return out.bytes(network.furtherElements).take();
}

}  // namespace

drvbus::morvane80211_channel channelOf(const Network& network) {
  return network.is6GHz ? channelRecord6GHz(network.channel) : channelRecord(network.channel);
}

ByteView ratesOf(const Network& network) {
  static constexpr std::uint8_t dsss[] = {2, 4, 11, 22}, ofdm[] = {12, 18, 24, 36, 48, 72, 96, 108};
  return network.hasOnly11bRates ? ByteView{dsss} : ByteView{ofdm};
}

drvbus::morvane80211_scan_result scanResultOf(const Network& network, std::span<const Network> neighbors,
                                              bool isProbed) {
  using Result = drvbus::morvane80211_scan_result;
  constexpr std::int16_t beaconInterval = 100;
  Result result{.version = 1,
                .channel = channelOf(network),
                .noise = noiseFloor,
                .rssi = network.signalStrength,
                .beacon_interval = beaconInterval,
                .capabilities = Result::ess,
                .bssid = network.bssid};
  // Halving the units of 500 kbit/s gives Mbit/s, rounded down: 11, which stands for 5.5 Mbit/s,
  // becomes 5.
  for (const auto halfMegabits : ratesOf(network)) result.rates[result.num_rates++] = halfMegabits / 2;
  if (network.effectiveSecurity() != Security::open) result.capabilities |= Result::privacy;
  if (isProbed) result.flags = Result::fromProbeResponse;
  // In the beacon of a closed network the length stays 0; only a probe response reveals the name.
  if (isProbed || !network.isClosed) result.ssid_len = copyPrefix(result.ssid, asBytes(network.ssid));
  // The SSID element is taken from the record, so the SSID must have been filled in before this.
  result.ie_len =
      copyPrefix(result.elements, elementsOf(network, std::span{result.ssid}.first(result.ssid_len), neighbors));
  return result;
}

// The configured elements come first. A Passpoint network adds three more, even if the lists they
// are made from are empty.
std::vector<ANQPElement> anqpElementsOf(const Network& network) {
  auto elements = network.anqpElements;
  if (!network.passpoint) return elements;

  constexpr std::uint16_t roamingConsortiumID = 261, naiRealmID = 263, domainNameID = 268;
  constexpr std::uint8_t plainEncoding = 0, eapMethods = 0;
  Writer consortia, realms, domains;
  for (const auto& identifier : network.passpoint->roamingConsortia) consortia.u8(identifier.size()).bytes(identifier);
  realms.u16(network.passpoint->realms.size());
  for (const auto& name : network.passpoint->realms) {
    // A realm named "a.org" takes 1 + 1 + 5 + 1 = 8 bytes, and this size is written in front of it
    // in 16 bits.
    const auto realm = Writer{}.u8(plainEncoding).u8(name.size()).bytes(asBytes(name)).u8(eapMethods).take();
    realms.u16(realm.size()).bytes(realm);
  }
  for (const auto& name : network.passpoint->domainNames) domains.u8(name.size()).bytes(asBytes(name));
  elements.insert(
      elements.end(),
      {{roamingConsortiumID, consortia.take()}, {naiRealmID, realms.take()}, {domainNameID, domains.take()}});
  return elements;
}

}  // namespace standins::radio
