#include "WlanCtl/Morvane80211RawRequests.h"
#include "WlanCtl/WlanCtlAPI/Fields/FennelFields.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "WlanCtl/WlanCtlAPI/Fields/SettingFields.h"
#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"
#include "platform/drvbus/AssociationRecords.h"
#include "platform/drvbus/FennelRecords.h"
#include "platform/text/Unicode.h"

// This file holds the rules for requests whose record, if they have one, is little more than the caller's values in a
// row.
namespace wlanctl {
namespace {

using namespace fields;
using namespace setFlags;

using InterfaceCreation = drvbus::morvane80211_virt_if_create_data;
using InterfaceDeletion = drvbus::morvane80211_virt_if_delete_data;
using CountryCode = drvbus::morvane80211_country_code_data;

constexpr Field interfaceCreateFields[] = {{MEMBER(InterfaceCreation, mac), "VIRT_IF_MAC"},
                                           {MEMBER(InterfaceCreation, role), "VIRT_IF_ROLE"}};
constexpr Field interfaceDeleteFields[] = {{MEMBER(InterfaceDeletion, name), "VIRT_IF_NAME"}};
constexpr Field usbHostFields[] = {
    {4, i32, "USB_HOST_NOTIFICATION_SEQUENCE_NUM"},
    {8, i32, "USB_HOST_NOTIFICATION_USB_CHANGE"},
    {12, i32, "USB_HOST_NOTIFICATION_USB_PRESENCE"},
};
constexpr Field desensedBandFields[] = {
    {4, bit(0), "DESENSE_2_4GHZ_ENABLE", numberAsBoolean},
    {4, bit(1), "DESENSE_5GHZ_ENABLE", numberAsBoolean},
};
constexpr Field softAPSwitchFields[] = {{0, i8, "HostApEnabled", mayBeAbsent | lenient}};

constexpr Field wordOrZeroFields[] = {{8, wordListFields[0].kind, wholeValue, lenient}};
constexpr RecordLayout wordsOrZeros{wordList.length, wordOrZeroFields};
constexpr Field restrictedChannels[] = {{4, i16.times(63).countedAt(132), wholeValue}};

std::int32_t fillWord(SetCall& call) {
  call.word = call.integer();
  return 0;
}

/// The caller's memory is sent without a copy, because the driver may answer in it.
std::int32_t sendCardSpecific(SetCall& call) {
  morvane80211req request{{}, rawValue(call.type), call.index, call.size, call.value};
  return Morvane80211RawSet(&call.handle, &request) == 0 ? 0 : platform::lastError();
}

std::int32_t fillCipherKey(SetCall& call) {
  if (call.callerBytes().size() != call.written().size()) return kM11ParamErr;
  call.record().putBytes(0, call.callerBytes());
  return 0;
}

std::int32_t fillMACAddress(SetCall& call) {
  constexpr std::size_t offset = 4;
  if (call.callerBytes().size() < offset + sizeof(MACAddress)) return kM11ParamErr;
  call.record().putBytes(offset, call.callerBytes().subspan(offset, sizeof(MACAddress)));
  return 0;
}

std::int32_t fillSSID(SetCall& call) {
  const auto* name = call.object().get<std::string>();
  if (name == nullptr || name->empty() || name->size() > longestSSID) return kM11ParamErr;
  call.bytes.append(platform::asBytes(*name));
  return 0;
}

std::int32_t fillBSSID(SetCall& call) { return writeMACText(call.record(), 0, call.object()); }

std::int32_t fillDeauthenticatedStation(SetCall& call) {
  return writeMACText(call.record(), deauthStation.offset, call.object()[deauthStation.key]);
}

/// Takes the first two characters, unless they need more than two bytes.
std::int32_t fillCountryCode(SetCall& call) {
  const auto* country = call.object().get<std::string>();
  if (country == nullptr) return kM11ParamErr;
  const auto code = country->substr(0, 2);
  if (platform::isValidUTF8(code) && (code == *country || platform::utf16Length(code) == 2)) {
    call.record().putBytes(offsetof(CountryCode, cc), platform::asBytes(code));
  }
  return 0;
}

std::int32_t fillDefaultChannelFlags(SetCall& call) {
  if (!call.dictionary().contains("CHANNEL_FLAGS")) {
    const auto channel = call.written().at<ChannelData>(0).channel.channel;
    call.record().put<std::uint32_t>(offsetof(ChannelData, channel.flags), defaultChannelFlags(channel));
  }
  return 0;
}

std::int32_t fillPowerUnit(SetCall& call) {
  constexpr std::uint32_t unit = 1;
  call.record().put<std::uint32_t>(4, unit);
  return 0;
}

std::int32_t checkStreamCount(SetCall& call) { return require(call.integer() >= 1 && call.integer() <= 254); }

std::int32_t fillElementAction(SetCall& call) {
  return require(writeValue(call.record(), 8, boolean32, call.object()["CUSTOM_IE_ADD"]));
}

std::int32_t fillDesensedBands(SetCall& call) {
  return require(writeFields(call.record(), desensedBandFields, call.dictionary()));
}

std::int32_t storeInterfaceName(SetCall& call) {
  constexpr auto member = MEMBER(InterfaceCreation, name);
  const auto name = readValue(call.written(), member.offset, member.kind);
  if (name.isNull()) return kM11NoMemoryErr;
  call.dictionary().set("VIRT_IF_NAME", name);
  return 0;
}

/// Makes the rule for a type whose integer is sent in the request's value field.
constexpr SetRule word(std::int32_t type) { return {.type = type, .takes = Takes::integer, .fill = fillWord}; }

constexpr SetRule plainRuleTable[] = {
    word(MORVANE80211_IOC_POWERSAVE),
    word(MORVANE80211_IOC_RATE),
    word(MORVANE80211_IOC_PHY_MODE),
    word(MORVANE80211_IOC_INT_MIT),
    word(MORVANE80211_IOC_AP_MODE),
    word(MORVANE80211_IOC_LOCALE),
    word(MORVANE80211_IOC_FRAG_THRESHOLD),
    word(MORVANE80211_IOC_SHORT_SLOT),
    word(MORVANE80211_IOC_MULTICAST_RATE),
    word(MORVANE80211_IOC_SHORT_RETRY_LIMIT),
    word(MORVANE80211_IOC_LONG_RETRY_LIMIT),
    word(MORVANE80211_IOC_DTIM_INT),
    word(MORVANE80211_IOC_DEBUG_FLAGS),
    word(MORVANE80211_IOC_GUARD_INTERVAL),
    word(MORVANE80211_IOC_MIMO_POWERSAVE),
    word(MORVANE80211_IOC_MCS),
    word(MORVANE80211_IOC_RIFS),
    word(MORVANE80211_IOC_LDPC),
    word(MORVANE80211_IOC_MSDU),
    word(MORVANE80211_IOC_PLS),
    word(MORVANE80211_IOC_PSMP),
    word(MORVANE80211_IOC_WOW_ENABLED),
    word(MORVANE80211_IOC_40MHZ_INTOLERANT),
    word(MORVANE80211_IOC_PID_LOCK),
    word(MORVANE80211_IOC_CACHE_AGE_THRESH),
    word(MORVANE80211_IOC_BTCOEX_MODE),
    word(MORVANE80211_IOC_WOW_TEST),
    word(MORVANE80211_IOC_INTERRUPT_STATS_RESET),
    word(MORVANE80211_IOC_TIMER_STATS_RESET),
    word(MORVANE80211_IOC_OFFLOAD_STATS_RESET),
    word(MORVANE80211_IOC_BTCOEX_OPTIONS),
    word(MORVANE80211_IOC_BTCOEX_PROFILE_ACTIVE),
    word(MORVANE80211_IOC_THERMAL_INDEX),
    word(MORVANE80211_IOC_POWER_BUDGET),
    word(MORVANE80211_IOC_SCAN_BACKOFF_REPORT),
    word(MORVANE80211_IOC_OFFLOAD_TCPKA_ENABLE),
    word(MORVANE80211_IOC_SUPPRESS_SCANS),
    word(MORVANE80211_IOC_HOST_AP_MODE_HIDDEN),
    word(MORVANE80211_IOC_BTCOEX_DISABLE_ULOFDMA),
    word(MORVANE80211_IOC_PM_MODE),
    word(MORVANE80211_IOC_SET_WIFI_ASSERTION_STATE),
    word(MORVANE80211_IOC_REALTIME_QOS_MSCS),
    word(MORVANE80211_IOC_6G_MODE),

    {.type = MORVANE80211_IOC_DISASSOCIATE, .takes = Takes::anything},
    {.type = MORVANE80211_IOC_CLEAR_PMK_CACHE, .takes = Takes::anything},
    {.type = MORVANE80211_IOC_SCANCACHE_CLEAR, .takes = Takes::anything},
    {.type = MORVANE80211_IOC_REASSOCIATE, .takes = Takes::anything},

    {.type = MORVANE80211_IOC_CARD_SPECIFIC, .takes = Takes::anything, .flags = sendsItself, .fill = sendCardSpecific},
    {.type = MORVANE80211_IOC_CIPHER_KEY,
     .takes = Takes::anything,
     .record{sizeof(drvbus::morvane80211_key)},
     .fill = fillCipherKey},
    {.type = MORVANE80211_IOC_SET_MAC_ADDRESS, .takes = Takes::anything, .record{12}, .fill = fillMACAddress},

    {.type = MORVANE80211_IOC_TXPOWER, .takes = Takes::integer, .record = transmitPower, .fill = fillPowerUnit},
    {.type = MORVANE80211_IOC_DESENSE_LEVEL,
     .takes = Takes::integer,
     .record = singleWord,
     .flags = needsSize | unversioned},
    {.type = MORVANE80211_IOC_TX_NSS,
     .takes = Takes::integer,
     .record = singleWord,
     .flags = needsSize | unversioned,
     .fill = checkStreamCount},
    {.type = MORVANE80211_IOC_FENNEL_SECONDARY_MASTER_CHANNEL, .takes = Takes::integer, .record = fennelChannel},
    {.type = MORVANE80211_IOC_FENNEL_OPER_MODE, .takes = Takes::integer, .record = fennelMode},

    {.type = MORVANE80211_IOC_SSID, .takes = Takes::object, .fill = fillSSID},
    {.type = MORVANE80211_IOC_BSSID,
     .takes = Takes::object,
     .record{sizeof(MACAddress)},
     .flags = unversioned,
     .fill = fillBSSID},
    {.type = MORVANE80211_IOC_COUNTRY_CODE,
     .takes = Takes::object,
     .record{sizeof(CountryCode)},
     .flags = needsSize,
     .fill = fillCountryCode},

    {.type = MORVANE80211_IOC_POWER, .takes = Takes::object, .record = powerStates},
    {.type = MORVANE80211_IOC_RATE_SET, .takes = Takes::object, .record = rateSet, .flags = needsSize},
    {.type = MORVANE80211_IOC_TX_ANTENNA, .takes = Takes::object, .record = wordList},
    {.type = MORVANE80211_IOC_ANTENNA_DIVERSITY, .takes = Takes::object, .record = wordList},
    {.type = MORVANE80211_IOC_MCS_INDEX_SET, .takes = Takes::object, .record = mcsIndexSet},
    {.type = MORVANE80211_IOC_TX_CHAIN_POWER, .takes = Takes::object, .record = wordsOrZeros, .flags = quiet},
    {.type = MORVANE80211_IOC_THERMAL_THROTTLING, .takes = Takes::object, .record = wordsOrZeros, .flags = quiet},
    {.type = MORVANE80211_IOC_CHAIN_ACK, .takes = Takes::object, .record = wordsOrZeros, .flags = quiet},
    {.type = MORVANE80211_IOC_LTE_RESTRICTED_CHANNELS,
     .takes = Takes::object,
     .record{136, restrictedChannels},
     .flags = needsSize},

    {.type = MORVANE80211_IOC_AUTH_TYPE, .takes = Takes::dictionary, .record = authType, .flags = needsSize},
    {.type = MORVANE80211_IOC_CHANNEL,
     .takes = Takes::dictionary,
     .record{sizeof(ChannelData), currentChannelFields},
     .flags = needsSize,
     .fill = fillDefaultChannelFlags},
    {.type = MORVANE80211_IOC_PROTMODE, .takes = Takes::dictionary, .record = protectionMode},
    {.type = MORVANE80211_IOC_DEAUTH,
     .takes = Takes::dictionary,
     .record{deauth.length, deauth.fields.first(1)},
     .fill = fillDeauthenticatedStation},
    {.type = MORVANE80211_IOC_MPDU, .takes = Takes::dictionary, .record = mpdu},
    {.type = MORVANE80211_IOC_BLOCK_ACK, .takes = Takes::dictionary, .record = blockAck},
    {.type = MORVANE80211_IOC_PHY_SUB_MODE, .takes = Takes::dictionary, .record = phySubMode},
    {.type = MORVANE80211_IOC_ROAM_THRESH, .takes = Takes::dictionary, .record = roamThreshold, .flags = quiet},
    {.type = MORVANE80211_IOC_VENDOR_DBG_FLAGS,
     .takes = Takes::dictionary,
     .record = vendorDebug,
     .flags = unversioned},
    {.type = MORVANE80211_IOC_LINK_QUAL_EVENT_PARAMS,
     .takes = Takes::dictionary,
     .record{linkQualityEvent.length, linkQualityEvent.fields.first(3)},
     .flags = quiet},
    {.type = MORVANE80211_IOC_IE,
     .takes = Takes::dictionary,
     .record = customElement,
     .flags = quiet,
     .fill = fillElementAction},
    {.type = MORVANE80211_IOC_VIRTUAL_IF_CREATE,
     .takes = Takes::dictionary,
     .record{sizeof(InterfaceCreation), interfaceCreateFields},
     .flags = quiet,
     .finish = storeInterfaceName},
    {.type = MORVANE80211_IOC_VIRTUAL_IF_DELETE,
     .takes = Takes::dictionary,
     .record{sizeof(InterfaceDeletion), interfaceDeleteFields},
     .flags = quiet},
    {.type = MORVANE80211_IOC_CDD_MODE, .takes = Takes::dictionary, .record = cddMode, .flags = quiet},
    {.type = MORVANE80211_IOC_FACTORY_MODE, .takes = Takes::dictionary, .record = factoryMode},
    {.type = MORVANE80211_IOC_DESENSE,
     .takes = Takes::dictionary,
     .record = desenseLimit,
     .flags = quiet,
     .fill = fillDesensedBands},
    {.type = MORVANE80211_IOC_OFFLOAD_ARP, .takes = Takes::dictionary, .record = offloadARP, .flags = quiet},
    {.type = MORVANE80211_IOC_OFFLOAD_NDP, .takes = Takes::dictionary, .record = offloadNDP, .flags = quiet},
    {.type = MORVANE80211_IOC_MCS_VHT, .takes = Takes::dictionary, .record = mcsVHT, .flags = quiet},
    {.type = MORVANE80211_IOC_PRIVATE_MAC, .takes = Takes::dictionary, .record = privateMAC, .flags = quiet},
    {.type = MORVANE80211_IOC_USB_HOST_NOTIFICATION,
     .takes = Takes::dictionary,
     .record{16, usbHostFields},
     .flags = needsSize},
    {.type = MORVANE80211_IOC_NANPS_SOFTAP_CSA,
     .takes = Takes::dictionary,
     .record{1, softAPSwitchFields},
     .flags = needsSize | unversioned},
};

}  // namespace

SetRules plainRules() { return plainRuleTable; }

}  // namespace wlanctl
