#include "WlanCtl/Morvane80211RawRequests.h"
#include "WlanCtl/WlanCtlAPI/Fields/SettingFields.h"
#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"
#include "platform/drvbus/ChannelFlags.h"
#include "platform/text/Unicode.h"

// The requests whose record, if they have one, is little more than the caller's values in a row.
namespace wlanctl {
namespace {

using namespace fields;
using namespace setFlags;

constexpr Field interfaceCreateFields[] = {{4, data(6), "VIRT_IF_MAC"}, {12, i32, "VIRT_IF_ROLE"}};
constexpr Field interfaceDeleteFields[] = {{4, text(16), "VIRT_IF_NAME"}};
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

constexpr Field oneWord[] = {{4, i32, wholeValue}};
constexpr Field fourWords[] = {{8, wordList, wholeValue}};
constexpr Field fourWordsOrZeros[] = {{8, wordList, wholeValue, lenient}};
constexpr Field rateSet[] = {{8, rateList, wholeValue}};
constexpr Field restrictedChannels[] = {{4, i16.times(63).countedAt(132), wholeValue}};

std::int32_t fillWord(SetCall& call) {
  call.word = call.integer();
  return 0;
}

/// The caller's memory goes out as it is, since the driver may answer in it.
std::int32_t sendCardSpecific(SetCall& call) {
  morvane80211req request{{}, rawValue(call.type), call.index, call.size, call.value};
  return Morvane80211RawSet(&call.handle, &request) == 0 ? 0 : platform::lastError();
}

std::int32_t fillCipherKey(SetCall& call) {
  if (call.value == nullptr || call.size != call.written().size()) return kM11ParamErr;
  call.record().putBytes(0, call.callerBytes(call.size));
  return 0;
}

std::int32_t fillMACAddress(SetCall& call) {
  constexpr std::size_t offset = 4;
  if (call.value == nullptr) return kM11ParamErr;
  call.record().putBytes(offset, call.callerBytes(offset + sizeof(MACAddress)).subspan(offset));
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
  return writeMACText(call.record(), 8, call.object()["DEAUTH_EA"]);
}

/// The first two characters, unless they take more than two bytes.
std::int32_t fillCountryCode(SetCall& call) {
  const auto* country = call.object().get<std::string>();
  if (country == nullptr) return kM11ParamErr;
  const auto code = country->substr(0, 2);
  if (platform::isValidUTF8(code) && (code == *country || platform::utf16Length(code) == 2)) {
    call.record().putBytes(4, platform::asBytes(code));
  }
  return 0;
}

std::int32_t fillDefaultChannelFlags(SetCall& call) {
  using enum drvbus::ChannelFlag;
  constexpr std::uint32_t highest2_4GHzChannel = 14;
  if (!call.dictionary().contains("CHANNEL_FLAGS")) {
    const bool is2_4GHz = call.written().at<std::uint32_t>(8) <= highest2_4GHzChannel;
    call.record().put<std::uint32_t>(12, rawValue(width20MHz) | rawValue(is2_4GHz ? band2_4GHz : band5GHz));
  }
  return 0;
}

std::int32_t fillTransmitPower(SetCall& call) {
  constexpr std::uint32_t unit = 1;
  call.record().put<std::uint32_t>(4, unit);
  call.record().put<std::int32_t>(8, call.integer());
  return 0;
}

std::int32_t checkStreamCount(SetCall& call) { return require(call.integer() >= 1 && call.integer() <= 254); }

std::int32_t fillMCSIndexSet(SetCall& call) {
  const auto bitmap = call.record().bytes(4, 12);
  return require(writeBitNumbers(bitmap, call.object(), bitmap.size() * 8));
}

std::int32_t fillElementAction(SetCall& call) {
  return require(writeValue(call.record(), 8, boolean32, call.object()["CUSTOM_IE_ADD"]));
}

std::int32_t fillDesensedBands(SetCall& call) {
  return require(writeFields(call.record(), desensedBandFields, call.dictionary()));
}

std::int32_t storeInterfaceName(SetCall& call) {
  const auto name = readValue(call.written(), 16, text(16));
  if (name.isNull()) return kM11NoMemoryErr;
  call.dictionary().set("VIRT_IF_NAME", name);
  return 0;
}

/// The integer is the request's value field.
constexpr SetRule word(std::int32_t type) { return {type, Takes::integer, 0, {}, 0, fillWord}; }

constexpr SetRule rules[] = {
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

    {MORVANE80211_IOC_DISASSOCIATE, Takes::anything},
    {MORVANE80211_IOC_CLEAR_PMK_CACHE, Takes::anything},
    {MORVANE80211_IOC_SCANCACHE_CLEAR, Takes::anything},
    {MORVANE80211_IOC_REASSOCIATE, Takes::anything},

    {MORVANE80211_IOC_CARD_SPECIFIC, Takes::anything, 0, {}, sendsItself, sendCardSpecific},
    {MORVANE80211_IOC_CIPHER_KEY, Takes::anything, 148, {}, 0, fillCipherKey},
    {MORVANE80211_IOC_SET_MAC_ADDRESS, Takes::anything, 12, {}, 0, fillMACAddress},

    {MORVANE80211_IOC_TXPOWER, Takes::integer, 12, {}, 0, fillTransmitPower},
    {MORVANE80211_IOC_DESENSE_LEVEL, Takes::integer, 8, oneWord, needsSize | unversioned},
    {MORVANE80211_IOC_TX_NSS, Takes::integer, 8, oneWord, needsSize | unversioned, checkStreamCount},
    {MORVANE80211_IOC_FENNEL_SECONDARY_MASTER_CHANNEL, Takes::integer, 8, oneWord},
    {MORVANE80211_IOC_FENNEL_OPER_MODE, Takes::integer, 8, oneWord},

    {MORVANE80211_IOC_SSID, Takes::object, 0, {}, 0, fillSSID},
    {MORVANE80211_IOC_BSSID, Takes::object, 6, {}, unversioned, fillBSSID},
    {MORVANE80211_IOC_COUNTRY_CODE, Takes::object, 8, {}, needsSize, fillCountryCode},

    {MORVANE80211_IOC_POWER, Takes::object, 24, fourWords},
    {MORVANE80211_IOC_RATE_SET, Takes::object, 188, rateSet, needsSize},
    {MORVANE80211_IOC_TX_ANTENNA, Takes::object, 24, fourWords},
    {MORVANE80211_IOC_ANTENNA_DIVERSITY, Takes::object, 24, fourWords},
    {MORVANE80211_IOC_MCS_INDEX_SET, Takes::object, 16, {}, 0, fillMCSIndexSet},
    {MORVANE80211_IOC_TX_CHAIN_POWER, Takes::object, 24, fourWordsOrZeros, quiet},
    {MORVANE80211_IOC_THERMAL_THROTTLING, Takes::object, 24, fourWordsOrZeros, quiet},
    {MORVANE80211_IOC_CHAIN_ACK, Takes::object, 24, fourWordsOrZeros, quiet},
    {MORVANE80211_IOC_LTE_RESTRICTED_CHANNELS, Takes::object, 136, restrictedChannels, needsSize},

    {MORVANE80211_IOC_AUTH_TYPE, Takes::dictionary, 16, authTypeFields, needsSize},
    {MORVANE80211_IOC_CHANNEL, Takes::dictionary, 16, currentChannelFields, needsSize, fillDefaultChannelFlags},
    {MORVANE80211_IOC_PROTMODE, Takes::dictionary, 12, protectionModeFields},
    {MORVANE80211_IOC_DEAUTH, Takes::dictionary, 16, Fields{deauthFields}.first(1), 0, fillDeauthenticatedStation},
    {MORVANE80211_IOC_MPDU, Takes::dictionary, 12, mpduFields},
    {MORVANE80211_IOC_BLOCK_ACK, Takes::dictionary, 8, blockAckFields},
    {MORVANE80211_IOC_PHY_SUB_MODE, Takes::dictionary, 16, phySubModeFields},
    {MORVANE80211_IOC_ROAM_THRESH, Takes::dictionary, 12, roamThresholdFields, quiet},
    {MORVANE80211_IOC_VENDOR_DBG_FLAGS, Takes::dictionary, 1, vendorDebugFields, unversioned},
    {MORVANE80211_IOC_LINK_QUAL_EVENT_PARAMS, Takes::dictionary, 20, Fields{linkQualityEventFields}.first(3), quiet},
    {MORVANE80211_IOC_IE, Takes::dictionary, 2068, customElementFields, quiet, fillElementAction},
    {MORVANE80211_IOC_VIRTUAL_IF_CREATE, Takes::dictionary, 32, interfaceCreateFields, quiet, nullptr,
     storeInterfaceName},
    {MORVANE80211_IOC_VIRTUAL_IF_DELETE, Takes::dictionary, 20, interfaceDeleteFields, quiet},
    {MORVANE80211_IOC_CDD_MODE, Takes::dictionary, 12, cddModeFields, quiet},
    {MORVANE80211_IOC_FACTORY_MODE, Takes::dictionary, 8, factoryModeFields},
    {MORVANE80211_IOC_DESENSE, Takes::dictionary, 16, desenseLimitFields, quiet, fillDesensedBands},
    {MORVANE80211_IOC_OFFLOAD_ARP, Takes::dictionary, 24, offloadARPFields, quiet},
    {MORVANE80211_IOC_OFFLOAD_NDP, Takes::dictionary, 72, offloadNDPFields, quiet},
    {MORVANE80211_IOC_MCS_VHT, Takes::dictionary, 20, mcsVHTFields, quiet},
    {MORVANE80211_IOC_PRIVATE_MAC, Takes::dictionary, 28, privateMACFields, quiet},
    {MORVANE80211_IOC_USB_HOST_NOTIFICATION, Takes::dictionary, 16, usbHostFields, needsSize},
    {MORVANE80211_IOC_NANPS_SOFTAP_CSA, Takes::dictionary, 1, softAPSwitchFields, needsSize | unversioned},
};
static_assert(fitRecords(rules));

}  // namespace

SetRules plainRules() { return rules; }

}  // namespace wlanctl
