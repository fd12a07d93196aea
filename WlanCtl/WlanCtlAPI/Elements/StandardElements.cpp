/*
 * Decodes standard 802.11 information elements from a blob of consecutive elements into dictionary
 * entries. A typical parser pairs an element number and length limits with a table of fixed-offset
 * fields, adds a reader function where optional parts need code, and leaves the walk to
 * ElementLayout. Tables and readers count offsets from the same first byte of the body. The
 * minimum lengths matter to the readers, which index the bytes they cover without a check of their
 * own. parseHEElements walks the blob itself and stores whole elements.
 */
#include "WlanCtl/WlanCtlAPI/Elements/ElementLayout.h"
#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"

namespace wlanctl {
namespace {

using namespace fields;
using Walk = ElementLayout::Walk;

// Shared by two parsers that differ only in their inner keys. The minimum of 12 is a 4-byte word
// plus the 8-byte MCS set.
constexpr ElementKind vhtCapabilitiesElement{.id = 191, .shortest = 12};

std::int32_t readSSID(ByteView body, Dictionary& into) {
  // An SSID is a string of arbitrary bytes, so the raw form is kept beside the text.
  into.set("SSID", body);
  into.set("SSID_STR", ssidText(body));
  return 0;
}

std::int32_t readCountryCode(ByteView body, Dictionary& into) {
  // The minimum of 6 in parseCountry guarantees these 2 bytes. The third byte of the country
  // string is not read.
  return storeText(body.first(2), "IE_KEY_80211D_COUNTRY_CODE", into);
}

std::int32_t readExtendedCapabilities(ByteView body, Dictionary& into) {
  // Bit 19 lies in the third byte (19 / 8 = 2), so the minimum of 3 bytes in
  // parseExtendedCapabilities is just enough.
  constexpr std::size_t bssTransition = 19;
  if (platform::isBitSetInBytes(body, bssTransition))
    into.set("EXT_CAPS", Dictionary{{"BSS_TRANS_MGMT", std::int8_t{1}}});
  return 0;
}

/// Only the element's length tells whether the venue, the HESSID or both follow the access network options.
std::int32_t readVenueAndHESSID(ByteView body, Dictionary& into) {
  static constexpr Field venue[] = {{1, i8, "INTERWORKING_ACCESS_VENTURE_GRP"},
                                    {2, i8, "INTERWORKING_ACCESS_VENTURE_TYPE"}};
  // The options take 1 byte, the venue 2 and the HESSID 6, so 3 is 1 + 2, 7 is 1 + 6 and 9 is 1 +
  // 2 + 6. With other lengths neither part is read.
  if (body.size() == 3 || body.size() == 9) readFields(body, venue, into);
  // Counting from the end finds the HESSID at offset 1 or 3 alike.
  if (body.size() == 7 || body.size() == 9)
    into.set("INTERWORKING_ACCESS_HESSID", paddedMACText(body.last(sizeof(MACAddress))));
  return 0;
}

std::int32_t readHotspotIdentifiers(ByteView body, Dictionary& into) {
  constexpr std::pair<int, const char*> identifiers[] = {{1, "PPS_MO_ID"}, {2, "ANQP_DOMAIN_ID"}};
  const auto configuration = body.subspan(4, 1);
  const RecordReader record{body};
  std::size_t offset = 5;
  for (const auto& [presenceBit, key] : identifiers) {
    // The values are packed, so an absent one moves the next forward: with both bits set they are
    // at 5 and 7, with only bit 2 set ANQP_DOMAIN_ID is at 5. A value that is announced but cut
    // off is skipped without an error.
    if (!platform::isBitSetInBytes(configuration, presenceBit) || !record.holds(offset, i16.size)) continue;
    into.set(key, record.at<std::int16_t>(offset));
    offset += i16.size;
  }
  return 0;
}

}  // namespace

std::int32_t parseSSID(ByteView blob, Dictionary& result) {
  return ElementLayout{.kind{.id = 0, .longest = longestSSID}, .readMore = readSSID}.parse(blob, result);
}

std::int32_t parseDSParameters(ByteView blob, Dictionary& result) {
  static constexpr Field table[] = {{0, u8As32, "CHANNEL"}};
  return ElementLayout{.kind{.id = 3, .shortest = 1, .longest = 1}, .fields = table}.parse(blob, result);
}

std::int32_t parseCountry(ByteView blob, Dictionary& result) {
  static constexpr Field triplet[] = {
      {0, u8As32, "IE_KEY_80211D_FIRST_CHANNEL"},
      {1, u8As32, "IE_KEY_80211D_NUM_CHANNELS"},
      {2, u8As32, "IE_KEY_80211D_MAX_POWER"},
  };
  // A body has at most 255 bytes, so (255 - 3) / 3 = 84 triplets can follow the country string.
  // The minimum of 6 means at least one.
  static constexpr Field table[] = {{3, nested(3, triplet).times(84), "IE_KEY_80211D_CHAN_INFO_ARRAY"}};
  return ElementLayout{{.id = 7, .shortest = 6}, "80211D_IE", table, readCountryCode}.parse(blob, result);
}

std::int32_t parseBSSLoad(ByteView blob, Dictionary& result) {
  static constexpr Field table[] = {{0, i16, "QBSS_STA_COUNT"}, {2, i8, "QBSS_CHAN_UTIL"}, {3, i16, "QBSS_AAC"}};
  return ElementLayout{{.id = 11, .shortest = 5}, "QBSS_LOAD_IE", table, nullptr, Walk::strict}.parse(blob, result);
}

std::int32_t parseMobilityDomain(ByteView blob, Dictionary& result) {
  static constexpr Field table[] = {
      {0, i16, "MOBILITY_DOMAIN_IDENTIFIER"},
      {2, bit(0), "MOBILITY_DOMAIN_FT_OVER_DS"},
      {2, bit(1), "MOBILITY_DOMAIN_RESOURCE_REQ_PROTO"},
  };
  return ElementLayout{{.id = 54, .shortest = 3}, "MOBILITY_DOMAIN_IE", table, nullptr, Walk::limited}.parse(blob,
                                                                                                             result);
}

std::int32_t parseExtendedCapabilities(ByteView blob, Dictionary& result) {
  constexpr ElementLayout layout{
      .kind{.id = 127, .shortest = 3}, .readMore = readExtendedCapabilities, .walk = Walk::strict};
  return layout.parse(blob, result);
}

std::int32_t parseHTCapabilities(ByteView blob, Dictionary& result) {
  static constexpr Field table[] = {
      {0, i16, "CAPS"},      {2, i8, "AMPDU_PARAMS"}, {3, data(16), "MCS_SET"},
      {19, i16, "EXT_CAPS"}, {21, i32, "TXBF_CAPS"},  {25, i8, "ASEL_CAPS"},
  };
  return ElementLayout{{.id = 45, .shortest = 26}, "HT_CAPS_IE", table}.parse(blob, result);
}

std::int32_t parseHTOperation(ByteView blob, Dictionary& result) {
  // The channel is a single byte widened to 16 bits. Byte 3 has no row, and the MCS set ends at 6
  // + 16 = 22, the minimum below.
  static constexpr Field table[] = {
      {0, bits(0, 8, i16), "HT_PRIMARY_CHAN"},
      {1, bits(0, 2, i8), "HT_SECONDARY_CHAN_OFFSET"},
      {1, bit(2), "HT_STA_CHAN_WIDTH"},
      {1, bit(3), "HT_RIFS_MODE"},
      {1, bit(4), "HT_PSMP_STAS_ONLY"},
      {1, bits(5, 3, i8), "HT_SERVICE_INT"},
      {2, bits(0, 2, i8), "HT_OP_MODE"},
      {2, bit(2), "HT_NON_GF_STAS_PRESENT"},
      {2, bit(3), "HT_TX_BURST_LIMIT"},
      {2, bit(4), "HT_OBSS_NON_HT_STAS_PRESENT"},
      {4, bit(6), "HT_DUAL_BEACON"},
      {4, bit(7), "HT_DUAL_CTS_PROT"},
      {5, bit(0), "HT_SECONDARY_BEACON"},
      {5, bit(1), "HT_LSIG_TXOP_PROT_FULL"},
      {5, bit(2), "HT_PCO_ACTIVE"},
      {5, bit(3), "HT_PCO_PHASE"},
      {6, data(16), "HT_BASIC_MCS_SET"},
  };
  return ElementLayout{{.id = 61, .shortest = 22}, "HT_IE", table}.parse(blob, result);
}

std::int32_t parseVHTCapabilities(ByteView blob, Dictionary& result) {
  static constexpr Field table[] = {{0, i32, "INFO"}, {4, data(8), "SUPPORTED_MCS_SET"}};
  return ElementLayout{vhtCapabilitiesElement, "VHT_CAPS", table}.parse(blob, result);
}

std::int32_t parseVHTCapabilitiesWithLongKeys(ByteView blob, Dictionary& result) {
  // The bytes are those of parseVHTCapabilities. Both parsers store under "VHT_CAPS", so one
  // dictionary can't keep both results.
  static constexpr Field table[] = {{0, i32, "VHT_CAPS"}, {4, data(8), "VHT_SUPPORTED_MCS_SET"}};
  return ElementLayout{vhtCapabilitiesElement, "VHT_CAPS", table}.parse(blob, result);
}

std::int32_t parseVHTOperation(ByteView blob, Dictionary& result) {
  static constexpr Field table[] = {
      {0, i8, "CHANNEL_WIDTH"},
      {1, i8, "CHANNEL_CENTER_FREQUENCY_SEG0"},
      {2, i8, "CHANNEL_CENTER_FREQUENCY_SEG1"},
      {3, i16, "BASIC_MCS_SET"},
  };
  return ElementLayout{{.id = 192, .shortest = 5}, "VHT_OP", table}.parse(blob, result);
}

std::int32_t parseHEElements(ByteView blob, Dictionary& result) {
  static constexpr std::pair<ElementKind, const char*> table[] = {
      {ElementKind::extension(35), "HE_CAP"},
      {ElementKind::extension(36), "HE_OP"},
      {ElementKind::extension(38), "HE_MU_EDCA"},
      {ElementKind::extension(47), "HE_QBSS_LOAD"},
  };
  // If a kind occurs twice, the later element replaces the earlier one. An incomplete element ends
  // the walk without an error.
  for (const auto& element : TLVReader{blob, tlv::elements}) {
    for (const auto& [kind, key] : table) {
      if (kind.matches(element)) result.set(key, element.whole);
    }
  }
  return 0;
}

std::int32_t parseInterworking(ByteView blob, Dictionary& result) {
  constexpr ElementLayout layout{
      {.id = 107, .shortest = 1}, "11U_INTERWORKING_IE", accessNetworkOptionFields, readVenueAndHESSID};
  return layout.parse(blob, result);
}

std::int32_t parseHotspotIndication(ByteView blob, Dictionary& result) {
  // Byte 4 follows the 3-byte OUI and the type. A value of 0x16 gives release number 1, a clear
  // DGAF bit and both identifiers that readHotspotIdentifiers looks for.
  static constexpr Field table[] = {{4, bit(0), "DGAF_DISABLED"}, {4, bits(4, 4, i8), "RELEASE_NUMBER"}};
  constexpr auto kind = ElementKind::vendor(platform::wifiAllianceOUI, 0x10, 5);
  return ElementLayout{kind, "HOTSPOT20_IE", table, readHotspotIdentifiers}.parse(blob, result);
}

}  // namespace wlanctl
