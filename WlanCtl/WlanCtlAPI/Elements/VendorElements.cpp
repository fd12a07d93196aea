/*
 * Decodes vendor-specific elements, which share one element number and are told apart by the bytes
 * that their bodies start with. Elements with a fixed layout go through ElementLayout, with
 * offsets that count the prefix. Elements that hold a list are described by AttributeLayout
 * tables, whose offsets count from the start of each attribute's value. The P2P parsers first join
 * the contents of all their elements and then read them as one list.
 */
#include "WlanCtl/WlanCtlAPI/Elements/ElementLayout.h"
#include "WlanCtl/WlanCtlAPI/Elements/P2PAttributeReaders.h"
#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"

namespace wlanctl {
namespace {

using namespace fields;

// The prefix is the OUI alone, because the next byte is a version that readBaseStation judges
// itself. The minimum of 7 reaches the last flag byte, at offset 6.
constexpr ElementKind baseStationElement{
    .id = ElementKind::vendorSpecificID, .shortest = 7, .prefixBytes{0x00, 0x03, 0x93}, .prefixSize = 3};
// This element and the next share an OUI, and only the type after it (6 or 9) tells them apart.
constexpr auto phoneElement = ElementKind::vendor(platform::deviceVendorOUI, 6);
constexpr auto sharingAccessPointElement = ElementKind::vendor(platform::deviceVendorOUI, 9);
constexpr auto deviceElement = ElementKind::vendor({0x00, 0xA0, 0x40}, 0);
// The minimum of 9 covers the version at offset 7 and the flags at offset 8, which readSES reads
// without a check.
constexpr ElementKind sesElement{
    .id = ElementKind::vendorSpecificID, .shortest = 9, .prefixBytes{0x00, 0x90, 0x4C, 1, 1}, .prefixSize = 5};
constexpr auto lookoutElement = ElementKind::vendor({0x00, 0x40, 0x96}, 0x0B, 5);

/// The flags are one big-endian word.
constexpr Field baseStationFields[] = {
    {4, i8, "MORVANE_IE_PRODUCT_ID"},
    {6, bit(0), "MORVANE_IE_INT_MIT", unlessZero},
    {6, bit(1), "MORVANE_IE_UNCONFIGURED", unlessZero},
    {6, bit(2), "MORVANE_IE_FOUND_PPPOE", unlessZero},
    {6, bit(3), "MORVANE_IE_GUEST_NETWORK", unlessZero},
    {6, bit(4), "MORVANE_IE_LEGACY_WDS", unlessZero},
    {6, bit(5), "MORVANE_IE_WSC_CAP", unlessZero},
    {6, bit(6), "MORVANE_IE_WSC_ACTIVE", unlessZero},
    {6, bit(7), "MORVANE_IE_WSC_SOLICITABLE", unlessZero},
    {5, bit(0), "MORVANE_IE_WOW_SUPPORTED", unlessZero},
};

constexpr Field phoneFeatures[] = {{0, bit(0), "HANDWARE_IE_FEATURE_WOW_DISALLOWED", unlessZero}};
constexpr Field phoneBluetoothAddress[] = {{0, data(6), "HANDWARE_IE_BTMAC"}};
// These subelements have the maker format, whose header carries a version byte, hence the version
// keys. Type 4 has no other key, so its content is not decoded.
constexpr AttributeLayout phoneSubelements[] = {
    {.type = 1,
     .shortest = 1,
     .versionKey = "HANDWARE_IE_FEATURE_VERSION",
     .dataKey = "HANDWARE_IE_FEATURES",
     .fields = phoneFeatures},
    {.type = 2, .shortest = 6, .versionKey = "HANDWARE_IE_BTMAC_VERSION", .fields = phoneBluetoothAddress},
    {.type = 4, .versionKey = "HANDWARE_NAN_PH_INFO_VERSION"},
};

constexpr Field sharingFeatures[] = {{0, bit(0), "GABLE_IE_FEATURE_INTERNET_CONNECTION_SHARING_ENABLED", unlessZero}};
// The feature subelement is named twice: dataKey for its raw bytes, and a field table for the
// single flag taken from them.
constexpr AttributeLayout sharingSubelements[] = {
    {.type = 0,
     .shortest = 1,
     .versionKey = "GABLE_IE_MODEL_IDENTIFIER_VERSION",
     .textKey = "GABLE_IE_MODEL_IDENTIFIER"},
    {.type = 1,
     .shortest = 1,
     .versionKey = "GABLE_IE_FEATURE_VERSION",
     .dataKey = "GABLE_IE_FEATURES",
     .fields = sharingFeatures},
};

// Rows run from the high bit of each byte to the low one. Bit 7 of byte 2 has no row.
constexpr Field deviceFeatures[] = {
    {0, bit(7), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_VIDCAST", unlessZero},
    {0, bit(6), "MORVANE_DEVICE_IE_FEATURE_UNCONFIGURED", unlessZero},
    {0, bit(5), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_KITMARK_CONFIG_V1", unlessZero},
    {0, bit(4), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_WOW", unlessZero},
    {0, bit(3), "MORVANE_DEVICE_IE_FEATURE_INTERFERENCE_ROBUSTNESS", unlessZero},
    {0, bit(2), "MORVANE_DEVICE_IE_FEATURE_REMOTE_PPPOE_SERVER", unlessZero},
    {0, bit(1), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_WPS", unlessZero},
    {0, bit(0), "MORVANE_DEVICE_IE_FEATURE_WPS_ACTIVE", unlessZero},
    {1, bit(7), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_QUILLSEND", unlessZero},
    {1, bit(6), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_JACKLINK_OVER_WIFI", unlessZero},
    {1, bit(5), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_DASHCAST", unlessZero},
    {1, bit(4), "MORVANE_DEVICE_IE_FEATURE_PROVIDES_INTERNET_ACCESS", unlessZero},
    {1, bit(3), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_BASECFG_CONFIG_V1", unlessZero},
    {1, bit(2), "MORVANE_DEVICE_IE_FEATURE_RECENT_PHYSICAL_CONTACT", unlessZero},
    {1, bit(1), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_24GHZ_WIFI_NETWORKS", unlessZero},
    {1, bit(0), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_5GHZ_WIFI_NETWORKS", unlessZero},
    {2, bit(6), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_HEARTH", unlessZero},
    {2, bit(5), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_HEARTH_V2", unlessZero},
    {2, bit(4), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_BUFFERED_VIDCAST", unlessZero},
    {2, bit(3), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_SECURE_JIGSET", unlessZero},
    {2, bit(2), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_KITMARK_HARDWARE_AUTH", unlessZero},
    {2, bit(1), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_SOFTWARE_TOKEN_AUTH", unlessZero},
    {2, bit(0), "MORVANE_DEVICE_IE_FEATURE_SUPPORTS_SOFTWARE_CERT_AUTH", unlessZero},
};
constexpr Field deviceOUI[] = {{0, data(3), "MORVANE_DEVICE_IE_OUI"}};
constexpr Field deviceDWDS[] = {{0, i8, "MORVANE_DEVICE_IE_DWDS_ROLE"}, {1, i8, "MORVANE_DEVICE_IE_DWDS_FLAGS"}};
constexpr Field deviceBluetoothAddress[] = {{0, data(6), "MORVANE_DEVICE_IE_BLUETOOTH_MAC"}};
constexpr Field deviceID[] = {{0, data(6), "MORVANE_DEVICE_IE_DEVICE_ID"}};
// No row has a version key, since readDevice reads these with tlv::elements, whose header has no
// version. For the rows with fields of fixed size, the minimum is where the last field ends, such
// as 2 for the two DWDS bytes.
constexpr AttributeLayout deviceAttributes[] = {
    {.type = 0, .shortest = 1, .dataKey = "MORVANE_DEVICE_IE_FEATURE_FLAGS", .fields = deviceFeatures},
    {.type = 1, .shortest = 1, .textKey = "MORVANE_DEVICE_IE_FRIENDLY_NAME"},
    {.type = 2, .shortest = 1, .textKey = "MORVANE_DEVICE_IE_MANUFACTURER_NAME"},
    {.type = 3, .shortest = 1, .textKey = "MORVANE_DEVICE_IE_MODEL_NAME"},
    {.type = 4, .shortest = 3, .fields = deviceOUI},
    {.type = 5, .shortest = 2, .fields = deviceDWDS},
    {.type = 6, .shortest = 6, .fields = deviceBluetoothAddress},
    {.type = 7, .shortest = 6, .fields = deviceID},
};

std::int32_t readBaseStation(ByteView body, Dictionary& into) {
  constexpr std::int8_t knownVersion = 1;
  const auto version = static_cast<std::int8_t>(body[3]);
  into.set("MORVANE_IE_VERSION", version);
  // The flag positions hold only for version 1; for any other, the version is all that is stored.
  // As the flag word is big-endian, its low 8 bits are in byte 6 and the next bit is bit 0 of byte
  // 5.
  if (version == knownVersion) readFields(body, baseStationFields, into);
  return 0;
}

std::int32_t readDevice(ByteView body, Dictionary& into) {
  // The attribute list starts right after the OUI and type, so the prefix has to be cut off before
  // the bytes can be walked as items.
  return readAttributes({body.subspan(deviceElement.prefixSize), tlv::elements}, deviceAttributes, kM11UnknownErr,
                        into);
}

std::int32_t readSES(ByteView body, Dictionary& into) {
  constexpr std::int32_t knownVersion = 16;
  static constexpr Field flags[] = {{8, bit(0), "IE_KEY_SES_RWO"}, {8, bit(1), "IE_KEY_SES_WDS_RWO"}};
  // Kept as a 32-bit number, unlike the 8-bit version of readBaseStation, so the two entries
  // differ in type for whoever reads them.
  const std::int32_t version = body[7];
  into.set("IE_KEY_SES_VERSION", version);
  // As in readBaseStation, an unknown version is reported but its flags are not interpreted.
  if (version == knownVersion) readFields(body, flags, into);
  return 0;
}

// Says what a second matching element does to the entries of the first: addsUp collects them all
// in one dictionary, replaces starts afresh so that the last element alone counts.
enum class Repetition { addsUp, replaces };

// Goes through every matching element in the blob, reads each one's subelements into a dictionary,
// and stores that under `key` once the walk is over.
std::int32_t parseSubelements(const ElementKind& kind, std::span<const AttributeLayout> table, Repetition repetition,
                              const char* key, ByteView blob, Dictionary& result) {
  std::optional<Dictionary> entries;
  TLVReader elements{blob, tlv::elements};
  while (const auto element = kind.findNext(elements)) {
    // The first match creates the dictionary in either mode. Under `replaces`, emplace also
    // discards what an earlier element gave.
    if (!entries || repetition == Repetition::replaces) entries.emplace();
    const TLVReader subelements{kind.contentOf(*element), tlv::makerSubelements};
    // An error returns before anything is stored, so entries from earlier, well-formed elements
    // are lost too.
    if (const auto status = readAttributes(subelements, table, kM11UnknownErr, *entries)) return status;
  }
  // Without a matching element the key stays absent. A match that yields no entries still stores
  // an empty dictionary, which tells the caller that the element was there.
  if (entries) result.set(key, *std::move(entries));
  return 0;
}

/// A malformed list is left out, and does not make the parser fail.
std::int32_t addJoinedList(ByteView contents, Value (*read)(ByteView), const char* key, Dictionary& result) {
  // Nothing to read means that the element is missing or has no contents; neither is an error.
  if (contents.empty()) return 0;
  if (auto list = read(contents); !list.isNull()) result.add(key, std::move(list));
  return 0;
}

}  // namespace

std::int32_t parseBaseStation(ByteView blob, Dictionary& result) {
  // The table is empty because the fields depend on the version, which readBaseStation has to
  // check first.
  return ElementLayout{baseStationElement, "MORVANE_IE", {}, readBaseStation}.parse(blob, result);
}

std::int32_t parsePhone(ByteView blob, Dictionary& result) {
  // Subelements may be spread over several elements, and all of them end up in one dictionary.
  return parseSubelements(phoneElement, phoneSubelements, Repetition::addsUp, "HANDWARE_IE", blob, result);
}

std::int32_t parseSharingAccessPoint(ByteView blob, Dictionary& result) {
  return parseSubelements(sharingAccessPointElement, sharingSubelements, Repetition::replaces, "MORVANE_GABLE_IE", blob,
                          result);
}

std::int32_t parseDevice(ByteView blob, Dictionary& result) {
  return ElementLayout{deviceElement, "MORVANE_DEVICE_IE", {}, readDevice}.parse(blob, result);
}

std::int32_t parseP2P(ByteView blob, Dictionary& result) {
  // A P2P attribute list may be split over several elements, and an attribute may straddle two of
  // them, so the contents are joined before they are read.
  return addJoinedList(p2pElement.joinedContents(blob), readP2PAttributes, "P2P_IE", result);
}

std::int32_t parseMakerP2P(ByteView blob, Dictionary& result) {
  return addJoinedList(makerP2PElement.joinedContents(blob), readMakerSubtypes, "MORVANE_P2P_IE", result);
}

std::int32_t parseSES(ByteView blob, Dictionary& result) {
  return ElementLayout{sesElement, "SES_IE", {}, readSES}.parse(blob, result);
}

std::int32_t parseLookout(ByteView blob, Dictionary& result) {
  // Both states are single bits of the byte that follows the OUI and type.
  static constexpr Field table[] = {{4, bit(6), "FT_STATE"}, {4, bit(5), "FASTLANE_STATE"}};
  constexpr ElementLayout layout{lookoutElement, "FAST_ENTERPRISE_NETWORK", table, nullptr,
                                 ElementLayout::Walk::strict};
  return layout.parse(blob, result);
}

}  // namespace wlanctl
