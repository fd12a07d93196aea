#include "WlanCtl/WlanCtlAPI/Fields/ProfileFields.h"
#include "WlanCtl/WlanCtlAPI/Fields/SettingFields.h"
#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"

// This file holds the rules for Bluetooth coexistence: the older settings (BTC) and the coexistence manager's (UCM).
namespace wlanctl {
namespace {

using namespace fields;
using namespace setFlags;

constexpr Field configurationFields[] = {
    {4, i32, "BTC_CONFIG_ENABLE_2G"},
    {8, i32, "BTC_CONFIG_PROFILE_2G"},
    {12, i32, "BTC_CONFIG_ENABLE_5G"},
    {16, i32, "BTC_CONFIG_PROFILE_5G"},
};

constexpr std::size_t firstProfile = 12, profileSize = 140, mostProfiles = 4;
constexpr Field profilesFields[] = {{4, i32, "BTC_PROF_BAND"}, {8, i32, "BTC_PROF_NUM"}};
constexpr Field profileFields[] = {
    {0, i32, "BTC_PROF_MODE"},
    {4, i32, "BTC_PROF_DESENSE"},
    {8, i32, "BTC_PROF_DESENSE_LEVEL"},
    {12, i32, "BTC_PROF_DESENSE_THRESH_HIGH"},
    {16, i32, "BTC_PROF_DESENSE_THRESH_LOW"},
    {56, i32, "BTC_PROF_WLRSSI_THRESH"},
    {60, i32, "BTC_PROF_WLRSSI_HYST"},
    {64, i32, "BTC_PROF_BTRSSI_THRESH"},
    {68, i32, "BTC_PROF_BTRSSI_HYST"},
};
constexpr Field chainLists[] = {
    {24, i32.times(4).countedAt(20), "BTC_PROF_CHAIN_ACK_ARRAY"},
    {40, i32.times(4).countedAt(20), "BTC_PROF_CHAIN_POWER_OFFSET_ARRAY"},
};
constexpr Field desenseLists[] = {
    {76, i32.times(8).countedAt(72), "BTC_PROF_SISO_RESP_EN_ARRAY"},
    {108, i32.times(8).countedAt(72), "BTC_PROF_MAX_SISO_RESP_POWER_ARRAY"},
};
static_assert(fitsRecord(profileFields, profileSize) && fitsRecord(desenseLists, profileSize));

/// Writes lists that share one count. The caller gives the count, which is limited to the lists' capacity.
bool writeLists(RecordWriter slot, Fields lists, const char* countKey, const Value& profile) {
  const auto stated = fieldNumber<std::uint32_t>(profile[countKey]);
  return stated && std::ranges::all_of(lists, [&](const Field& list) {
           const auto count = std::min(*stated, list.kind.capacity);
           const auto given = entriesOf(profile[list.key]);
           return count == 0 || (given.size() >= count &&
                                 writeValue(slot, list.offset, list.kind, Array(given.begin(), given.begin() + count)));
         });
}

std::int32_t fillProfiles(SetCall& call) {
  const auto bands = call.written().at<std::uint32_t>(4);
  const auto count = call.written().at<std::uint32_t>(8);
  const auto profiles = entriesOf(call.object()["BTC_PROF_PROFILES"]);
  if ((bands & profile_bands::on2_4GHz) != 0 && (bands & profile_bands::on5GHz) != 0) return kM11ParamErr;
  if (count == 0 || count > mostProfiles || count > profiles.size()) return kM11ParamErr;

  for (std::size_t index = 0; index < count; ++index) {
    const auto slot = call.record().bytes(firstProfile + index * profileSize, profileSize);
    const auto& profile = profiles[index];
    if (!writeEntries(slot, profileFields, profile) || !writeLists(slot, chainLists, "BTC_PROF_NUM_CHAINS", profile) ||
        !writeLists(slot, desenseLists, "BTC_PROF_NUM_DESENSE_LEVELS", profile)) {
      return kM11ParamErr;
    }
  }
  return 0;
}

std::int32_t writeChains(RecordWriter record, std::uint16_t version, const Array& chains) {
  using namespace ucm_profile;
  if (chains.size() > mostChains) return kM11ParamErr;
  record.put<std::uint8_t>(chainCountOffset, chains.size());
  for (auto offset = chainsOffset; const auto& chain : chains) {
    if (chain.isNull()) return kM11NoMemoryErr;
    const auto entry = record.bytes(offset, chainSize);
    if (!writeEntries(entry, chainDesenseFields(version), chain) || !writeEntries(entry, chainPowerFields, chain)) {
      return kM11ParamErr;
    }
    offset += chainSize;
  }
  return 0;
}

/// Only version 2 must have the hybrid antenna setting, but a profile that was read with one keeps it.
std::int32_t fillManagerProfile(SetCall& call) {
  using ucm_profile::hybridAntennaFields;
  const auto version = call.written().at<std::uint16_t>(0);
  const auto& profile = call.dictionary();
  const bool hasHybridAntenna = version == 2 || profile.contains(hybridAntennaFields[0].key);
  if (hasHybridAntenna && !writeFields(call.record(), hybridAntennaFields, profile)) return kM11ParamErr;

  const auto& chains = profile["UCM_CHAIN_ATTR"];
  const auto* entries = chains.get<Array>();
  return entries != nullptr ? writeChains(call.record(), version, *entries) : require(chains.isNull());
}

constexpr SetRule coexistenceRuleTable[] = {
    {.type = MORVANE80211_IOC_BTCOEX_PROFILES,
     .takes = Takes::dictionary,
     .record{572, profilesFields},
     .flags = unmapped,
     .fill = fillProfiles},
    {.type = MORVANE80211_IOC_BTCOEX_CONFIG,
     .takes = Takes::dictionary,
     .record{20, configurationFields},
     .flags = unmapped},
    {.type = MORVANE80211_IOC_BTCOEX_PROFILE,
     .takes = Takes::dictionary,
     .record{ucm_profile::recordLength, ucm_profile::commonFields},
     .flags = unmapped,
     .fill = fillManagerProfile},
    {.type = MORVANE80211_IOC_BTCOEX_2G_CHAIN_DISABLE,
     .takes = Takes::dictionary,
     .record = chainDisable,
     .flags = unmapped},
};

}  // namespace

SetRules coexistenceRules() { return coexistenceRuleTable; }

}  // namespace wlanctl
