/*
 * Decodes three kinds of information element and one action frame, by which access points describe
 * themselves and their neighbours, into nested dictionaries. The element parsers give
 * `ElementLayout` a table of fixed fields and a function for the part that varies, while the
 * discovery frame is walked by hand. Parts whose presence depends on flags go through
 * `readOptionalGroups`, driven by tables that must stay in byte order. Truncated input gives
 * `kM11FormatErr`. The discovery frame hands its last bytes to the neighbour report parser.
 */
#include "WlanCtl/WlanCtlAPI/Elements/ElementLayout.h"
#include "WlanCtl/WlanCtlAPI/Elements/OperatingClassFlags.h"
#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"
#include "platform/drvbus/ChannelFlags.h"

namespace wlanctl {
namespace {

using namespace fields;

std::int32_t flagsOfClass(std::uint8_t operatingClass) {
  return static_cast<std::int32_t>(channelFlagsFromOperatingClass(operatingClass));
}

/// A group of fields that is present only if its flag is set in a control word.
struct OptionalGroup {
  // Tested against the control word. A group whose bit is clear takes up no bytes at all.
  std::uint32_t presenceFlag;
  // The bytes that the group occupies, which are skipped even if no field describes them.
  std::size_t size;
  Fields fields{};
  // Runs after `fields` have been read, so it may look them up in `into`. Its view starts at the
  // group but reaches to the end of the input, not just to the end of the group.
  void (*readMore)(ByteView group, Dictionary& into) = nullptr;
};

// Walks the groups in table order, and each one present moves `rest` on by its size. With the
// flags for offset, BSSID and parameters, the TBTT groups are read at bytes 0, 1 and 7. Control
// bits that no group names are ignored. On failure, `into` keeps the groups read so far.
std::int32_t readOptionalGroups(std::uint32_t control, std::span<const OptionalGroup> groups, ByteView rest,
                                Dictionary& into) {
  for (const auto& group : groups) {
    if ((control & group.presenceFlag) == 0) continue;
    // Must come before `readFields`, since the flags may promise more bytes than were received.
    if (rest.size() < group.size) return kM11FormatErr;
    readFields(rest, group.fields, into);
    if (group.readMore != nullptr) group.readMore(rest, into);
    rest = rest.subspan(group.size);
  }
  return 0;
}

// The Reduced Neighbor Report (RNR). Each neighbour has a set of target beacon transmission time (TBTT) entries.

constexpr std::uint8_t neighborHeaderSize = 4;
// The header is one byte of type, flags and count, one byte of entry length, the operating class
// and the channel.
constexpr ElementKind neighborReportElement{.id = 201, .shortest = neighborHeaderSize};
constexpr std::size_t tbttLengthOffset = 1;
constexpr std::size_t neighborClassOffset = 2;
/// The high four bits of a neighbour's first byte count its TBTT entries, less one.
constexpr int tbttCountShift = 4;

constexpr Field neighborFields[] = {
    {0, bits(0, 2, i8), "TYPE"}, {0, bit(2), "FILTERED_AP"},
    {0, bit(3), "COLOCATED_AP"}, {neighborClassOffset, i8, "OPERATING_CLASS"},
    {3, i8, "CHANNEL"},
};

constexpr Field tbttOffset[] = {{0, i8, "TBTT_OFFSET"}};
constexpr Field tbttBSSID[] = {{0, mac, "BSSID"}};
constexpr Field tbttShortSSID[] = {{0, i32, "SHORT_SSID"}};
constexpr Field tbttBSSParameters[] = {
    {0, i8, "BSS_PARAMS"},
    {0, bit(0), "OCT_RECOMMENDED"},
    {0, bit(1), "SAME_SSID"},
    {0, bit(2), "MULTIPLE_BSSID"},
    {0, bit(3), "TRANSMITTED_BSSID"},
    {0, bit(4), "MEMBER_OF_ESS_WITH_2GHZ_OR_5GHZ_COLOCATED_AP"},
    {0, bit(5), "UPR_ACTIVE"},
    {0, bit(6), "COLOCATED_AP"},
};
constexpr Field tbttPSD[] = {{0, i8, "20MHZ_PSD"}};

// These bits are not sent over the air. They are the control word that `tbttGroupsByLength`
// derives from an entry's length.
enum TBTTContent : std::uint8_t {
  withOffset = 1 << 0,
  withBSSID = 1 << 1,
  withShortSSID = 1 << 2,
  withParameters = 1 << 3,
  withPSD = 1 << 4,  ///< The power spectral density (PSD) of the primary 20 MHz channel.
};
// The order is that of the bytes in an entry, and the sizes must agree with the lengths in
// `tbttGroupsByLength`.
constexpr OptionalGroup tbttGroups[] = {
    {.presenceFlag = withOffset, .size = 1, .fields = tbttOffset},
    {.presenceFlag = withBSSID, .size = 6, .fields = tbttBSSID},
    {.presenceFlag = withShortSSID, .size = 4, .fields = tbttShortSSID},
    {.presenceFlag = withParameters, .size = 1, .fields = tbttBSSParameters},
    {.presenceFlag = withPSD, .size = 1, .fields = tbttPSD},
};

/// The length of a TBTT entry tells which groups it has. The comments give that length.
constexpr std::uint8_t tbttGroupsByLength[] = {
    0,                                                                  // 0
    withOffset,                                                         // 1
    withOffset | withParameters,                                        // 2
    withOffset,                                                         // 3, reserved
    withOffset,                                                         // 4, reserved
    withOffset | withShortSSID,                                         // 5
    withOffset | withShortSSID | withParameters,                        // 6
    withOffset | withBSSID,                                             // 7
    withOffset | withBSSID | withParameters,                            // 8
    withOffset | withBSSID | withParameters | withPSD,                  // 9
    withOffset,                                                         // 10, reserved
    withOffset | withBSSID | withShortSSID,                             // 11
    withOffset | withBSSID | withShortSSID | withParameters,            // 12
    withOffset | withBSSID | withShortSSID | withParameters | withPSD,  // 13 or more
};

// The caller has checked that `count * length` bytes are there. Lengths above 13 use the last row
// of the table, and their surplus bytes are skipped because the stride is the full `length`:
// entries of 16 bytes start at 0, 16 and 32.
Array readTBTTSet(ByteView entries, std::size_t count, std::size_t length) {
  const auto groups = tbttGroupsByLength[std::min(length, std::size(tbttGroupsByLength) - 1)];
  Array set;
  for (std::size_t index = 0; index < count; ++index) {
    Dictionary entry;
    // The status can be dropped, because no row of the table names groups that need more bytes
    // than its length. A change to the table has to keep that true; length 9, for instance, is 1 +
    // 6 + 1 + 1.
    readOptionalGroups(groups, tbttGroups, entries.subspan(index * length, length), entry);
    set.emplace_back(std::move(entry));
  }
  return set;
}

/// A neighbour is scanned on its primary 20 MHz channel, however wide its operating class is.
std::int32_t primaryChannelFlags(std::uint8_t operatingClass) {
  using enum drvbus::ChannelFlag;
  // Only the band is kept from the class. Its width flags are masked out before the 20 MHz flag is
  // set.
  constexpr auto bands = rawValue(band2_4GHz) | rawValue(band5GHz) | rawValue(band6GHz);
  return static_cast<std::int32_t>((channelFlagsFromOperatingClass(operatingClass) & bands) | rawValue(width20MHz));
}

// Reads neighbours until fewer than four bytes are left, and ignores such a remainder. The list is
// stored only at the end, so a truncated neighbour leaves `into` without any list.
std::int32_t readNeighbors(ByteView rest, Dictionary& into) {
  Array neighbors;
  while (rest.size() >= neighborHeaderSize) {
    // The stored count is one too low, so the result is 1 to 16. A first byte of 0x10 means two
    // entries, and with a length of 13 they need 26 bytes.
    const std::size_t count = (rest.front() >> tbttCountShift) + 1;
    const std::size_t length = rest[tbttLengthOffset];
    const auto entries = rest.subspan(neighborHeaderSize);
    if (entries.size() < count * length) return kM11FormatErr;

    auto neighbor = readFields(rest, neighborFields);
    neighbor.set("CHANNEL_FLAGS", primaryChannelFlags(rest[neighborClassOffset]));
    neighbor.set("TBTT_INFO_SET", readTBTTSet(entries, count, length));
    neighbors.emplace_back(std::move(neighbor));
    // Every round uses up at least the header, so the loop ends even if the entry length is 0.
    rest = entries.subspan(count * length);
  }
  into.set("NEIGHBOR_AP_INFO_LIST", std::move(neighbors));
  return 0;
}

// Multiband Operation (MBO) and Optimized Connectivity Experience (OCE)

/// A channel report holds the operating class, any number of channels, and a tail of preference and reason.
constexpr std::size_t channelReportTailSize = 2;
// One byte of operating class and the tail, with no channels between them.
constexpr std::size_t shortestChannelReport = 1 + channelReportTailSize;

// Needs at least three bytes, or the channel count below would wrap around. Of a report of six
// bytes, the first is the class, the next three are channels, and the last two are preference and
// reason.
Dictionary readChannelReport(ByteView report) {
  static constexpr Field tail[] = {{0, i8, "PREF"}, {1, i8, "REASON_CODE"}};
  const auto operatingClass = report.front();
  // The channels of a report share its operating class, so the flags are worked out once and
  // repeated for each channel.
  const auto flags = flagsOfClass(operatingClass);
  Array channels;
  for (const auto channel : report.subspan(1, report.size() - shortestChannelReport)) {
    channels.emplace_back(Dictionary{{"CHANNEL", static_cast<std::int8_t>(channel)}, {"CHANNEL_FLAGS", flags}});
  }
  auto entries = readFields(report.last(channelReportTailSize), tail);
  entries.set("OPERATING_CLASS", static_cast<std::int8_t>(operatingClass));
  entries.set("CHANNEL_FLAGS", flags);
  entries.set("CHANNEL_LIST", std::move(channels));
  return entries;
}

// An empty report is valid and adds an empty dictionary, while one of one or two bytes is
// malformed.
std::int32_t appendChannelReport(ByteView report, Dictionary& into) {
  constexpr auto key = "NON_PREF_CHANNEL_REPORT_LIST";
  if (!report.empty() && report.size() < shortestChannelReport) return kM11FormatErr;
  // The list has to exist before the next line, which uses the result of `find` without a check.
  into.add(key, Array{});
  into.find(key)->get<Array>()->emplace_back(report.empty() ? Dictionary{} : readChannelReport(report));
  return 0;
}

constexpr std::uint8_t mboVendorType = 0x16;
constexpr auto mboElement = ElementKind::vendor(platform::wifiAllianceOUI, mboVendorType);

// The IDs count up from 1 to 8 without gaps, so an enumerator put in between would renumber those
// after it.
enum MBOAttributeID : std::uint8_t {
  apCapabilityID = 1,
  nonPreferredChannelReportID,
  cellularCapabilityID,
  associationDisallowedID,
  cellularPreferenceID,
  transitionReasonID,
  transitionRejectionID,
  retryDelayID,
};

constexpr Field apCapability[] = {{0, i8, "AP_CAP"}, {0, bit(6), "AP_CAP_CELL_DATA_AWARE"}};
constexpr Field cellularCapability[] = {{0, i8, "CELL_DATA_CONNECTIVITY"}};
constexpr Field associationDisallowed[] = {{0, i8, "ASSOC_DISALLOWED_REASON_CODE"}};
constexpr Field cellularPreference[] = {{0, i8, "CELL_CONN_PREF"}};
constexpr Field transitionReason[] = {{0, i8, "TRANS_REASON_CODE"}};
constexpr Field transitionRejection[] = {{0, i8, "TRANS_REJECT_REASON_CODE"}};
constexpr Field retryDelay[] = {{0, i16, "ASSOC_RETRY_DELAY"}};
// The channel report has no length limits here, because it varies with the number of channels.
// `appendChannelReport` checks it instead.
constexpr AttributeLayout mboAttributes[] = {
    {.type = apCapabilityID, .shortest = 1, .longest = 1, .fields = apCapability},
    {.type = nonPreferredChannelReportID, .readMore = appendChannelReport},
    {.type = cellularCapabilityID, .shortest = 1, .longest = 1, .fields = cellularCapability},
    {.type = associationDisallowedID, .shortest = 1, .longest = 1, .fields = associationDisallowed},
    {.type = cellularPreferenceID, .shortest = 1, .longest = 1, .fields = cellularPreference},
    {.type = transitionReasonID, .shortest = 1, .longest = 1, .fields = transitionReason},
    {.type = transitionRejectionID, .shortest = 1, .longest = 1, .fields = transitionRejection},
    {.type = retryDelayID, .shortest = 2, .longest = 2, .fields = retryDelay},
};

// Skips the vendor prefix, so that reading starts at the first attribute. The attributes are
// framed in the same way as elements.
std::int32_t readMBOAttributes(ByteView body, Dictionary& into) {
  return readAttributes({body.subspan(mboElement.prefixSize), tlv::elements}, mboAttributes, kM11FormatErr, into);
}

// The High Efficiency (HE) Operation element

constexpr std::uint8_t heOperationExtensionID = 36;
// The extension ID, three bytes of parameters, one of BSS colour and two of MCS limits. The
// optional groups start right after them.
constexpr std::uint8_t heOperationFixedSize = 7;
constexpr auto heOperationElement = ElementKind::extension(heOperationExtensionID, heOperationFixedSize);

/// The HE Operation Parameters follow the extension ID. These bits of them announce the optional fields.
constexpr std::size_t heParametersOffset = 1;
// The bits count from the start of the parameters, which is byte 1 of the body. Bit 15 is
// therefore bit 7 of byte 2, the same one that `heOperationFields` reports as `CO_HOSTED_BSS`.
enum HEOperationParameter : std::uint32_t {
  vhtOperationInfoPresent = 1 << 14,
  coHostedBSS = 1 << 15,
  operationInfo6GHzPresent = 1 << 17,
};

// Offsets include the extension ID at byte 0. A field may cross a byte boundary: the RTS threshold
// takes ten bits, the high four of byte 1 and the low six of byte 2.
constexpr Field heOperationFields[] = {
    {1, bits(0, 3, i8), "DEFAULT_PE_DURATION"},
    {1, bit(3), "TWT_REQUIRED", unlessZero},
    {1, bits(4, 10, i16), "TXOP_DURATION_RTS_THRESHOLD"},
    {2, bit(7), "CO_HOSTED_BSS", unlessZero},
    {3, bit(0), "ER_SU_DISABLE", unlessZero},
    {4, bits(0, 6, i8), "BSS_COLOR"},
    {4, bit(6), "PARTIAL_BSS_COLOR", unlessZero},
    {4, bit(7), "BSS_COLOR_DISABLED", unlessZero},
    {5, bits(0, 2, i8), "MAX_HE_MCS_1SS"},
    {5, bits(2, 2, i8), "MAX_HE_MCS_2SS"},
    {5, bits(4, 2, i8), "MAX_HE_MCS_3SS"},
    {5, bits(6, 2, i8), "MAX_HE_MCS_4SS"},
    {6, bits(0, 2, i8), "MAX_HE_MCS_5SS"},
    {6, bits(2, 2, i8), "MAX_HE_MCS_6SS"},
    {6, bits(4, 2, i8), "MAX_HE_MCS_7SS"},
    {6, bits(6, 2, i8), "MAX_HE_MCS_8SS"},
};
constexpr Field vhtOperationInfo[] = {
    {0, i8, "VHT_OP_INFO_CHANNEL_WIDTH"},
    {1, i8, "VHT_OP_INFO_CENTER_CHANNEL_FREQ_SEG0"},
    {2, i8, "VHT_OP_INFO_CENTER_CHANNEL_FREQ_SEG1"},
};
constexpr Field coHostedIndicator[] = {{0, i8, "MAX_CO_HOSTED_BSSID_IND"}};
constexpr Field operationInfo6GHz[] = {
    {0, i8, "6GHZ_OP_INFO_PRIMARY_CHANNEL"},
    {1, bits(0, 2, i8), "6GHZ_OP_INFO_CHANNEL_WIDTH"},
    {1, bit(2), "6GHZ_OP_INFO_DUPLICATE_BEACON", unlessZero},
    {1, bits(3, 3, i8), "6GHZ_OP_INFO_REG_INFO"},
    {2, i8, "6GHZ_OP_INFO_CENTER_CHANNEL_FREQ_SEG0"},
    {3, i8, "6GHZ_OP_INFO_CENTER_CHANNEL_FREQ_SEG1"},
    {4, i8, "6GHZ_OP_INFO_MIN_RATE"},
};

// Adds a key for the regulatory values 0 and 1 only. The field has three bits, so 2 to 7 can occur
// as well, and they add nothing.
void nameAccessPointKind(ByteView, Dictionary& into) {
  constexpr const char* keys[] = {"6GHZ_OP_INFO_INDOOR_AP", "6GHZ_OP_INFO_STANDARD_POWER_AP"};
  // Relies on `readOptionalGroups` having stored this field from the same group just before.
  const auto regulatoryInfo = into["6GHZ_OP_INFO_REG_INFO"].integer<std::size_t>().value();
  if (regulatoryInfo < std::size(keys)) into.set(keys[regulatoryInfo], true);
}

// With all three present, the groups start at bytes 7, 10 and 11 of the body.
constexpr OptionalGroup heOperationGroups[] = {
    {.presenceFlag = vhtOperationInfoPresent, .size = 3, .fields = vhtOperationInfo},
    {.presenceFlag = coHostedBSS, .size = 1, .fields = coHostedIndicator},
    {.presenceFlag = operationInfo6GHzPresent, .size = 5, .fields = operationInfo6GHz, .readMore = nameAccessPointKind},
};

std::int32_t readHEOperationGroups(ByteView body, Dictionary& into) {
  // Loads four bytes although the parameters have three. The fourth is the BSS colour byte, which
  // lands in bits 24 to 31, above the flags tested here.
  const auto parameters = RecordReader{body}.at<std::uint32_t>(heParametersOffset);
  return readOptionalGroups(parameters, heOperationGroups, body.subspan(heOperationFixedSize), into);
}

// The Fast Initial Link Setup (FILS) discovery frame

constexpr std::uint8_t filsActionCategory = 4;  ///< The category of public action frames.
constexpr std::uint8_t filsActionCode = 34;
constexpr std::uint8_t filsDiscoveryAction[] = {filsActionCategory, filsActionCode};
constexpr std::size_t filsControlOffset = 2;
// The fixed part is two bytes of action, two of control, eight of timestamp and two of beacon
// interval.
constexpr std::size_t filsSSIDOffset = 14;

/// The FILS Discovery Frame Control field.
enum FILSControl : std::uint16_t {
  // The values 0 to 31 stand for lengths of 1 to 32, so a length of 0 cannot be expressed.
  filsSSIDLengthMask = 0x1F,  ///< These bits hold the SSID's length, less one.
  filsHasCapability = 1 << 5,
  filsHasShortSSID = 1 << 6,
  filsHasSequenceNumber = 1 << 7,
  filsHasAccessNetworkOptions = 1 << 8,
  filsHasCenterFrequency = 1 << 9,
  filsHasChannel = 1 << 10,
  filsHasRSN = 1 << 11,
  filsHasLength = 1 << 12,
  filsHasMobilityDomain = 1 << 13,
};

constexpr Field filsHeader[] = {{4, i64, "TIMESTAMP"}, {12, i16, "BEACON_INTERVAL"}};
// The short form lies where the SSID would, so its offset counts from the start of the frame and
// not from a group.
constexpr Field filsShortSSID[] = {{filsSSIDOffset, i32, "SHORT_SSID"}};
constexpr Field filsCapability[] = {
    {0, bit(0), "FD_CAP_ESS"},
    {0, bit(1), "FD_CAP_PRIVACY"},
    {0, bits(2, 3, i8), "FD_CAP_BSS_CH_WIDTH"},
    {0, bits(5, 3, i8), "FD_CAP_MAX_NSS"},
    {1, bit(1), "FD_CAP_MULTI_BSSID_PRESENCE_IND"},
    {1, bits(2, 3, i8), "FD_CAP_PHY_INDEX"},
    {1, bits(5, 3, i8), "FD_CAP_FILS_MIN_RATE"},
};
constexpr Field filsChannel[] = {{0, i8, "OPERATING_CLASS"}, {1, i8, "PRIMARY_CHANNEL"}};
constexpr Field filsSequenceNumber[] = {{0, i8, "AP_CONFIG_SEQ_NUM"}};
// After two bytes of capabilities come four selectors of six bits each, packed without regard to
// bytes. They start at bits 16, 22, 28 and 34 and so end exactly with the fifth byte.
constexpr Field filsRSN[] = {
    {0, bits(0, 8, i16), "RSN_CAPABILITIES"}, {2, bits(0, 6, i8), "RSN_MCIPHER"}, {2, bits(6, 6, i8), "RSN_BCIPHER"},
    {3, bits(4, 6, i8), "RSN_UCIPHER"},       {4, bits(2, 6, i8), "RSN_AUTHSEL"},
};
constexpr Field filsCenterFrequency[] = {{0, i8, "CHANNEL_CENTER_FREQ_SEG_1"}};
constexpr Field filsMobilityDomain[] = {
    {0, data(2), "MOBILITY_DOMAIN_IDENTIFIER"},
    {2, i8, "MOBILITY_DOMAIN_FT_CAP"},
    {2, bit(0), "MOBILITY_DOMAIN_FT_OVER_DS"},
    {2, bit(1), "MOBILITY_DOMAIN_RESOURCE_REQ_PROTO"},
};
// The operating class is the first byte of the channel group, which is why this can be taken from
// `front()`.
void addFILSChannelFlags(ByteView group, Dictionary& into) { into.set("CHANNEL_FLAGS", flagsOfClass(group.front())); }
void addFILSRSNCapabilities(ByteView group, Dictionary& into) { readRSNCapabilities<std::int8_t>(group.front(), into); }

/// The groups are listed in the order of the frame, which is not that of their bits.
constexpr OptionalGroup filsGroups[] = {
    {.presenceFlag = filsHasLength, .size = 1},
    {.presenceFlag = filsHasCapability, .size = 2, .fields = filsCapability},
    {.presenceFlag = filsHasChannel, .size = 2, .fields = filsChannel, .readMore = addFILSChannelFlags},
    {.presenceFlag = filsHasSequenceNumber, .size = 1, .fields = filsSequenceNumber},
    {.presenceFlag = filsHasAccessNetworkOptions, .size = 1, .fields = accessNetworkOptionFields},
    {.presenceFlag = filsHasRSN, .size = 5, .fields = filsRSN, .readMore = addFILSRSNCapabilities},
    {.presenceFlag = filsHasCenterFrequency, .size = 1, .fields = filsCenterFrequency},
    {.presenceFlag = filsHasMobilityDomain, .size = 3, .fields = filsMobilityDomain},
};

}  // namespace

// There are no fixed fields, since the element is a plain run of neighbours.
// `parseFILSDiscoveryFrame` calls this too.
std::int32_t parseReducedNeighborReport(ByteView blob, Dictionary& result) {
  return ElementLayout{neighborReportElement, "RNR_IE", {}, readNeighbors}.parse(blob, result);
}

std::int32_t parseMBOOCE(ByteView blob, Dictionary& result) {
  return ElementLayout{mboElement, "MBO_OCE_IE", {}, readMBOAttributes}.parse(blob, result);
}

std::int32_t parseHEOperation(ByteView blob, Dictionary& result) {
  return ElementLayout{heOperationElement, "HE_OP_IE", heOperationFields, readHEOperationGroups}.parse(blob, result);
}

// A frame that is too short for the fixed part, or is of another action, is not an error: it
// returns 0 and leaves `result` alone.
std::int32_t parseFILSDiscoveryFrame(ByteView frame, Dictionary& result) {
  if (frame.size() < filsSSIDOffset ||
      !std::ranges::equal(frame.first(sizeof filsDiscoveryAction), filsDiscoveryAction))
    return 0;
  const RecordReader record{frame};
  const auto control = record.at<std::uint16_t>(filsControlOffset);
  const std::size_t ssidLength = (control & filsSSIDLengthMask) + 1;
  // The SSID's length comes from the frame itself, so it is checked before anything is read or
  // skipped by it. A control word ending in 0x05 means six bytes, and the groups then start at
  // byte 20.
  if (!record.holds(filsSSIDOffset, ssidLength)) return kM11FormatErr;

  auto entries = readFields(record, filsHeader);
  // The flag decides how the same bytes are reported, as a 32-bit number or as the SSID itself.
  if ((control & filsHasShortSSID) != 0) {
    readFields(record, filsShortSSID, entries);
  } else {
    entries.set("SSID", record.bytes(filsSSIDOffset, ssidLength));
  }

  const auto rest = record.bytes(filsSSIDOffset + ssidLength);
  // The length byte is the first of the groups. If it is announced but `rest` is empty, this gives
  // 0, and `readOptionalGroups` then fails for want of that byte.
  const std::size_t groupsLength = (control & filsHasLength) != 0 && !rest.empty() ? rest[0] : 0;
  // Keeps the `subspan` below within the frame.
  if (groupsLength > rest.size()) return kM11FormatErr;
  if (const auto status = readOptionalGroups(control, filsGroups, rest, entries)) return status;
  // Stored only once all groups have been read, so a malformed frame adds no partial entry to
  // `result`.
  result.set("FILS_DISC_INFO", std::move(entries));
  // The status is dropped on purpose of the return value: the frame's own information counts as
  // parsed whatever becomes of the report after it.
  parseReducedNeighborReport(rest.subspan(groupsLength), result);
  return 0;
}

}  // namespace wlanctl
