/*
 * Turns driver events about joining, roaming, link quality, BSS steering and action frames into
 * dictionaries for the event's listener. The table at the end maps each event code either to a
 * record, given by its length and fields, or to a dispatch function where the output depends on
 * the content. Field offsets are byte positions in the driver's records, so they must change
 * together with those. The steering and action frame functions check lengths themselves, and log
 * and drop an event that is too short.
 */
#include "WlanCtl/Morvane80211Logging.h"
#include "WlanCtl/WlanCtlAPI/Events/Decoder.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "platform/drvbus/InfrastructureRecords.h"

namespace wlanctl {
namespace {

using namespace fields;

using AssociationMessage = drvbus::morvane80211_message_assoc;
using AuthenticationMessage = drvbus::morvane80211_message_auth;

// MEMBER supplies both the offset and the kind of a field. Reassociation and association events
// share one message struct and differ only in their keys.
constexpr Field reassociationFields[] = {{MEMBER(AssociationMessage, status), "REASSOCEVENT_STATUS"},
                                         {MEMBER(AssociationMessage, reason), "REASSOCEVENT_REASON"}};
constexpr Field authenticationFields[] = {{MEMBER(AuthenticationMessage, status), "AUTHEVENT_STATUS"},
                                          {MEMBER(AuthenticationMessage, reason), "AUTHEVENT_REASON"}};
constexpr Field associationFields[] = {{MEMBER(AssociationMessage, status), "ASSOCEVENT_STATUS"},
                                       {MEMBER(AssociationMessage, reason), "ASSOCEVENT_REASON"}};
// Eight 32-bit numbers fill bytes 0 to 31 and the flag is byte 32. The last 3 bytes of the 36-byte
// record are not read.
constexpr Field supplicantFields[] = {
    {0, i32, "SUPPLICANTEVENT_STATUS"},
    {4, i32, "SUPPLICANTEVENT_REASON"},
    {8, i32, "MORVANE80211KEY_SUPPLICANTEVENT_TSN_DISABLED_FLAGS"},
    {12, i32, "MORVANE80211KEY_SUPPLICANTEVENT_EAPOL_START_M1_DURATION"},
    {16, i32, "MORVANE80211KEY_SUPPLICANTEVENT_M1_M2_DURATION"},
    {20, i32, "MORVANE80211KEY_SUPPLICANTEVENT_M2_M3_DURATION"},
    {24, i32, "MORVANE80211KEY_SUPPLICANTEVENT_M3_M4_DURATION"},
    {28, i32, "MORVANE80211KEY_SUPPLICANTEVENT_TOTAL_4WAY_DURATION"},
    {32, boolean, "MORVANE80211KEY_SUPPLICANTEVENT_JOINING_NEW_NETWORK"},
};

// Looks only at the payload's length, never at its content. A payload of exactly 8 bytes gives an
// empty dictionary; with any other length the listener is called directly with a null pointer and
// size 0.
void dispatchSSIDChanged(const Event& event) {
  constexpr std::size_t recordLength = 8;
  if (event.payload.size() == recordLength) return event.deliver(0, Dictionary{});
  event.listener(0, event.code, nullptr, 0);
}

// Roaming

constexpr Field roamSubstateFields[] = {
    {0, data(6), "BSSID"},
    {8, i32, "ROAM_STATUS_SUBSTATE_FLAGS"},
    {12, i32, "AUTHEVENT_STATUS"},
    {16, i32, "AUTHEVENT_REASON"},
    {20, i32, "REASSOCEVENT_STATUS"},
    {24, i32, "REASSOCEVENT_REASON"},
    {28, i32, "SUPPLICANTEVENT_STATUS"},
    {32, i32, "SUPPLICANTEVENT_REASON"},
};
// One 8-byte duration and seven single-byte counters use 15 of the 16 bytes that roamStatusFields
// sets aside.
constexpr Field roamScanSummaryFields[] = {
    {0, i64, "ROAM_SCAN_DURATION"},        {8, i8, "ROAM_FAILED_SCAN_COUNT"},     {9, i8, "ROAM_NUM_FULL_BAND_SCANS"},
    {10, i8, "ROAM_NUM_ROAM_ATTEMPTS"},    {11, i8, "ROAM_NUM_PARTIAL_SCANS"},    {12, i8, "ROAM_NUM_ROAM_ABORTS"},
    {13, i8, "ROAM_NUM_ROAM_OP_TIMEOUTS"}, {14, i8, "ROAM_NUM_ROAM_OP_FAILURES"},
};
constexpr Field roamPacketLossFields[] = {{0, i8, "ROAM_PKTS_PENDING_AQM"}, {1, i8, "ROAM_PKTS_PENDING_TXSUBQ"}};
// Gaps after offsets 62, 102 and 140 bring the next field to a multiple of 8. The last nested
// record ends at 162, within the 168 bytes of the event.
constexpr Field roamStatusFields[] = {
    {0, i32, "ROAMEDEVENT_STATUS"},
    {4, i32, "ROAMEDEVENT_REASON"},
    {8, i64, "ROAMEDEVENT_TIME_STARTED"},
    {16, i64, "ROAMEDEVENT_TIME_ENDED"},
    {24, i32, "ROAMEDEVENT_FLAGS"},
    {28, i32, "ROAMEDEVENT_PROFILE_TYPE"},
    {32, i32, "ROAMEDEVENT_ORIGIN_RSSI"},
    {36, i32, "ROAMEDEVENT_TARGET_RSSI"},
    {40, i32, "ROAMEDEVENT_ORIGIN_CHANNEL"},
    {44, i32, "ROAMEDEVENT_TARGET_CHANNEL"},
    {48, i32, "ROAMEDEVENT_ORIGIN_CHANNEL_FLAGS"},
    {52, i32, "ROAMEDEVENT_TARGET_CHANNEL_FLAGS"},
    {56, data(3), "ROAMEDEVENT_ORIGIN_OUI"},
    {59, data(3), "ROAMEDEVENT_TARGET_OUI"},
    {64, i32, "ROAMEDEVENT_ORIGIN_AUTHTYPE"},
    {68, i32, "ROAMEDEVENT_TARGET_AUTHTYPE"},
    {72, i32, "ROAMEDEVENT_ORIGIN_AKMS"},
    {76, i32, "ROAMEDEVENT_TARGET_AKMS"},
    {80, i32, "ROAMEDEVENT_ORIGIN_PHYMODE"},
    {84, i32, "ROAMEDEVENT_TARGET_PHYMODE"},
    {88, i16, "ROAMEDEVENT_CHANNELS_SCANNED_COUNT"},
    {90, data(6), "ROAMEDEVENT_ORIGIN_ADDR"},
    {96, data(6), "ROAMEDEVENT_TARGET_ADDR"},
    {104, nested(36, roamSubstateFields), "ROAM_STATUS_SUBSTATE_INFO"},
    {144, nested(16, roamScanSummaryFields), "ROAM_SCAN_SUMMARY"},
    {160, nested(2, roamPacketLossFields), "ROAM_PKT_LOSS_INFO"},
};

// Small numbers are widened to 32 bits. RSSI is signed, so a byte of 0xC4 becomes -60, while the
// channel is unsigned and stays positive above 127.
constexpr Field roamCacheFields[] = {
    {0, mac, "BSSID"}, {6, u8As32, "CHANNEL"},          {7, i8As32, "RSSI"},
    {8, i32, "AGE"},   {12, u16As32, "QBSS_CHAN_UTIL"}, {14, u16As32, "CHANNEL_FLAGS"},
};
// Serves two events: as the whole record when a roam scan ends, and nested at offset 100 in a link
// quality event. Byte 1 tells how many of the 3 cache slots are filled, and the slots end at 16 +
// 3 * 16 = 64, the record's length.
constexpr Field roamStateFields[] = {
    {0, i8As32, "RSSI"},          {3, u8As32, "ROAM_SCAN_COUNT"},
    {4, i32, "ROAM_SCAN_REASON"}, {8, i32, "ROAM_LAST_STATUS"},
    {12, i32, "ROAM_SCAN_AGE"},   {16, nested(16, roamCacheFields).times(3).countedAt(1, 1), "ROAM_CACHE", unlessZero},
};
constexpr Field roamScanStartFields[] = {{0, i32, "ROAM_LAST_STATUS"}, {4, i32, "ROAM_SCAN_REASON"}};
constexpr Field roamPreparationFields[] = {{0, i32, "ROAM_SCAN_REASON"}, {4, mac, "BSSID"}};

// Link quality

constexpr Field ccaFields[] = {
    {2, i16, "CCA_TIMESTAMP_TOTAL"},   {4, i8, "CCA_SELF_TOTAL"},          {5, i8, "CCA_OTHER_TOTAL"},
    {6, i8, "CCA_INTERFERENCE_TOTAL"}, {8, i16, "CCA_TIMESTAMP_SLEEP"},    {10, i8, "CCA_SELF_SLEEP"},
    {11, i8, "CCA_OTHER_SLEEP"},       {12, i8, "CCA_INTERFERENCE_SLEEP"}, {14, i16, "CCA_TIMESTAMP_WAKE"},
    {16, i8, "CCA_SELF_WAKE"},         {17, i8, "CCA_OTHER_WAKE"},         {18, i8, "CCA_INTERFERENCE_WAKE"},
};
// These counters and rates have no validity flag, so dispatchLinkQuality reads them for every
// event.
constexpr Field trafficFields[] = {
    {20, i32, "TXFAIL"},   {24, i32, "TXRETRANS"}, {28, i32, "TXFRAMES"}, {32, i32, "RXRETRYFRMS"},
    {36, i32, "RXFRAMES"}, {64, i32, "TXRATE"},    {68, i32, "TXFBRATE"}, {72, i32, "RXRATE"},
};

/// A field that is valid only if its flag (a byte or one bit) is set.
struct Measurement {
  Field field;
  std::uint32_t flagOffset;
  // By default the flag is a whole byte; a row can name a single bit instead.
  Kind flag = boolean;
};

// Several rows may share a flag, as the three TXFW counters do with byte 49. For the two rows at
// 96, value and flag are neighboring bits of one byte. The flags of ROAM_STATE and CCA_STATS lie
// inside the nested records themselves, at 100 + 2 and 164 + 0, in bytes that their tables leave
// out.
constexpr Measurement measurements[] = {
    {{4, i32, "RSSI"}, 0},
    {{9, i8.times(2), "PER_CORE_RSSI"}, 8},
    {{12, i16, "SNR"}, 11},
    {{16, i16, "NOISE"}, 14},
    {{19, i8, "CCA"}, 18},
    {{40, i32, "RXBEACONFRMS"}, 48},
    {{44, i32, "RXBEACONSCHED"}, 48},
    {{52, i32, "TXFWFAIL"}, 49},
    {{56, i32, "TXFWRETRANS"}, 49},
    {{60, i32, "TXFWFRAMES"}, 49},
    {{86, u16As32, "QBSS_STA_COUNT"}, 84},
    {{88, i32, "QBSS_CHAN_UTIL"}, 84},
    {{92, i32, "QBSS_AAC"}, 84},
    {{96, bit(1), "DIRECTED_NETWORK"}, 96, bit(0)},
    {{96, bit(3), "INTERNET_ACCESS"}, 96, bit(2)},
    {{100, nested(64, roamStateFields), "ROAM_STATE"}, 102},
    {{164, nested(20, ccaFields), "CCA_STATS"}, 164},
};

// Starts with the fields that need no flag, then adds each measurement whose flag is set. It
// checks no length: the decoder table asks for 184 bytes, which is where the last measurement ends
// (164 + 20).
void dispatchLinkQuality(const Event& event) {
  auto quality = readFields(event.payload, trafficFields);
  for (const auto& [field, flagOffset, flag] : measurements) {
    // Wraps the single field as a table of one row, so that readFields can add it to the entries
    // collected so far. A measurement with a clear flag leaves no key.
    if (readValue(event.payload, flagOffset, flag) == true) readFields(event.payload, {&field, 1}, quality);
  }
  // The key is absent if its flag was clear, so the pointer may be null.
  if (auto* cores = quality.find("PER_CORE_RSSI")) {
    constexpr std::int8_t idleCore = -128;
    // Readings of -55 and -128 are delivered as -55 and 0, so listeners see 0 for an idle core.
    std::ranges::replace(*cores->get<Array>(), Value{idleCore}, Value{std::int8_t{0}});
  }
  event.deliver(0, std::move(quality));
}

// BSS steering

namespace steering {

constexpr const char* function = "_dispatchBssSteeringRequest";
// The SSID buffer runs from 28 to the timeout at 60, which leaves room for the 32 bytes that an
// SSID can have. The minimum of 76 lies beyond every field read here.
constexpr std::size_t shortest = 76, ssidLengthOffset = 24, ssidOffset = 28, bandOffset = 64;

constexpr Field table[] = {
    {0, i32, "P2P_BSS_STEERING_REQUEST_TYPE"},
    {4, mac, "BSSID"},
    {16, i8, "CHANNEL"},
    {20, i32, "CHANNEL_FLAGS"},
    {ssidOffset, ssid.countedAt(ssidLengthOffset), "SSID_STR", unlessZero},
    {60, i32, "P2P_BSS_STEERING_JOIN_TIMEOUT_IN_MS"},
    {68, i32, "ROAM_FLAGS"},
};

// Logs the SSID both as hexadecimal bytes, such as "0x41 0x62 ", and as text, because its bytes
// need not be printable.
void logSSID(ByteView bytes) {
  const auto length = static_cast<unsigned>(bytes.size());
  std::string digits;
  for (const auto byte : bytes) digits += fmt::format("{:#x} ", byte);
  WlcLog("%s: ssid length is :%u\n", function, length);
  WlcLog("%s: ssid buffer = %s", function, digits.c_str());
  WlcLog("%s: SSID is of length :%u\n", function, length);
  WlcLog("%s: SSID is :%s \n", function, ssidText(bytes).c_str());
}

// Checks the record's length, then the SSID's, and only then reads the fields. If either check
// fails, the event is logged and the listener hears nothing.
void dispatch(const Event& event) {
  logger.log("_eventRead:{} Processing {}", __LINE__, function);
  WlcLog("%s:%d Processing _dispatchBssSteeringRequest\n", function, __LINE__);
  const RecordReader record{event.payload};
  if (record.size() < shortest) return WlcLog("%s:%d Invalid event data args !\n", function, __LINE__);
  const auto ssidLength = record.at<std::uint32_t>(ssidLengthOffset);
  // The length comes from the record, so it has to be limited before it is used to take bytes at
  // ssidOffset. Otherwise a large value would reach past the SSID buffer.
  if (ssidLength > longestSSID) return WlcLog("%s: ssid length is invalid:%u\n", function, ssidLength);
  if (ssidLength != 0) logSSID(record.bytes(ssidOffset, ssidLength));

  auto request = readFields(record, table);
  // The driver can name only one band here, and numbers it differently from a join's "BAND_PREFERENCE".
  constexpr std::uint32_t driversBand = 1;
  constexpr std::int8_t bandPreference = 4;
  // The driver's 1 becomes 4 for the listener. For any other number the key is left out.
  if (record.at<std::uint32_t>(bandOffset) == driversBand) request.set("BAND_PREFERENCE", bandPreference);
  event.deliver(0, std::move(request));
}

}  // namespace steering

// Action frames. Only BSS transition management (BTM), a part of wireless network management (WNM), is decoded.

constexpr Field wnmFields[] = {{0, i8, "CATEGORY_CODE"}, {1, i8, "ACTION_CODE"}, {2, i8, "DIALOG_TOKEN"}};
// The flags are single bits of byte 3 but are stored as 8-bit numbers, not as booleans. The last
// field ends at 7, so a request needs at least 7 bytes.
constexpr Field transitionRequestFields[] = {
    {3, bits(0, 1, i8), "PREF_CANDIDATE_INCLUDED"},
    {3, bits(1, 1, i8), "ABRIDGED"},
    {3, bits(2, 1, i8), "DISASSOC_IMMINENT"},
    {3, bits(3, 1, i8), "BSS_TERM_INCLUDED"},
    {3, bits(4, 1, i8), "ESS_TERM_INCLUDED"},
    {4, i16, "DISASSOC_TIMEOUT"},
    {6, i8, "VALIDITY_INTERVAL"},
};
constexpr Field transitionResponseFields[] = {{3, i8, "BTM_RSP_STATUS"}, {4, i8, "BSS_TERM_DELAY"}};

// Ties an action code to the name used in log messages and to the fields that follow the three
// common bytes.
struct WNMAction {
  std::uint8_t code;
  std::string_view name;
  Fields table;
};
constexpr WNMAction wnmActions[] = {{7, "BTM Req", transitionRequestFields},
                                    {8, "BTM Response", transitionResponseFields}};

void dispatchActionFrame(const Event& event) {
  constexpr std::string_view function = "_dispatchActionFrameEvent";
  constexpr std::uint8_t wnmCategory = 10;
  const auto frame = event.payload;
  // Ensures the 3 common bytes, so the category and action code can be indexed below.
  if (!fitsRecord(wnmFields, frame.size())) {
    return logger.log("{}:Action Frame Event data is insuffcient :{}", function, frame.size());
  }
  // A frame of another category is still announced, with an empty dictionary. An unknown action
  // within the WNM category is only logged.
  if (frame[0] != wnmCategory) return event.deliver(0, Dictionary{});

  const auto* action = std::ranges::find(wnmActions, frame[1], &WNMAction::code);
  if (action == std::end(wnmActions)) return logger.log("{}:Invalid Action Frame Event:{}", function, frame[1]);
  // The length needed depends on the action: 5 bytes are enough for a response but not for a
  // request, which needs 7.
  if (!fitsRecord(action->table, frame.size())) {
    return logger.log("{}:{} Frame Event data is insuffcient :{}", function, action->name, frame.size());
  }
  auto entries = readFields(frame, wnmFields);
  // Adds to the common entries, so category, action and dialog token arrive in the same dictionary
  // as the action's own fields.
  readFields(frame, action->table, entries);
  event.deliver(0, std::move(entries));
}

// A row with a record needs no code of its own: its length and fields describe the event. Rows
// with a dispatch function handle optional or variable content. Only the link quality row states a
// minimum, on which its function relies. A new event needs a row here to be decoded by this table.
constexpr Decoder connectionDecoderTable[] = {
    {.code = drvbus::Event::ssidChanged, .dispatch = dispatchSSIDChanged},
    {.code = drvbus::Event::linkQualityChanged, .dispatch = dispatchLinkQuality, .shortest = 184},
    {.code = drvbus::Event::reassociation, .record{sizeof(AssociationMessage), reassociationFields}},
    {.code = drvbus::Event::authentication, .record{sizeof(AuthenticationMessage), authenticationFields}},
    {.code = drvbus::Event::supplicant, .record{36, supplicantFields}},
    {.code = drvbus::Event::association, .record{sizeof(AssociationMessage), associationFields}},
    {.code = drvbus::Event::roamStatus, .record{168, roamStatusFields}},
    {.code = drvbus::Event::roamScanStarted, .record{12, roamScanStartFields}},
    {.code = drvbus::Event::roamScanEnded, .record{64, roamStateFields}},
    {.code = drvbus::Event::roamPreparation, .record{12, roamPreparationFields}},
    {.code = drvbus::Event::bssSteeringRequest, .dispatch = steering::dispatch},
    {.code = drvbus::Event::actionFrame, .dispatch = dispatchActionFrame},
};

}  // namespace

// The table has static storage, so the span stays valid for the life of the program.
std::span<const Decoder> connectionDecoders() { return connectionDecoderTable; }

}  // namespace wlanctl
