#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "WlanCtl/WlanCtlAPI/Fields/SettingFields.h"
#include "WlanCtl/WlanCtlAPI/Get/Query.h"
#include "WlanCtl/WlanCtlAPI/Get/Statistics.h"
#include "WlanCtl/WlanCtlAPI/Scan/ScanResult.h"
#include "platform/crypto/SecretBytes.h"

// This file answers the types that set keys in the caller's dictionary.
namespace wlanctl {
namespace {

using namespace fields;
using enum Fill;

constexpr Field phyModeFields[] = {
    {4, i32, "PHYMODE_SUPPORTED", keepExisting},
    {8, i32, "PHYMODE_ACTIVE", keepExisting},
};

using ScanData = drvbus::morvane80211_scan_data;
constexpr Field backgroundScanFields[] = {
    {MEMBER(ScanData, bss_type), "SCAN_BSS_TYPE"},
    {MEMBER(ScanData, bssid).as(mac), "BSSID", unlessZero},
    {MEMBER(ScanData, ssid).as(ssid).countedBy(MEMBER(ScanData, ssid_len)), "SSID_STR", unlessZero},
    {MEMBER(ScanData, ssid).countedBy(MEMBER(ScanData, ssid_len)), "SSID", unlessZero},
    {MEMBER(ScanData, plan.scan_type), "SCAN_TYPE"},
    {MEMBER(ScanData, plan.phy_mode), "SCAN_PHY_MODE"},
    {MEMBER(ScanData, plan.dwell_time), "SCAN_DWELL_TIME"},
    {MEMBER(ScanData, plan.rest_time), "SCAN_REST_TIME"},
    {MEMBER(ScanData, plan.channels).holding(channelFields).countedBy(MEMBER(ScanData, plan.num_channels)),
     "SCAN_CHANNELS", unlessZero},
};
constexpr Field frameCountFields[] = {
    {4, i32, "STATS_TX_FRAME_COUNT"},
    {8, i32, "STATS_TX_ERRORS"},
    {12, i32, "STATS_RX_FRAME_COUNT"},
    {16, i32, "STATS_RX_ERRORS"},
};
constexpr Field lastPacketFields[] = {
    {4, i32, "LAST_RX_RATE"},
    {8, i32, "LAST_RX_RSSI"},
    {12, i32, "LAST_RX_NUM_STREAMS"},
    {16, mac, "LAST_RX_SA"},
};
constexpr Field radioInfoFields[] = {{4, i32, "COUNT"}};
constexpr Field syncStateFields[] = {{8, mac, "STATION_FENNEL_FENNEL_MASTER", keepExisting}};
constexpr Field electionFields[] = {
    {20, i8, "STATION_FENNEL_DISTANCE_TOP", keepExisting},
    {32, i32, "STATION_FENNEL_ELECTION_METRIC", keepExisting},
};
constexpr Field mimoStatusFields[] = {
    {0, i8, "MIMOSTATUS_VERSION", keepExisting},         {1, i8, "MIMOSTATUS_BSSMIMOCAP", keepExisting},
    {2, i8, "MIMOSTATUS_BSSRXCHAIN", keepExisting},      {3, i8, "MIMOSTATUS_BSSTXCHAIN", keepExisting},
    {4, i8, "MIMOSTATUS_BSSBW", keepExisting},           {5, i8, "MIMOSTATUS_MRCSTATE", keepExisting},
    {6, i8, "MIMOSTATUS_ASSOCMIMOSTATUS", keepExisting}, {7, i8, "MIMOSTATUS_ASSOCRXCHAIN", keepExisting},
    {8, i8, "MIMOSTATUS_ASSOCTXCHAIN", keepExisting},    {9, i8, "MIMOSTATUS_ASSOCBW", keepExisting},
};

/// Reads an RSSI or noise record. With a single chain, that chain's value is reported as the aggregate.
std::int32_t readSignal(RecordReader record, const std::string& prefix, Dictionary& into) {
  constexpr std::size_t chainCountOffset = 4;
  constexpr Kind perChain = i32.times(4).countedAt(chainCountOffset);
  static constexpr Field oneChain[] = {{8, i32, "UNIT"}, {12, i32, "CTL_AGR"}};
  static constexpr Field severalChains[] = {
      {8, i32, "UNIT"},           {12, perChain, "CTL_LIST"}, {28, i32, "CTL_AGR"},
      {32, perChain, "EXT_LIST"}, {48, i32, "EXT_AGR"},
  };
  const auto chains = record.at<std::uint32_t>(chainCountOffset);
  for (const auto& field : chains > 1 ? severalChains : Fields{oneChain}.first(1 + chains)) {
    into.add(prefix + field.key, readValue(record, field.offset, field.kind));
  }
  return chains == 0 ? kM11UnknownErr : 0;
}

std::int32_t readRSSI(RecordReader record, Dictionary& into) { return readSignal(record, "RSSI_", into); }
std::int32_t readNoise(RecordReader record, Dictionary& into) { return readSignal(record, "NOISE_", into); }

/// Unlike other Booleans, these are true only for 1.
std::int32_t readFactoryMode(RecordReader record, Dictionary& into) {
  for (const auto& field : factoryMode.fields) into.set(field.key, record.at<std::uint8_t>(field.offset) == 1);
  return 0;
}

/// The bits are not shifted: 5 GHz reads as 0 or 2.
std::int32_t readDesenseBands(RecordReader record, Dictionary& into) {
  const auto bands = record.at<std::int32_t>(4);
  into.set("DESENSE_2_4GHZ_ENABLE", bands & 1);
  into.set("DESENSE_5GHZ_ENABLE", bands & 2);
  return 0;
}

constexpr RecordRequest recordRequests[] = {
    {.type = MORVANE80211_IOC_AUTH_TYPE, .record = authType},
    {.type = MORVANE80211_IOC_CHANNEL, .record{sizeof(ChannelData), currentChannelFields}, .fill = versioned},
    {.type = MORVANE80211_IOC_PROTMODE, .record = protectionMode},
    {.type = MORVANE80211_IOC_PHY_MODE, .record{12, phyModeFields}, .fill = marked},
    {.type = MORVANE80211_IOC_RSSI, .record{52}, .fill = versioned, .readRest = readRSSI},
    {.type = MORVANE80211_IOC_NOISE, .record{52}, .fill = versioned, .readRest = readNoise},
    {.type = MORVANE80211_IOC_DEAUTH, .record = deauth},
    {.type = MORVANE80211_IOC_BACKGROUND_SCAN, .record{sizeof(ScanData), backgroundScanFields}},
    {.type = MORVANE80211_IOC_STATS, .record{20, frameCountFields}},
    {.type = MORVANE80211_IOC_LAST_RX_PKT_DATA, .record{24, lastPacketFields}, .fill = versioned},
    {.type = MORVANE80211_IOC_RADIO_INFO, .record{8, radioInfoFields}, .fill = versioned},
    {.type = MORVANE80211_IOC_MPDU, .record = mpdu, .fill = versioned},
    {.type = MORVANE80211_IOC_BLOCK_ACK, .record = blockAck, .fill = versioned},
    {.type = MORVANE80211_IOC_PHY_SUB_MODE,
     .record{phySubMode.length, phySubMode.fields.subspan(1)},
     .fill = versioned,
     .question = phySubMode.fields.first(1)},
    {.type = MORVANE80211_IOC_ROAM_THRESH, .record = roamThreshold, .fill = versioned},
    {.type = MORVANE80211_IOC_VENDOR_DBG_FLAGS, .record = vendorDebug, .fill = marked},
    {.type = MORVANE80211_IOC_LINK_QUAL_EVENT_PARAMS, .record = linkQualityEvent, .fill = versioned},
    {.type = MORVANE80211_IOC_CDD_MODE, .record = cddMode},
    {.type = MORVANE80211_IOC_FACTORY_MODE,
     .record{factoryMode.length},
     .fill = versioned,
     .readRest = readFactoryMode},
    {.type = MORVANE80211_IOC_POWER_DEBUG_INFO, .record{powerDebugLength}, .readRest = readPowerDebugInfo},
    {.type = MORVANE80211_IOC_FENNEL_SYNC_STATE, .record{24, syncStateFields}, .fill = versioned},
    {.type = MORVANE80211_IOC_FENNEL_ELECTION_PARAMS, .record{56, electionFields}, .fill = versioned},
    {.type = MORVANE80211_IOC_DESENSE, .record = desenseLimit, .readRest = readDesenseBands},
    {.type = MORVANE80211_IOC_OFFLOAD_ARP, .record = offloadARP, .fill = versioned},
    {.type = MORVANE80211_IOC_OFFLOAD_NDP, .record = offloadNDP, .fill = versioned},
    {.type = MORVANE80211_IOC_OFFLOAD_SCAN, .record = offloadScan, .fill = versioned},
    {.type = MORVANE80211_IOC_MCS_VHT, .record = mcsVHT, .fill = versioned},
    {.type = MORVANE80211_IOC_PRIVATE_MAC, .record = privateMAC, .fill = versioned},
    {.type = MORVANE80211_IOC_LQM_CONFIG, .record = lqmConfig},
    {.type = MORVANE80211_IOC_BTCOEX_2G_CHAIN_DISABLE, .record = chainDisable, .fill = versioned, .mapsErrors = false},
    {.type = MORVANE80211_IOC_MIMO_STATUS, .record{10, mimoStatusFields}, .fill = marked},
};

std::int32_t fetchFields(const Query& query, MutableBytes record, Fields table, Dictionary& into) {
  const auto status = query.fetch(record);
  if (status == 0) readFields(record, table, into);
  return status;
}

std::int32_t getAccessPointElements(Query& query, Dictionary& into) {
  constexpr std::size_t lengthOffset = 4, elementsOffset = 8;
  auto record = makeRecord(1032, versioned);
  if (const auto status = query.fetch(record)) return status;
  const RecordReader answer{record};
  return parseIEs(answer.bytes(elementsOffset, answer.at<std::uint32_t>(lengthOffset)), into,
                  is6GHzEnabled(query.binding.capabilities));
}

std::int32_t getCurrentNetwork(Query& query, Dictionary& into) {
  ScanRecord record{.ie_len = ScanRecord::elementRoom};
  if (const auto status = query.fetch(platform::mutableBytesOf(record))) return status;
  const auto features = ScanFeatures::fromCapabilities(query.binding.capabilities);
  const auto identity = NetworkIdentity::fromRecord(record, features);
  if (!identity) return kM11FormatErr;
  if (!identity->isFromFILSDiscovery) describeNetwork(record, *identity, features, into);
  return 0;
}

std::int32_t getStationElements(Query& query, Dictionary& dictionary) {
  constexpr Kind elements = data(1024).countedAt(12);
  static constexpr Field answer[] = {{16, elements, "STA_IE_LIST", keepExisting}};
  auto record = makeRecord(1040, versioned);
  if (!writeValue(record, 4, mac, dictionary["STA_MAC"])) return query.refuseQuietly();
  RecordWriter{record}.put<std::uint32_t>(elements.countOffset, elements.size);
  return fetchFields(query, record, answer, dictionary);
}

std::int32_t getStationCounts(Query& query, Dictionary& dictionary) {
  static constexpr Field answer[] = {
      {12, i32, "STA_RXPACKETS"},
      {16, i32, "STA_RXBYTES"},
      {20, i32, "STA_TXPACKETS"},
      {24, i32, "STA_TXBYTES"},
  };
  auto record = makeRecord(28, versioned);
  if (!writeValue(record, 4, mac, dictionary["STATION_MAC"])) return query.refuseQuietly();
  return fetchFields(query, record, answer, dictionary);
}

/// The caller's data is the signature by which the driver finds the element.
std::int32_t getCustomElement(Query& query, Dictionary& dictionary) {
  constexpr Kind signature = data(2048).countedAt(12);
  constexpr std::size_t roomOffset = 16;
  auto record = makeRecord(customElement.length, versioned);
  if (!writeValue(record, 20, signature, dictionary["CUSTOM_IE_DATA"])) return query.refuseQuietly();
  RecordWriter{record}.put<std::uint32_t>(roomOffset, signature.size);
  return fetchFields(query, record, customElement.fields, dictionary);
}

std::int32_t getWakeParameters(Query& query, Dictionary& into) {
  // On the way to the driver, the count and the lengths state the record's capacity.
  auto record = makeRecord(wakeParameters.length, versioned);
  const Array emptyPatterns(wakePatterns.kind.capacity, ByteString(wakePattern.kind.size));
  std::ignore = writeValue(record, wakePatterns.offset, wakePatterns.kind, emptyPatterns);

  return fetchFields(query, record, wakeParameters.fields, into);
}

/// Describes a get whose own function builds and sends the request.
struct ComposedRequest {
  std::int32_t type;
  std::int32_t (*get)(Query&, Dictionary&);
};
constexpr ComposedRequest composedRequests[] = {
    {.type = MORVANE80211_IOC_AP_IE_LIST, .get = getAccessPointElements},
    {.type = MORVANE80211_IOC_WOW_PARAMETERS, .get = getWakeParameters},
    {.type = MORVANE80211_IOC_STA_IE_LIST, .get = getStationElements},
    {.type = MORVANE80211_IOC_STA_STATS, .get = getStationCounts},
    {.type = MORVANE80211_IOC_IE, .get = getCustomElement},
    {.type = MORVANE80211_IOC_CURRENT_NETWORK, .get = getCurrentNetwork},
    {.type = MORVANE80211_IOC_ROAM_PROFILE, .get = getRoamProfile},
    {.type = MORVANE80211_IOC_BTCOEX_PROFILE, .get = getUCMProfile},
    {.type = MORVANE80211_IOC_TRAP_INFO, .get = getTrapInfo},
    {.type = MORVANE80211_IOC_LQM_SUMMARY, .get = getLQMSummary},
};

const RecordRequest* findRecordRequest(std::int32_t type) {
  for (const auto table : {std::span<const RecordRequest>{recordRequests}, nanRequests(), dumpRequests()}) {
    if (const auto* row = rowFor(table, type)) return row;
  }
  return nullptr;
}

}  // namespace

std::int32_t getRecord(const Query& query, const RecordRequest& row, Dictionary& dictionary) {
  // A NAN publish record comes back with its key.
  auto record = platform::crypto::SecretBytes::adopt(makeRecord(row.record.length, row.fill));
  if (!writeFields(record.mutableBytes(), row.question, dictionary)) return kM11ParamErr;
  const auto error = query.send(record.mutableBytes()).error;
  if (error != 0) return row.mapsErrors ? mappedStatus(error) : error;
  readFields(record.bytes(), row.record.fields, dictionary);
  return row.readRest != nullptr ? row.readRest(record.bytes(), dictionary) : 0;
}

std::optional<std::int32_t> getIntoDictionary(Query& query) {
  const auto* record = findRecordRequest(query.type);
  const auto* composed = rowFor(composedRequests, query.type);
  if (record == nullptr && composed == nullptr) return std::nullopt;
  auto* dictionary = query.container<Dictionary>();
  if (dictionary == nullptr) return kM11ParamErr;
  return record != nullptr ? getRecord(query, *record, *dictionary) : composed->get(query, *dictionary);
}

}  // namespace wlanctl
