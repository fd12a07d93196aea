#include "zevovaze/Cloud/CloudRecord.h"

#include <cmath>

#include "zevovaze/Cloud/CloudSecurity.h"

namespace zevovaze {
namespace {

using namespace platform;
using namespace wavekit;

constexpr double secondsPerWeek = 604800;

constexpr auto nameKey = "SSID_STR";
constexpr auto hiddenKey = "UserDirected";
constexpr auto enabledKey = "enabled";
constexpr auto captiveKey = "IS_NETWORK_CAPTIVE";
constexpr auto privacyProxyKey = "IS_PRIVACY_PROXY_ENABLED";

constexpr std::pair<const char*, std::optional<double> RdNetworkProfile::*> dateFields[] = {
    {"AddedAt", &RdNetworkProfile::addedAt},
    {"UserJoinedAt", &RdNetworkProfile::joinedByUserAt},
    {"UserPreferredTimestamp", &RdNetworkProfile::preferredAt},
};

constexpr std::pair<const char*, Attribute RdNetworkProfile::*> attributeFields[] = {
    {"IS_MOVING", &RdNetworkProfile::moving},
    {"IS_PUBLIC", &RdNetworkProfile::isPublic},
};

bool isSyncableName(const SSID& ssid) { return ssid.size() <= longestSSID && stringFromData(ssid); }

bool wouldWeaken(Security known, Security proposed) {
  // A record without security keys reads as open, so it changes no other kind, not even an unknown one.
  if (proposed == Security::none) return known != Security::none;
  // With a shared password in place of 802.1X, anybody who knows that password could pose as the network.
  if (familyOf(known) == SecurityFamily::enterprise && familyOf(proposed) != SecurityFamily::enterprise) return true;
  // A network known for WPA3 with 802.1X is also joined by WPA2, one known for WPA3 with a password never.
  if (known == Security::wpa3Personal && proposed == Security::wpa3Enterprise) return true;
  return std::is_lt(compareSecurity(proposed, known));
}

/// Reads what a machine takes from the cloud only once, and decides by itself from then on.
RdNetworkProfile newProfile(SSID ssid, const Dictionary& record, Security former) {
  const auto isHidden = record[hiddenKey].as<bool>();
  RdNetworkProfile profile{.ssidData = std::move(ssid),
                           .security = former,
                           .isHidden = isHidden.value_or(false),
                           .isPossiblyHidden = !isHidden,
                           .isDisabled = record[enabledKey] == false,
                           .addedBy = AddedBy::cloud};
  if (const auto isCaptive = record[captiveKey].as<bool>()) {
    profile.captiveStatus = *isCaptive ? CaptiveStatus::captive : CaptiveStatus::notCaptive;
  }
  return profile;
}

}  // namespace

std::optional<Dictionary> cloudRecordOf(const RdNetworkProfile& profile) {
  if (!isSyncableName(profile.ssidData)) return std::nullopt;
  Dictionary record{{nameKey, asText(profile.ssidData)},
                    {enabledKey, !profile.isDisabled},
                    {"IS_NETWORK_CONFIGURED", profile.payloadIdentifier.has_value()},
                    {"IS_NETWORK_CUSTOMIZED", false},
                    {privacyProxyKey, profile.isPrivacyProxyEnabled}};
  writeSecurity(profile.security, record);
  if (!profile.isPossiblyHidden) record.set(hiddenKey, profile.isHidden);
  if (profile.captiveStatus != CaptiveStatus::undetermined) {
    record.set(captiveKey, profile.captiveStatus == CaptiveStatus::captive || profile.wasCaptive);
  }
  if (profile.joinedBySystemAt) {
    const auto week = Value{std::floor(*profile.joinedBySystemAt / secondsPerWeek)}.number<std::int64_t>();
    if (week) record.set("lastJoinedBySystemAtWeek", *week);
  }
  for (const auto& [key, member] : dateFields) {
    if (profile.*member) record.set(key, Date{*(profile.*member)});
  }
  for (const auto& [key, member] : attributeFields) {
    if (profile.*member != Attribute::unset) record.set(key, profile.*member == Attribute::yes);
  }
  return record;
}

std::optional<RdNetworkProfile> profileOf(const Dictionary& record, std::span<const RdNetworkProfile> knownProfiles,
                                          Security former) {
  const auto ssid = copyOf(asBytes(record[nameKey].as<std::string>().value_or("")));
  if (!isSyncableName(ssid)) return std::nullopt;
  const auto* known = RdFindNetworkProfile(knownProfiles, ssid);
  auto profile = known != nullptr ? *known : newProfile(ssid, record, former);

  // Whoever can write to the account could otherwise make this machine join an impostor of a known network.
  if (const auto security = readSecurity(record); !wouldWeaken(profile.security, security)) {
    profile.security = security;
    if (!isEAPRecord(record)) profile.isSystemMode = true;
  }
  for (const auto& [key, member] : dateFields) {
    if (const auto date = record[key].as<Date>()) profile.*member = date->referenceTime;
  }
  profile.isPrivacyProxyEnabled = record[privacyProxyKey].as<bool>().value_or(profile.isPrivacyProxyEnabled);
  for (const auto& [key, member] : attributeFields) {
    const auto isSo = record[key].as<bool>();
    profile.*member = !isSo ? Attribute::unset : *isSo ? Attribute::yes : Attribute::no;
  }
  return profile;
}

}  // namespace zevovaze
