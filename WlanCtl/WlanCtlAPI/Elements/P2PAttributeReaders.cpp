/*
 * Turns the attribute lists of the P2P element and of the maker's own peer-to-peer element into
 * dictionaries. For each item, the two public functions look up a `Layout` by type, which reads
 * the body either as a fixed `Kind` or through a reader function. A null value means that the body
 * was malformed. The two lists treat this differently: one bad P2P attribute discards the whole
 * result, while a bad maker entry is left out and the rest is kept.
 */
#include "WlanCtl/WlanCtlAPI/Elements/P2PAttributeReaders.h"

#include "WlanCtl/WlanCtlAPI/Elements/Items.h"
#include "WlanCtl/WlanCtlAPI/Elements/P2PAttribute.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

namespace wlanctl {
namespace {

using namespace fields;

constexpr std::uint32_t addressSize = sizeof(MACAddress);
// The same bytes are stored twice, as a text and as raw data.
constexpr Field addressFields[] = {{0, mac, "P2P_ADDR_STR"}, {0, data(addressSize), "P2P_ADDR_BYTES"}};
constexpr Kind address = nested(addressSize, addressFields);

constexpr Field p2pDeviceTypeFields[] = {
    {0, bigEndian16, "P2P_DEV_TYPE_CAT_ID"},
    {2, data(4), "P2P_DEV_TYPE_OUI"},
    {6, bigEndian16, "P2P_DEV_TYPE_SUB_CAT_ID"},
};
constexpr Kind p2pDeviceType = nested(8, p2pDeviceTypeFields);

// The two bytes count units of 10 ms, so a stored 100 becomes 1000. Both must be present, and
// further bytes are ignored.
Value readTimeouts(RecordReader body) {
  constexpr std::int32_t millisecondsPerUnit = 10;
  if (body.size() < 2) return {};
  return Dictionary{{"P2P_GO_CFG_TO", body.at<std::uint8_t>(0) * millisecondsPerUnit},
                    {"P2P_CLI_CFG_TO", body.at<std::uint8_t>(1) * millisecondsPerUnit}};
}

// The operating class stands where a TLV has its type, and the channel numbers are its value. The
// class is stored as a signed byte, so 115 stays 115 but 131 becomes -125. An entry without
// channels is refused, which makes the whole list null.
Value readChannelEntry(const TLV& entry) {
  if (entry.value.empty()) return {};
  return Dictionary{{"P2P_CHAN_ENTRY_REG_CLASS", static_cast<std::int8_t>(entry.type)},
                    {"P2P_CHAN_ENTRY_CHAN_ARRAY", readValue(entry.value, 0, i8.toTheEnd())}};
}

// Three country bytes come first, then entries of class, count and channels. For example, 81, 3,
// 1, 6, 11 is class 81 with channels 1, 6 and 11. One or two bytes left at the end count as
// padding.
Value readChannelList(RecordReader body) {
  constexpr std::size_t countrySize = 3, shortestEntry = 3;
  constexpr TLVFormat classAndChannels{.typeSize = 1, .lengthSize = 1};
  TLVReader entries{body.bytes(countrySize), classAndChannels, shortestEntry};
  // A list without a single complete entry is malformed, not empty.
  if (!entries.peek()) return {};
  const auto country = utf8Text(body.bytes(0, countrySize));
  const auto list = readItems(entries, readChannelEntry);
  // `readItems` takes the reader by reference and stops quietly at a truncated entry, so the
  // overrun can be tested here after the walk.
  if (country.isNull() || list.isNull() || entries.hasOverrun()) return {};
  return Dictionary{{"P2P_CHAN_LIST_CC", country}, {"P2P_CHAN_LIST_ARRAY", list}};
}

Value readNoticeOfAbsence(RecordReader body) {
  // The second byte is split: 0x8A gives a CTW of 10 with power save enabled.
  static constexpr Field noticeFields[] = {
      {0, i8, "P2P_NOA_INDEX"}, {1, bits(0, 7, i8), "P2P_NOA_CTW"}, {1, bit(7), "P2P_NOA_OPP_PS_ENABLED"}};
  static constexpr Field descriptorFields[] = {{0, i8, "P2P_NOA_COUNT_TYPE"},
                                               {1, i32, "P2P_NOA_DURATION"},
                                               {5, i32, "P2P_NOA_INTERVAL"},
                                               {9, i32, "P2P_NOA_START_TIME"}};
  constexpr auto descriptor = nested(13, descriptorFields);
  constexpr std::size_t descriptorsOffset = 2;

  const auto descriptors = body.bytes(descriptorsOffset);
  // The descriptors must fill the rest exactly. A body of 28 bytes holds two of 13 bytes after the
  // first 2, but one of 20 bytes leaves 18 and is refused. The size needs its own test, because a
  // body that is too short has no descriptors and would pass the remainder test.
  if (body.size() < descriptorsOffset || descriptors.size() % descriptor.size != 0) return {};
  auto notice = readFields(body, noticeFields);
  if (!descriptors.empty()) notice.set("P2P_NOA_DESC_ARRAY", readValue(descriptors, 0, descriptor.toTheEnd()));
  return notice;
}

/// A device and a group's client have the same form: fixed fields, counted secondary types, and a WPS name.
struct DeviceLayout {
  Fields fixed;
  // The count byte lies right after the fixed fields, and the secondary types follow it.
  std::uint32_t countOffset;
  const char* secondaryTypesKey;
  const char* nameKey;

