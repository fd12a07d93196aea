#include "WlanCtl/WlanCtlAPI/Ranging/RangingRecord.h"
#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"

// This file holds the rules for ranging and sensing.
namespace wlanctl {
namespace {

using namespace fields;
using namespace setFlags;

constexpr Field followModeFields[] = {
    {4, i32, "MORVANE80211KEY_RANGING_FOLLOW_MODE", mayBeAbsent},
    {8, i32, "MORVANE80211KEY_RANGING_FOLLOW_MODE_BAND", mayBeAbsent},
};

/// The call's `index` switches ranging on or off for the listed peers. The list may be empty.
std::int32_t fillRangingPeers(SetCall& call) {
  call.word = call.index;
  return require(ranging::writePeers(call.record(), call.object()));
}

/// The call's `index` switches the identifier on or off. The identifier is the first six bytes of a text or of data.
std::int32_t fillRangingIdentifier(SetCall& call) {
  call.word = call.index;
  call.record().put<std::int32_t>(4, call.index);
  if (call.index == 0) return 0;
  if (call.object().get<Dictionary>() == nullptr) return kM11ParamErr;

  const auto& token = call.object()["RANGING_TOKEN_ID"];
  const auto field = call.record().bytes(8, 6);
  if (const auto* characters = token.get<std::string>()) {
    platform::copyPrefix(field, platform::asBytes(*characters));
  } else if (const auto* bytes = token.get<ByteString>()) {
    platform::copyPrefix(field, *bytes);
  } else {
    return require(token.isNull());
  }
  return 0;
}

constexpr const char* matchAddressKey = "SENSING_PARAMS_MATCH_MAC_ADDRESS";
constexpr Field sensingFields[] = {
    {4, i32, "SENSING_PARAMS_TIMEOUT", mayBeAbsent | lenient},
    {8, i32, "SENSING_PARAMS_NUMBER_OF_REPORTS", mayBeAbsent | lenient},
    {12, i32, "SENSING_PARAMS_MATCH_FRAME_TYPE", mayBeAbsent | lenient},
    {20, mac, matchAddressKey, mayBeAbsent | lenient},
};
constexpr RecordLayout sensing{28, sensingFields};

/// Nothing is refused: what is missing or unreadable stays 0.
std::int32_t fillSensing(SetCall& call) {
  const bool filtersByAddress = call.object()[matchAddressKey] != Value{"00:00:00:00:00:00"};
  call.record().put<std::uint32_t>(16, filtersByAddress);
  std::ignore = writeEntries(call.record(), sensingFields, call.object());
  return 0;
}

std::int32_t noteSensing(SetCall& call) {
  call.handle.sensingActive = call.type == Request{MORVANE80211_IOC_SENSING_ENABLE};
  return 0;
}

constexpr SetRule rangingRuleTable[] = {
    {.type = MORVANE80211_IOC_RANGING_ENABLE,
     .takes = Takes::anything,
     .record{ranging::recordSize},
     .fill = fillRangingPeers},
    {.type = MORVANE80211_IOC_SET_RANGING_IDENTIFIER,
     .takes = Takes::anything,
     .record{16},
     .fill = fillRangingIdentifier},
    {.type = MORVANE80211_IOC_SET_RANGING_FOLLOW_MODE,
     .takes = Takes::dictionary,
     .record{12, followModeFields},
     .flags = needsSize},
    {.type = MORVANE80211_IOC_SENSING_ENABLE,
     .takes = Takes::anything,
     .record{sensing.length},
     .fill = fillSensing,
     .finish = noteSensing},
    {.type = MORVANE80211_IOC_SENSING_DISABLE,
     .takes = Takes::anything,
     .record{sensing.length},
     .finish = noteSensing},
};

}  // namespace

SetRules rangingRules() { return rangingRuleTable; }

}  // namespace wlanctl
