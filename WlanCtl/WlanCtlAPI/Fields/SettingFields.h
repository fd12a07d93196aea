#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "platform/drvbus/ChannelFlags.h"

/// These tables describe the records that are both read and written.
namespace wlanctl::fields {

/// Several records hold a version, a count and up to four words: one for each antenna or chain.
inline constexpr Field wordListFields[] = {{8, i32.times(4).countedAt(4), wholeValue}};
inline constexpr RecordLayout wordList{24, wordListFields};

using PowerData = drvbus::morvane80211_power_data;
inline constexpr Field powerStateFields[] = {
    {MEMBER(PowerData, power_state).countedBy(MEMBER(PowerData, num_radios)), wholeValue}};
inline constexpr RecordLayout powerStates{sizeof(PowerData), powerStateFields};

inline constexpr Field rateFields[] = {{4, i32, "RATESET_RATE"}, {8, i32, "RATESET_FLAGS"}};
inline constexpr Field rateSetFields[] = {{8, nested(12, rateFields).times(15).countedAt(4, 2), wholeValue}};
inline constexpr RecordLayout rateSet{188, rateSetFields};

inline constexpr Field transmitPowerFields[] = {{8, i32, wholeValue}};
inline constexpr RecordLayout transmitPower{12, transmitPowerFields};

/// Other records hold only a version and one word.
inline constexpr Field singleWordFields[] = {{4, i32, wholeValue}};
inline constexpr RecordLayout singleWord{8, singleWordFields};

inline constexpr Field authTypeFields[] = {
    {4, i32, "AUTH_LOWER"},
    {8, i32, "AUTH_UPPER", mayBeAbsent | unlessZero},
    {12, i32, "AUTH_UPPER_EXT", mayBeAbsent | unlessZero},
};
inline constexpr RecordLayout authType{16, authTypeFields};

/// This record has one bit for each HT modulation and coding scheme (MCS).
inline constexpr Field mcsIndexFields[] = {{4, bitNumbers(96), wholeValue}};
inline constexpr RecordLayout mcsIndexSet{16, mcsIndexFields};

using ChannelData = drvbus::morvane80211_channel_data;
inline constexpr Field currentChannelFields[] = {{MEMBER(ChannelData, channel.channel), "CHANNEL"},
                                                 {MEMBER(ChannelData, channel.flags), "CHANNEL_FLAGS", mayBeAbsent}};

/// Gives the flags of a channel for which a caller has left out "CHANNEL_FLAGS".
constexpr std::uint32_t defaultChannelFlags(std::uint32_t channel) {
  using enum drvbus::ChannelFlag;
  return rawValue(width20MHz) | rawValue(channel <= drvbus::last2_4GHzChannel ? band2_4GHz : band5GHz);
}

inline constexpr Field protectionModeFields[] = {{4, i32, "PROTMODE"}, {8, i32, "PROTMODE_THRESHOLD"}};
inline constexpr RecordLayout protectionMode{12, protectionModeFields};

inline constexpr Field deauthStation{8, mac, "DEAUTH_EA"};
inline constexpr Field deauthFields[] = {{4, i32, "DEAUTH_REASON"}, deauthStation};
inline constexpr RecordLayout deauth{16, deauthFields};

inline constexpr Field mpduFields[] = {{4, i32, "MAX_FACTOR"}, {8, i32, "MAX_DENSITY"}};
inline constexpr RecordLayout mpdu{12, mpduFields};

inline constexpr Field blockAckFields[] = {
    {4, boolean, "BA", numberAsBoolean},
    {5, boolean, "IMMEDIATE_BA"},
    {6, boolean, "CCBA"},
    {7, boolean, "IMPLICIT_BA"},
};
inline constexpr RecordLayout blockAck{8, blockAckFields};

inline constexpr Field phySubModeFields[] = {{4, i32, "MODE"}, {8, i32, "SUBMODE"}, {12, i32, "FLAGS"}};
inline constexpr RecordLayout phySubMode{16, phySubModeFields};

inline constexpr Field roamThresholdFields[] = {
    {4, i32, "ROAM_THRESH_RSSI", keepExisting},
    {8, i32, "ROAM_THRESH_RATE", keepExisting},
};
inline constexpr RecordLayout roamThreshold{12, roamThresholdFields};

inline constexpr Field vendorDebugFields[] = {
    {0, bit(0), "V_DBG_FLAG_ASSOC", mayBeAbsent | unlessZero},
    {0, bit(1), "V_DBG_FLAG_CONNECTION", mayBeAbsent | unlessZero},
    {0, bit(2), "V_DBG_FLAG_P2P", mayBeAbsent | unlessZero},
};
inline constexpr RecordLayout vendorDebug{1, vendorDebugFields};

/// The last field is read but never written.
inline constexpr Field linkQualityEventFields[] = {
    {4, i32, "LQ_RSSI_DIVISOR", keepExisting},
    {8, i32, "LQ_TX_RATE_DIVISOR", keepExisting},
    {12, i32, "LQ_EVENT_MIN_INTERVAL", keepExisting},
    {16, i32, "LQ_HYSTERESIS", keepExisting},
};
inline constexpr RecordLayout linkQualityEvent{20, linkQualityEventFields};

inline constexpr Field customElementFields[] = {
    {4, i32, "CUSTOM_IE_FRAME_TYPE"},
    {12, i32, "CUSTOM_IE_SIG_LEN"},
    {20, data(2048).countedAt(16), "CUSTOM_IE_DATA"},
};
inline constexpr RecordLayout customElement{2068, customElementFields};

inline constexpr Field cddModeFields[] = {
    {4, i8, "CDD_MODE_2_4GHZ"}, {5, i8, "CDD_MODE_5GHZ_LOWER"}, {6, i8, "CDD_MODE_5GHZ_MIDDLE"},
    {7, i8, "CDD_MODE_5GHZ_H"}, {8, i8, "CDD_MODE_5GHZ_UPPER"},
};
inline constexpr RecordLayout cddMode{12, cddModeFields};

inline constexpr Field factoryModeFields[] = {
    {4, boolean, "FACTORY_MODE_POWER_SAVE", mayBeAbsent},
    {5, boolean, "FACTORY_MODE_COUNTRY_ADOPT", mayBeAbsent},
    {6, boolean, "FACTORY_MODE_ROAM", mayBeAbsent},
};
inline constexpr RecordLayout factoryMode{8, factoryModeFields};

inline constexpr Field desenseLimitFields[] = {
    {8, i16, "DESENSE_2_4GHZ_LOW_RSSI", mayBeAbsent},
    {10, i16, "DESENSE_2_4GHZ_HIGH_RSSI", mayBeAbsent},
    {12, i16, "DESENSE_5GHZ_LOW_RSSI", mayBeAbsent},
    {14, i16, "DESENSE_5GHZ_HIGH_RSSI", mayBeAbsent},
};
inline constexpr RecordLayout desenseLimit{16, desenseLimitFields};

inline constexpr Field offloadARPFields[] = {
    {8, data(4).times(1).countedAt(4), "ADDR_LIST", mayBeAbsent | unlessZero},
    {12, data(4), "ROUTER_IP_ADDR", mayBeAbsent | unlessZero},
    {16, data(6), "ROUTER_MAC_ADDR", mayBeAbsent | unlessZero},
};
inline constexpr RecordLayout offloadARP{24, offloadARPFields};

inline constexpr Field offloadNDPFields[] = {
    {8, data(16).times(4).countedAt(4), "ADDR_LIST", mayBeAbsent | unlessZero},
};
inline constexpr RecordLayout offloadNDP{72, offloadNDPFields};

/// Wake on wireless (WoW).
inline constexpr Field wakePattern{4, data(1500).countedAt(0), nullptr, unlessOverlong};
inline constexpr Field wakePatterns{16, slot(1504, wakePattern).times(10).countedAt(12), "WOW_PATTERNS",
                                    mayBeAbsent | keepExisting};
inline constexpr Field wakeFields[] = {
    {4, bitNumbers(6), "WOW_WAKE_CONDITIONS", mayBeAbsent | keepExisting},
    {8, i32, "WOW_BEACON_LOSS_TIME", mayBeAbsent | keepExisting | unlessZero},
    wakePatterns,
    {15'056, boolean32, "WOW_ENABLE_LPAS", mayBeAbsent | keepExisting},
    {15'060, boolean32, "WOW_ENABLE_CAPTIVE", mayBeAbsent | keepExisting},
};
inline constexpr RecordLayout wakeParameters{15'064, wakeFields};

inline constexpr Field offloadSSID{4, data(longestSSID).countedAt(0), nullptr};
inline constexpr Kind offloadSSIDList = slot(36, offloadSSID).times(16).countedAt(20);

inline constexpr Field offloadScanFields[] = {
    {4, i32, "ACTIVE_DWELL_TIME", mayBeAbsent},
    {8, i32, "PASSIVE_DWELL_TIME", mayBeAbsent},
    {12, i32, "MAX_SCAN_CYCLES", mayBeAbsent},
    {16, i32, "SCAN_CYCLE_REST_TIME", mayBeAbsent},
    {24, offloadSSIDList, "SSID_LIST", mayBeAbsent | unlessZero},
    {604, channelEntry.times(400).countedAt(600), "CHANNEL_LIST", mayBeAbsent | unlessZero},
};
inline constexpr RecordLayout offloadScan{5404, offloadScanFields};

inline constexpr Field mcsVHTFields[] = {
    {4, i32, "MCS_INDEX"},
    {8, i32, "NSS"},
    {12, i32, "BANDWIDTH"},
    {16, i32, "GI"},
};
inline constexpr RecordLayout mcsVHT{20, mcsVHTFields};

inline constexpr Field privateMACFields[] = {
    {4, i32, "PRIVATE_MAC_AUTO_ENABLE"},
    {8, i32, "PRIVATE_MAC_FLAGS"},
    {12, i32, "PRIVATE_MAC_TIMEOUT", mayBeAbsent},
    {16, data(6), "PRIVATE_MAC_ADDR", mayBeAbsent},
};
inline constexpr RecordLayout privateMAC{28, privateMACFields};

inline constexpr Field chainDisableFields[] = {
    {4, i8, "BTCOEX_2G_CHAIN_DISABLE"},
    {5, i8, "BTCOEX_2G_CHAIN_DISABLE_REASSOC"},
};
inline constexpr RecordLayout chainDisable{8, chainDisableFields};

inline constexpr Field lqmConfigFields[] = {
    {4, i32, "LQM_UPDATE_INTERVAL"},
    {8, i32, "LQM_RSSI_UPDATE_INTERVAL"},
    {12, i32, "LQM_CHAN_QUAL_UPDATE_INTERVAL"},
    {16, i8, "LQM_GOOD_RSSI_THRESH"},
    {17, i8.times(7), "LQM_RSSI_LEVELS", lenient},
    {24, i8, "LQM_CCA_HYSTERISIS"},
    {25, i8.times(8), "LQM_CCA_BOUNDS"},
};
inline constexpr RecordLayout lqmConfig{36, lqmConfigFields};

}  // namespace wlanctl::fields