  /// Advances `bytes` past the name.
  Value read(ByteView& bytes) const {
    const RecordReader body{bytes};
    const auto count = body.at<std::uint8_t>(countOffset);
    const auto typesOffset = countOffset + sizeof count;
    // With a device info count of 2, the types start at 17 and the name at 17 + 2 * 8 = 33.
    // Because the name comes last, finding it whole shows that everything before it fits, so the
    // other fields are read only after this step.
    TLVReader tail{body.bytes(typesOffset + count * p2pDeviceType.size), tlv::wpsAttributes};
    const auto attribute = tail.next();
    auto name = attribute ? utf8Text(attribute->value) : Value{};
    if (name.isNull()) return {};

    auto device = readFields(body, fixed);
    if (count != 0) device.set(secondaryTypesKey, readValue(body, typesOffset, p2pDeviceType.times(count)));
    device.set(nameKey, std::move(name));
    // `bytes` moves only on success. `readGroupClient` uses what is left to detect surplus bytes.
    bytes = tail.rest();
    return device;
  }
};

constexpr Field deviceInfoFields[] = {
    {0, address, "P2P_DEV_INFO_ADDR"},
    {6, bigEndian16, "P2P_DEV_INFO_CFG_METHODS"},
    {8, p2pDeviceType, "P2P_DEV_INFO_PRIMARY_DEV_TYPE"},
};
// The fixed fields take 6 + 2 + 8 = 16 bytes, which puts the count at offset 16. This number must
// follow any change to the field table.
constexpr DeviceLayout deviceInfo{deviceInfoFields, 16, "P2P_DEV_INFO_SEC_DEV_TYPE_ARRAY", "P2P_DEV_INFO_NAME"};

constexpr Field clientFields[] = {
    {0, address, "P2P_CLI_DESC_DEV_ADDR"},
    {6, address, "P2P_CLI_DESC_IF_ADDR"},
    {12, i8, "P2P_CLI_DESC_CAPS"},
    {13, bigEndian16, "P2P_CLI_DESC_CFG_METHODS"},
    {15, p2pDeviceType, "P2P_CLI_DESC_PRIMARY_DEV_TYPE"},
};
constexpr DeviceLayout groupClient{clientFields, 23, "P2P_CLI_DESC_SEC_DEV_TYPE_ARRAY", "P2P_CLI_DESC_NAME"};

Value readDeviceInfo(RecordReader body) {
  // `read` advances its argument, so it gets a local view. Bytes after the name are ignored here.
  auto bytes = body.bytes();
  return deviceInfo.read(bytes);
}

Value readGroupClient(const TLV& descriptor) {
  auto bytes = descriptor.value;
  auto client = groupClient.read(bytes);
  // A client must fill its descriptor exactly, unlike a device info body.
  return bytes.empty() ? std::move(client) : Value{};
}

Value readGroupInfo(RecordReader body) {
  constexpr std::size_t longestIgnoredTail = 25;
  // A tail of up to 25 bytes is ignored, since it is too short for a client: the fixed fields, the
  // count and the header of the name take 23 + 1 + 4 = 28. A longer truncated tail counts as an
  // overrun.
  TLVReader descriptors{body.bytes(), tlv::shortItems, longestIgnoredTail + 1};
  const auto clients = readItems(descriptors, readGroupClient);
  if (clients.isNull() || descriptors.hasOverrun()) return {};
  // A group without clients is valid and gives an empty dictionary, because null would discard the
  // whole element.
  return clients.get<Array>()->empty() ? Dictionary{} : Dictionary{{"P2P_GROUP_INFO_DESC_ARRAY", clients}};
}

Value readGroupID(RecordReader body) {
  // Bytes longer than this are not treated as an SSID at all.
  constexpr std::size_t longestRefusedSSID = 254;
  if (body.size() < addressSize) return {};
  Dictionary group{{"P2P_GROUP_ID_ADDR", readValue(body, 0, address)}};
  const auto name = body.bytes(addressSize);
  // This test must come before the next one. Names that are absent or longer than 254 bytes leave
  // a group with just its address, while those between `longestSSID` and that limit are refused.
  if (name.empty() || name.size() > longestRefusedSSID) return group;
  if (name.size() > longestSSID) return {};
  group.set("P2P_GROUP_ID_SSID", Dictionary{{"P2P_SSID_STR", ssidText(name)}, {"P2P_SSID_BYTES", name}});
  return group;
}

Value readInterface(RecordReader body) {
  constexpr std::uint32_t countOffset = 6, listOffset = 7;
  static constexpr Field interfaceFields[] = {
      {0, address, "P2P_INTERFACE_DEV_ADDR"},
      {listOffset, address.toTheEnd().countedAt(countOffset, 1), "P2P_INTERFACE_ADDR_ARRAY", unlessZero},
  };
  // The announced addresses must all be there. A count of 2 needs 7 + 2 * 6 = 19 bytes.
  if (!body.holds(listOffset, body.at<std::uint8_t>(countOffset) * addressSize)) return {};
  return readFields(body, interfaceFields);
}

Value readOperatingChannel(RecordReader body) {
  static constexpr Field channelFields[] = {
      {0, data(3), "P2P_CC_STR_BYTES"}, {3, i8, "P2P_OP_CLASS"}, {4, i8, "P2P_CHAN_NUM"}};
  constexpr std::size_t countryLetters = 2;
  // Just the two letters have to be valid text. The third country byte appears in the raw data
  // alone.
  auto country = utf8Text(body.bytes(0, countryLetters));
  if (country.isNull() || !fitsRecord(channelFields, body.size())) return {};
  auto channel = readFields(body, channelFields);
  channel.set("P2P_CC_STR", std::move(country));
  return channel;
}

/// Describes one kind of attribute. It is read as a value of `kind` unless it has a reader.
template <class Type>
struct Layout {
  Type type;
  const char* key;
  Kind kind{};
  Value (*reader)(RecordReader body) = nullptr;

