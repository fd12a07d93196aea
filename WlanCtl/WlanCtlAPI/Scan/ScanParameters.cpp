#include "WlanCtl/WlanCtlAPI/Scan/ScanParameters.h"

#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "platform/drvbus/ChannelFlags.h"
#include "platform/system/System.h"

namespace wlanctl {
namespace {

using namespace fields;
using drvbus::ChannelFlag, drvbus::morvane80211_channel, drvbus::ScanType;
using Plan = drvbus::morvane80211_scan_plan;

constexpr std::size_t mostSSIDs = 9;
constexpr std::size_t mostBSSIDs = 15;

constexpr Field planFields[] = {
    {MEMBER(Plan, scan_type), "SCAN_TYPE", mayBeAbsent},
    {MEMBER(Plan, phy_mode), "SCAN_PHY_MODE", mayBeAbsent},
    {MEMBER(Plan, dwell_time), "SCAN_DWELL_TIME", mayBeAbsent},
    {MEMBER(Plan, rest_time), "SCAN_REST_TIME", mayBeAbsent},
};

constexpr unsigned optionalSwitch = mayBeAbsent | numberAsBoolean;
constexpr Field flagFields[] = {
    {0, bit(1), "SCAN_LOW_PRIORITY", optionalSwitch}, {0, bit(3), "SCAN_INC_OFFCHANNEL_BSS", optionalSwitch},
    {0, bit(5), "SCAN_LOW_LATENCY", optionalSwitch},  {0, bit(6), "SCAN_PRIO_OVERRIDE", optionalSwitch},
    {0, bit(7), "SCAN_IS_THROTTLED", optionalSwitch},
};
constexpr Field flagFields6GHz[] = {
    {0, bit(8), "SCAN_6GHZ_FOLLOWUP", optionalSwitch},
    {0, bit(9), "SCAN_INCL_FILS_DISC_FRAMES", optionalSwitch},
    {0, bit(10), "SCAN_SKIP_FILS_DISC_PERIOD", optionalSwitch},
    {0, bit(11), "SCAN_INCL_ORIG_RNR", optionalSwitch},
};
constexpr std::uint32_t flags6GHz = 0xF00;  // These are the bits of `flagFields6GHz`.

// Each `read` leaves `into` alone when the key is absent, and gives false for a bad value.

bool read(const Dictionary& from, const char* key, const Kind& kind, platform::PlainData auto& into) {
  const Field field[] = {{0, kind, key, optionalSwitch}};
  return writeFields(platform::mutableBytesOf(into), field, from);
}

template <class T>
bool read(const Dictionary& from, const char* key, auto convert, std::optional<T>& into) {
  const auto* value = from.find(key);
  if (value == nullptr) return true;
  into = convert(*value);
  return into.has_value();
}

std::optional<std::string> asSSID(const Value& value) {
  const auto* text = value.get<std::string>();
  return text != nullptr && text->size() <= longestSSID ? std::optional{*text} : std::nullopt;
}

std::optional<MACAddress> asBSSID(const Value& value) {
  const auto* text = value.get<std::string>();
  return text != nullptr ? parseMAC(*text) : std::nullopt;
}

template <class T>
auto listOf(std::optional<T> (*convert)(const Value&), std::size_t most) {
  return [=](const Value& value) -> std::optional<std::vector<T>> {
    const auto* entries = value.get<Array>();
    if (entries == nullptr || entries->size() > most) return std::nullopt;
    std::vector<T> list;
    for (const auto& entry : *entries) {
      auto converted = convert(entry);
      if (!converted) return std::nullopt;
      list.push_back(*std::move(converted));
    }
    return list;
  };
}

bool readTarget(const Dictionary& from, bool has6GHz, ScanTarget& target) {
  const bool isReadable = read(from, "SSID_STR", asSSID, target.ssid) && read(from, "BSSID", asBSSID, target.bssid) &&
                          (!has6GHz || read(from, "SCAN_SHORT_SSID", fieldNumber<std::int32_t>, target.shortSSID)) &&
                          read(from, "SCAN_SSID_LIST", listOf(asSSID, mostSSIDs), target.ssids) &&
                          read(from, "SCAN_BSSID_LIST", listOf(asBSSID, mostBSSIDs), target.bssids);
  return isReadable && !(target.isOneNetwork() && target.hasList()) && !(target.ssid && target.shortSSID);
}

/// A Boolean key can add its flag to "SCAN_FLAGS" but cannot clear it.
bool readFlags(const Dictionary& from, bool has6GHz, std::uint32_t& flags) {
  std::uint32_t switchedOn = 0;
  const auto bytes = platform::mutableBytesOf(switchedOn);
  if (!read(from, "SCAN_FLAGS", i32, flags) || !writeFields(bytes, flagFields, from)) return false;
  if (has6GHz && !writeFields(bytes, flagFields6GHz, from)) return false;
  flags = (flags | switchedOn) & (has6GHz ? ~0U : ~flags6GHz);
  return true;
}

std::optional<morvane80211_channel> asChannel(const Value& entry) {
  const auto number = fieldNumber<std::uint32_t>(entry["CHANNEL"]);
  if (!number) return std::nullopt;
  if (entry["CHANNEL_FLAGS"].isNull()) {
    logger.logError("Missing channel flags for scan channel ({})", *number);
    return morvane80211_channel{1, *number, 0};
  }
  const auto flags = fieldNumber<std::uint32_t>(entry["CHANNEL_FLAGS"]);
  return flags ? std::optional{morvane80211_channel{1, *number, *flags}} : std::nullopt;
}

/// The preferred scanning channels (PSC) of 6 GHz are every fourth 20 MHz channel.
bool isPreferredScanningChannel(const morvane80211_channel& channel) {
  constexpr std::uint32_t first = 5, last = 229, distance = 16;
  return hasFlag(channel.flags, ChannelFlag::width20MHz) && channel.channel <= last &&
         channel.channel % distance == first;
}

/// Scanning all of 6 GHz takes long, so a feature flag must allow it. Otherwise 6 GHz networks are found through the
/// neighbour reports of other bands.
void drop6GHzChannels(std::vector<morvane80211_channel>& channels) {
  const auto is6GHz = [](const auto& channel) { return hasFlag(channel.flags, ChannelFlag::band6GHz); };
  if (std::ranges::none_of(channels, is6GHz)) return;
  const bool allowsPreferred = platform::isFeatureEnabled("WiFi6EStandalone6GHz");
  if (allowsPreferred && platform::isFeatureEnabled("WiFi6EStandalone6GHzNonPSC")) return;

  std::erase_if(channels, [&](const auto& channel) {
    if (!is6GHz(channel) || (allowsPreferred && isPreferredScanningChannel(channel))) return false;
    logger.logError("Excluding 6GHz {}scan channel ({})", allowsPreferred ? "non-PSC " : "", channel.channel);
    return true;
  });
}

bool readChannels(const Dictionary& from, const ScanTarget& target, Plan& plan) {
  const auto* value = from.find("SCAN_CHANNELS");
  if (value == nullptr) return true;
  const auto* entries = value->get<Array>();
  if (entries == nullptr) return false;

  std::vector<morvane80211_channel> channels;
  for (const auto& entry : std::span{*entries}.first(std::min(entries->size(), plan.channels.size()))) {
    const auto channel = asChannel(entry);
    if (!channel) return false;
    channels.push_back(*channel);
  }

  const bool probesOneAccessPoint = target.bssid && plan.scan_type == ScanType::active;
  if (plan.scan_type != ScanType::cached && !probesOneAccessPoint) drop6GHzChannels(channels);
  if (channels.empty() && !entries->empty()) {
    // An empty list would mean all channels.
    plan.scan_type = ScanType::cached;
    channels.push_back({.version = 1});
  }
  std::ranges::copy(channels, plan.channels.begin());
  plan.num_channels = channels.size();
  return true;
}

void putSSIDs(const ScanTarget& target, auto& record) {
  if (!target.ssids) return;
  auto entry = record.ssids.begin();
  for (const auto& ssid : *target.ssids) {
    entry->present = 1;
    entry->length = platform::copyPrefix(entry->ssid, platform::asBytes(ssid));
    ++entry;
  }
  record.ssid_count = target.ssids->size() + 1;
}

}  // namespace

std::optional<ScanParameters> ScanParameters::fromDictionary(const Dictionary& parameters, ByteView capabilities) {
  const bool has6GHz = hasCapability(capabilities, drvbus::Capability::band6GHz);
  ScanParameters scan;
  const bool isValid =
      readTarget(parameters, has6GHz, scan.target) && read(parameters, "SCAN_MERGE", boolean, scan.merges) &&
      read(parameters, "SCAN_CLOSED_NETWORKS", boolean, scan.includesClosed) &&
      read(parameters, "SCAN_NUM_SCANS", i32, scan.passes) && read(parameters, "SCAN_BSS_TYPE", i32, scan.bssType) &&
      writeFields(platform::mutableBytesOf(scan.plan), planFields, parameters) &&
      readChannels(parameters, scan.target, scan.plan) && readFlags(parameters, has6GHz, scan.flags);
  return isValid ? std::optional{std::move(scan)} : std::nullopt;
}

std::optional<drvbus::morvane80211_scan_data> ScanParameters::singleRecord() const {
  if (target.bssids) return std::nullopt;
  drvbus::morvane80211_scan_data record{.version = 1,
                                        .bss_type = bssType,
                                        .bssid = target.bssid.value_or(MACAddress{}),
                                        .plan = plan,
                                        .scan_flags = flags};
  if (target.ssid) record.ssid_len = platform::copyPrefix(record.ssid, platform::asBytes(*target.ssid));
  if (target.shortSSID) {
    record.short_ssid = *target.shortSSID;
    record.ssid_len = sizeof record.short_ssid;
  }
  putSSIDs(target, record);
  return record;
}

drvbus::morvane80211_scan_multiple_data ScanParameters::multipleRecord() const {
  drvbus::morvane80211_scan_multiple_data record{.version = 1, .bss_type = bssType, .plan = plan, .scan_flags = flags};
  putSSIDs(target, record);
  if (target.bssids) {
    std::ranges::copy(*target.bssids, record.bssids.begin());
    record.bssid_count = target.bssids->size() + 1;
  }
  return record;
}

}  // namespace wlanctl
