#include "WlanCtl/WlanCtlAPI/Fields/ProfileFields.h"
#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"

namespace wlanctl {
namespace {

using namespace fields;

/// The driver's roam record.
struct RoamRequest {
  std::uint32_t version = 1;
  bool hasChannel = false;
  std::uint8_t bandOfChannel = 0;
  bool hasBand = false;
  std::uint8_t channelOrBand = 0;
  MACAddress bssid{};
  std::uint16_t pad = 0;
  std::uint32_t flags = 0;
};
static_assert(sizeof(RoamRequest) == 20);

void logProgress(std::string_view text, std::source_location where = std::source_location::current()) {
  logger.log("{}:{} WiFiRoam : {}", setFunctionName, where.line(), text);
}

bool readTarget(const Value* target, RoamRequest& request) {
  logProgress(fmt::format("Processing MORVANE80211_IOC_ROAM dataRef:{}", fmt::ptr(target)));
  if (target == nullptr) return false;
  const bool isText = target->kind() == Value::Kind::text;
  logProgress(isText                                ? "BSSID is a string"
              : target->kind() == Value::Kind::data ? "BSSID is data"
                                                    : "BSSID is of an unexpected type");
  return writeValue(MutableBytes{request.bssid}, 0, isText ? mac : data(sizeof(MACAddress)), *target);
}

/// Returns false if the value is present but is not a number that fits `T`.
template <class T>
bool readOptional(const Value& value, std::optional<T>& number) {
  number = fieldNumber<T>(value);
  return number || value.isNull();
}

/// A roam may be limited to a channel or to a band, but not to both. Channel 0 means no channel.
bool readDestination(const Dictionary& given, RoamRequest& request) {
  constexpr std::uint8_t highestBand = 4;
  std::optional<std::uint8_t> channel, bandOfChannel, band;
  if (!readOptional(given["CHANNEL"], channel) || !readOptional(given["BAND_FOR_CHANNEL"], bandOfChannel) ||
      !readOptional(given["BAND_PREFERENCE"], band)) {
    return false;
  }
  if (band && channel.value_or(0) != 0) {
    logProgress("Invalid config. Contains both channel and band. Exiting!");
    return false;
  }
  if (band > highestBand) {
    logProgress(fmt::format("Invalid band in setRoam :{} ", *band));
    return false;
  }

  request.hasChannel = channel && !band;
  request.hasBand = band.has_value();
  request.channelOrBand = band.value_or(channel.value_or(0));
  if (channel) logProgress(fmt::format("Channel present in setRoam :{} ", *channel));
  if (channel && bandOfChannel) {
    request.bandOfChannel = *bandOfChannel;
    logProgress(fmt::format("Band for the channel present in setRoam :{} ", *bandOfChannel));
  }
  if (band) logProgress(fmt::format("Band present in setRoam :{} ", *band));
  return true;
}

std::int32_t fillRoam(SetCall& call) {
  logProgress("Processing MORVANE80211_IOC_ROAM");
  const auto* given = call.object().get<Dictionary>();
  if (given == nullptr) {
    logProgress("Null request dictionary! ");
    return kM11ParamErr;
  }
  RoamRequest request;
  std::optional<std::uint32_t> flags;
  if (!readTarget(given->find("BSSID"), request) || !readDestination(*given, request) ||
      !readOptional((*given)["ROAM_FLAGS"], flags)) {
    return kM11ParamErr;
  }
  request.flags = flags.value_or(0);
  if (flags) logProgress(fmt::format("roaming flags present in setRoam :{} ", *flags));
  call.record().put<RoamRequest>(0, request);
  return 0;
}

std::int32_t fillRoamProfiles(SetCall& call) {
  using namespace roam_profile;
  const auto band = bandOf(call.dictionary());
  const auto count = fieldNumber<std::uint32_t>(call.object()["ROAM_PROF_NUM"]).value_or(0);
  const auto profiles = entriesOf(call.object()["ROAM_PROF"]);
  if (!band || count == 0 || count > mostSlots || count > profiles.size()) return kM11ParamErr;
  call.record().put<std::uint32_t>(bandOffset, *band);
  call.record().put<std::uint32_t>(countOffset, count);

  const bool has6GHz = hasCapability(call.handle.binding()->capabilities, drvbus::Capability::band6GHz);
  for (std::size_t index = 0; index < count; ++index) {
    const auto slot = call.record().bytes(slotsOffset + index * slotSize, slotSize);
    for (const auto table : {Fields{slotFields}, ownBoostFields(*band), has6GHz ? slot6GHzFields : Fields{}}) {
      if (!writeEntries(slot, table, profiles[index])) return kM11ParamErr;
    }
  }
  return 0;
}

constexpr SetRule roamingRuleTable[] = {
    {.type = MORVANE80211_IOC_ROAM, .takes = Takes::anything, .record{sizeof(RoamRequest)}, .fill = fillRoam},
    {.type = MORVANE80211_IOC_ROAM_PROFILE,
     .takes = Takes::dictionary,
     .record{roam_profile::recordLength},
     .flags = setFlags::unmapped,
     .fill = fillRoamProfiles},
};

}  // namespace

SetRules roamingRules() { return roamingRuleTable; }

}  // namespace wlanctl