  /// Returns null if the body is malformed or too short.
  Value read(ByteView body) const { return reader != nullptr ? reader(body) : readValue(body, 0, kind); }
};

/// Returns null for a type that is not in the table.
template <class Type, std::size_t count>
const Layout<Type>* layoutOf(const TLV& item, const Layout<Type> (&table)[count]) {
  // The enums have a fixed underlying type, so casting an unlisted number is well defined and
  // simply finds no row.
  const auto* found = std::ranges::find(table, static_cast<Type>(item.type), &Layout<Type>::type);
  return found != std::end(table) ? found : nullptr;
}

constexpr Field capabilityFields[] = {{0, i8, "P2P_DEV_CAP"}, {1, i8, "P2P_GRP_CAP"}};
// A byte of 0x1D gives a tie breaker of 1 and an intent of 14. The inner `P2P_GO_INTENT` is this
// number, while the same key one level up names the dictionary.
constexpr Field intentFields[] = {{0, bit(0), "P2P_GO_INTENT_TIE_BREAKER"}, {0, bits(1, 7, i8), "P2P_GO_INTENT"}};
constexpr Field listenChannelFields[] = {{0, i8, "P2P_CHAN_REG_CLASS"}, {1, i8, "P2P_CHAN_NUM"}};
constexpr Field listenTimingFields[] = {{0, i16, "P2P_LISTEN_TIME_PERIOD"}, {2, i16, "P2P_LISTEN_TIME_INTERVAL"}};

constexpr Layout<P2PAttribute> attributeLayouts[] = {
    {P2PAttribute::status, "P2P_STATUS", i8},
    {P2PAttribute::minorReason, "P2P_MINOR_REASON", i8},
    {P2PAttribute::capability, "P2P_CAP", nested(2, capabilityFields)},
    {P2PAttribute::deviceID, "P2P_DEV_ID", address},
    {P2PAttribute::groupOwnerIntent, "P2P_GO_INTENT", nested(1, intentFields)},
    {P2PAttribute::configurationTimeout, "P2P_CFG_TO", {}, readTimeouts},
    {P2PAttribute::listenChannel, "P2P_CHANNEL", nested(2, listenChannelFields)},
    {P2PAttribute::groupBSSID, "P2P_GRP_BSSID", address},
    {P2PAttribute::extendedListenTiming, "P2P_EXT_LISTEN_TIME", nested(4, listenTimingFields)},
    {P2PAttribute::intendedInterfaceAddress, "P2P_IF_ADDR", address},
    {P2PAttribute::manageability, "P2P_MANAGEABILITY", i8},
    {P2PAttribute::channelList, "P2P_CHAN_LIST", {}, readChannelList},
    {P2PAttribute::noticeOfAbsence, "P2P_NOA", {}, readNoticeOfAbsence},
    {P2PAttribute::deviceInfo, "P2P_DEV_INFO", {}, readDeviceInfo},
    {P2PAttribute::groupInfo, "P2P_GROUP_INFO", {}, readGroupInfo},
    {P2PAttribute::groupID, "P2P_GROUP_ID", {}, readGroupID},
    {P2PAttribute::interface, "P2P_INTERFACE", {}, readInterface},
    {P2PAttribute::operatingChannel, "P2P_OPERATING_CHANNEL", {}, readOperatingChannel},
    {P2PAttribute::invitationFlags, "P2P_INVITATION_FLAGS", i8},
};

constexpr Field makerCapabilityFields[] = {
    {0, i8, "P2P_CAPS_BYTE_1"}, {1, i8, "P2P_CAPS_BYTE_2"}, {2, i8, "P2P_CAPS_BYTE_3"}};
// The block of 32 bytes and the 2-byte indicator make up the 34 that `subtypeLayouts` gives as the
// size.
constexpr Field serviceDiscoveryFields[] = {
    {0, data(serviceDiscoveryBlockSize), "P2P_SERVICE_DISC_SSTH"},
    {serviceDiscoveryBlockSize, bigEndian16, "P2P_SERVICE_DISC_UPDATE_INDICATOR"},
};
constexpr Field bluetoothFields[] = {
    {0, i8, "P2P_BT_CAPS_BYTE_1"}, {1, i8, "P2P_BT_CAPS_BYTE_2"}, {2, i8, "P2P_BT_CAPS_BYTE_3"}};

// Unlike the P2P addresses, `P2P_DEV_ADDR` is stored as plain bytes, not as a dictionary with a
// text.
constexpr Layout<MakerSubtype> subtypeLayouts[] = {
    {MakerSubtype::capabilities, "P2P_CAPS", nested(3, makerCapabilityFields)},
    {MakerSubtype::serviceDiscovery, "P2P_SERVICE_DISC", nested(34, serviceDiscoveryFields)},
    {MakerSubtype::bluetoothCapabilities, "P2P_BT_CAPS", nested(3, bluetoothFields)},
    {MakerSubtype::deviceAddress, "P2P_DEV_ADDR", data(addressSize)},
    {MakerSubtype::noticeOfAbsence, "P2P_NOA", {}, readNoticeOfAbsence},
};

}  // namespace

Value readP2PAttributes(ByteView bytes) {
  // An empty list gives null here, whereas `readMakerSubtypes` gives an empty dictionary.
  if (bytes.empty()) return {};
  Dictionary result;
  TLVReader attributes{bytes, tlv::p2pAttributes};
  for (const auto& attribute : attributes) {
    const auto* layout = layoutOf(attribute, attributeLayouts);
    if (layout == nullptr) continue;
    auto value = layout->read(attribute.value);
    if (value.isNull()) return {};
    // If an attribute is repeated, the first one counts up to type 16, and the last one for the
    // operating channel (17) and the invitation flags (18). A repeat that is dropped has already
    // been read, so it must still be well formed.
    const bool lastCounts = layout->type >= P2PAttribute::operatingChannel;
    if (lastCounts || !result.contains(layout->key)) result.set(layout->key, std::move(value));
  }
  // No padding is tolerated: any bytes left after the last attribute make the result null.
  return attributes.isAtEnd() ? Value{std::move(result)} : Value{};
}

Value readMakerSubtypes(ByteView bytes) {
  Dictionary result;
  // A tail no longer than an entry's header counts as padding, so it is not reported as an
  // overrun.
  TLVReader entries{bytes, tlv::makerSubelements, tlv::makerSubelements.headerSize() + 1};
  for (const auto& entry : entries) {
    const auto* layout = layoutOf(entry, subtypeLayouts);
    auto value = layout != nullptr ? layout->read(entry.value) : Value{};
    // A value that is not null implies that a layout was found, so `layout` may be dereferenced. A
    // later entry of the same subtype replaces the earlier one.
    if (!value.isNull()) result.set(layout->key, std::move(value));
  }
  return entries.hasOverrun() ? Value{} : Value{std::move(result)};
}

}  // namespace wlanctl
