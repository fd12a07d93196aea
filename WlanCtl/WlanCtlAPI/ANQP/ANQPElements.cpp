#include "WlanCtl/WlanCtlAPI/ANQP/ANQPElements.h"

#include "WlanCtl/WlanCtlAPI/Elements/Building.h"
#include "WlanCtl/WlanCtlAPI/Elements/Items.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

namespace wlanctl::anqp {
namespace {

using namespace fields;

/// The entries that one element adds to the result. A malformed element adds none.
using Entries = Dictionary;

enum class HotspotSubtype : std::uint8_t { queryList = 1, capabilityList, operatorName, wanMetrics, connections };

/// In an element, the subtype and a reserved byte follow this prefix.
ByteString hotspotPrefix() { return joined(platform::wifiAllianceOUI, hotspotType); }
constexpr std::size_t hotspotHeaderSize = 6;
constexpr std::size_t shortestHotspotElement = 10;

Entries entry(const char* key, Value value) { return value.isNull() ? Entries{} : Entries{{key, std::move(value)}}; }

Value textOf(ByteView bytes) {
  constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
  return utf8Text(platform::asText(bytes).starts_with(byteOrderMark) ? bytes.subspan(byteOrderMark.size()) : bytes);
}

Value domainNameOf(ByteView bytes, std::string_view origin) {
  auto name = textOf(bytes);
  if (name.isNull()) logger.logError("{}: error creating domainNameStr", origin);
  return name;
}

/// Reads all complete duples of language code and name.
Value namesOf(TLVReader& duples, const char* nameKey) {
  constexpr std::size_t codeSize = 3;
  return readItems(duples, [&](const TLV& duple) -> Value {
    if (duple.value.size() < codeSize) return {};
    const auto language = textOf(duple.value.first(codeSize));
    const auto name = textOf(duple.value.subspan(codeSize));
    if (language.isNull() || name.isNull()) return {};
    return Dictionary{{"ANQP_LANG_CODE", language}, {nameKey, name}};
  });
}

Entries readVenue(RecordReader data) {
  static constexpr Field venueFields[] = {{0, i8, "ANQP_VENUE_GROUP"}, {1, i8, "ANQP_VENUE_TYPE"}};
  constexpr std::size_t namesOffset = 2;
  if (data.size() < namesOffset) return {};
  auto venue = readFields(data, venueFields);
  if (TLVReader duples{data.bytes(namesOffset), tlv::shortItems}; !duples.isAtEnd()) {
    auto names = namesOf(duples, "ANQP_VENUE_OPERATOR_NAME");
    if (names.isNull() || !duples.isAtEnd()) return {};
    venue.set("ANQP_VENUE_NAMES", std::move(names));
  }
  return entry("ANQP_VENUE_NAME_INFO", std::move(venue));
}

Value authenticationTypeOf(const TLV& unit) {
  Dictionary type{{"ANQP_NET_AUTH_TYPE_INDICATOR", static_cast<std::int8_t>(unit.type)}};
  if (unit.value.empty()) return type;
  auto url = textOf(unit.value);
  if (url.isNull()) return {};
  type.set("ANQP_NET_AUTH_TYPE_REDIRECT_URL", std::move(url));
  return type;
}

Entries readAuthenticationTypes(ByteView data) {
  constexpr TLVFormat indicatorAndURL{.typeSize = 1, .lengthSize = 2};
  return entry("ANQP_NET_AUTH_TYPE", readAllItems({data, indicatorAndURL}, authenticationTypeOf));
}

/// An OpenRoaming identifier holds its policy in the byte after its prefix.
Entries readOpenRoamingPolicies(ByteView identifiers) {
  using Prefix = std::array<std::uint8_t, 3>;
  constexpr Prefix settlementFree{0x5A, 0x03, 0xBA}, settled{0xBA, 0xA2, 0xD0};
  constexpr int lastIdentityType = 10;

  Array types, identityTypes, permanentIDs, qualities;
  for (const auto& item : TLVReader{identifiers, tlv::shortItems}) {
    const RecordReader identifier{item.value};
    const auto prefix = identifier.at<Prefix>(0);
    if (identifier.size() <= prefix.size() || (prefix != settlementFree && prefix != settled)) continue;
    const auto policy = identifier.at<std::uint8_t>(prefix.size());
    types.emplace_back(std::int8_t{prefix == settlementFree});
    identityTypes.emplace_back(static_cast<std::int8_t>(std::min(policy & 0x0F, lastIdentityType)));
    permanentIDs.emplace_back(static_cast<std::int8_t>(policy >> 4 & 1));
    qualities.emplace_back(static_cast<std::int8_t>(policy >> 5 & 3));
  }
  return {{"ANQP_OPENROAMING_RCOI_TYPE", types},
          {"ANQP_OPENROAMING_RCOI_ID_TYPE", identityTypes},
          {"ANQP_OPENROAMING_RCOI_PID", permanentIDs},
          {"ANQP_OPENROAMING_RCOI_QOS", qualities}};
}

Entries readRoamingConsortium(ByteView data, Detail detail) {
  constexpr std::size_t longestListed = 5;
  Array texts;
  TLVReader identifiers{data, tlv::shortItems};
  for (const auto& identifier : identifiers) {
    const auto bytes = identifier.value;
    if (!bytes.empty() && bytes.size() <= longestListed) texts.emplace_back(platform::hexString(bytes));
  }
  if (!identifiers.isAtEnd()) return {};
  auto entries = detail == Detail::full ? readOpenRoamingPolicies(data) : Entries{};
  entries.set("ANQP_ROAMING_CONSORTIUM_OI_LIST", std::move(texts));
  return entries;
}

Entries readIPAddressTypes(ByteView data) {
  static constexpr Field typeFields[] = {{0, bits(2, 6), "IP_TYPE_AVAILABILITY_IPV4"},
                                         {0, bits(0, 2), "IP_TYPE_AVAILABILITY_IPV6"}};
  return data.size() == 1 ? entry("IEEE_IP_ADDR_TYPE_AVAILABILITY_ELMT", readFields(data, typeFields)) : Entries{};
}

/// The EAP methods that follow the realm's name are not reported.
Value realmOf(ByteView realmData) {
  constexpr TLVFormat encodingAndName{.typeSize = 1, .lengthSize = 1};
  const auto realm = TLVReader{realmData, encodingAndName}.next();
  const auto name = realm ? domainNameOf(realm->value, "_parseAnqpRealmList") : Value{};
  if (name.isNull()) return {};
  return Dictionary{{"ANQP_NAI_REALM_ENCODING_TYPE", static_cast<std::int8_t>(realm->type)},
                    {"ANQP_NAI_REALM_NAME", name}};
}

Entries readRealms(RecordReader data) {
  const auto count = platform::loadPrefix<std::uint16_t>(data.bytes());
  if (!count) return {};
  Array realms;
  for (TLVReader items{data.bytes(sizeof *count), tlv::longItems}; realms.size() < *count;) {
    const auto item = items.next();
    realms.push_back(item ? realmOf(item->value) : Value{});
    if (realms.back().isNull()) return {};
  }
  return entry("ANQP_NAI_REALM_LIST", std::move(realms));
}

/// Formats the country and network code of a public land mobile network (PLMN), coded as in 3GPP TS 24.008. A two-digit
/// network code gets its filler digit in front.
std::string plmnText(ByteView plmn) {
  constexpr int filler = 0xF;
  const auto digit = [&](std::size_t index) { return plmn[index / 2] >> index % 2 * 4 & 0xF; };
  const auto country = fmt::format("{:X}{:X}{:X}", digit(0), digit(1), digit(2));
  const auto network = fmt::format("{:X}{:X}", digit(4), digit(5));
  return digit(3) == filler ? fmt::format("{}F{}", country, network)
                            : fmt::format("{}{}{:X}", country, network, digit(3));
}

Entries readCellularNetworks(RecordReader data, Detail detail) {
  constexpr std::size_t countOffset = 4, listOffset = 5, plmnSize = 3;
  const auto count = data.at<std::uint8_t>(countOffset);
  if (!data.holds(listOffset, count * plmnSize) || (count == 0 && detail == Detail::basic)) return {};
  Array networks;
  for (const auto plmn : data.entries(listOffset, plmnSize, count, count)) {
    networks.emplace_back(plmnText(plmn.bytes()));
  }
  return entry("ANQP_CELL_NETWORK_INFO", std::move(networks));
}

Entries readDomainNames(ByteView data) {
  const auto nameOf = [](const TLV& name) { return domainNameOf(name.value, "_parseDomainNameList"); };
  return entry("ANQP_DOMAIN_NAME_LIST", readAllItems({data, tlv::shortItems}, nameOf));
}

Entries readWANMetrics(ByteView payload) {
  constexpr std::size_t size = 13;
  static constexpr Field metrics[] = {
      {0, bits(0, 2), "LINK_STATUS"},
      {0, bit(2), "SYMMETRIC_LINK"},
      {0, bit(3), "AT_CAPACITY"},
      {1, i32, "DOWNLINK_SPEED"},
      {5, i32, "UPLINK_SPEED"},
      {9, i8, "DOWNLINK_LOAD"},
      {11, i16, "LOAD_MEASUREMENT_DURATION"},
  };
  return payload.size() == size ? entry("HS_WAN_METRICS_ELMT", readFields(payload, metrics)) : Entries{};
}

Entries readConnectionCapability(ByteView payload) {
  constexpr std::size_t tupleSize = 4;
  static constexpr Field tuple[] = {{0, i8, "IP_PROTOCOL"}, {1, i16, "PORT_NUMBER"}, {3, i8, "PROTO_PORT_STATUS"}};
  static constexpr Field list[] = {{0, nested(tupleSize, tuple).toTheEnd(), "CONNECTION_CAP_LIST"}};
  return payload.size() % tupleSize == 0 ? entry("HS_CONNECTION_CAP_ELMT", readFields(payload, list)) : Entries{};
}

Entries readVendorSpecific(RecordReader data, Detail detail) {
  const auto prefix = hotspotPrefix();
  if (data.size() < shortestHotspotElement || !std::ranges::equal(data.bytes(0, prefix.size()), prefix)) return {};
  const auto subtype = data.at<HotspotSubtype>(prefix.size());
  const auto payload = data.bytes(hotspotHeaderSize);

  if (subtype == HotspotSubtype::operatorName) {
    TLVReader duples{payload, tlv::shortItems};
    return entry("ANQP_OPERATOR_NAMES_LIST", namesOf(duples, "ANQP_OPERATOR_NAME"));
  }
  if (detail == Detail::full) {
    if (subtype == HotspotSubtype::capabilityList) {
      return entry("HS_CAP_LIST_ELMT", readValue(payload, 0, i8.toTheEnd()));
    }
    if (subtype == HotspotSubtype::wanMetrics) return readWANMetrics(payload);
    if (subtype == HotspotSubtype::connections) return readConnectionCapability(payload);
  }
  logger.logError("_parseVendorSpecific: HS20 subtype {} is not implemented yet", rawValue(subtype));
  return {};
}

Entries readElement(const TLV& element, Detail detail) {
  const auto data = element.value;
  switch (element.type) {
    case capabilityList:
      return entry("ANQP_CAPABILITY_LIST", readValue(data, 0, i16.toTheEnd()));
    case venueName:
      return readVenue(data);
    case networkAuthenticationType:
      return readAuthenticationTypes(data);
    case roamingConsortium:
      return readRoamingConsortium(data, detail);
    case ipAddressTypeAvailability:
      return detail == Detail::full ? readIPAddressTypes(data) : Entries{};
    case naiRealm:
      return readRealms(data);
    case cellularNetwork:
      return readCellularNetworks(data, detail);
    case domainName:
      return readDomainNames(data);
    case vendorSpecific:
      return readVendorSpecific(data, detail);
    default:
      return {};
  }
}

}  // namespace

ByteString queryListElement(std::span<const std::uint16_t> infoIDs) {
  ByteString list;
  for (const auto id : infoIDs) platform::append(list, littleEndian(id));
  return item(tlv::anqpElements, queryList, list);
}

ByteString hotspotQueryListElement(ByteView subtypes) {
  constexpr std::uint8_t reserved = 0;
  return item(tlv::anqpElements, vendorSpecific,
              joined(hotspotPrefix(), HotspotSubtype::queryList, reserved, subtypes));
}

bool readElements(ByteView list, Detail detail, Dictionary& into) {
  TLVReader elements{list, tlv::anqpElements};
  for (const auto& element : elements) {
    for (const auto& [key, value] : readElement(element, detail)) into.set(key, value);
  }
  return elements.isAtEnd();
}

}  // namespace wlanctl::anqp
