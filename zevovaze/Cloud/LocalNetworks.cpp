#include "zevovaze/Cloud/LocalNetworks.h"

#include "platform/queue/WaitForResult.h"
#include "platform/system/Users.h"
#include "zevovaze/Cloud/CloudRecord.h"

namespace zevovaze {
namespace {

constexpr TimeInterval longestLocalChange = 30s;

}  // namespace

bool LocalNetworks::addLocalNetwork(const SSID& ssid, const Dictionary& record, Security former) {
  const auto start = [&](const Settled& settled) {
    context_.runBlocking([ssid] { return wifiCredstore::findPassword(ssid).secret; },
                         [=, this](const auto& password) { remember(record, former, password, settled); });
  };
  return waitForResult<bool>(longestLocalChange, start).value_or(false);
}

bool LocalNetworks::removeLocalNetwork(const SSID& ssid) {
  const auto start = [&](const Settled& settled) {
    context_.runBlocking([this, ssid] { return context_.secrets->setPassword(ssid, std::nullopt); },
                         [this, ssid, settled](CredentialStatus) { forget(ssid, settled); });
  };
  return waitForResult<bool>(longestLocalChange, start).value_or(false);
}

bool LocalNetworks::hasCredential(const RdNetworkProfile& profile) {
  return wifiCredstore::findPassword(profile.ssidData).secret.has_value();
}

std::optional<RdNetworkProfile> LocalNetworks::cloudRecordToProfile(const Dictionary& record) {
  return profileOf(record);
}

std::optional<Dictionary> LocalNetworks::profileToCloudRecord(const RdNetworkProfile& profile) {
  return cloudRecordOf(profile);
}

std::optional<std::vector<RdNetworkProfile>> LocalNetworks::copyLocalNetworks() {
  return waitForResult<std::optional<std::vector<RdNetworkProfile>>>([this](auto done) {
    context_.queue.async(
        [this, done] { done(isRadioPresent() ? std::optional{context_.wifi.allNetworkProfiles()} : std::nullopt); });
  });
}

void LocalNetworks::log(std::string_view message) { logger.log("{}", message); }

void LocalNetworks::remember(const Dictionary& record, Security former, const std::optional<Password>& password,
                             const Settled& settled) {
  if (!isRadioPresent()) return settled(false);
  auto& wifi = context_.wifi;
  // The record meets the known profile only now, so that it cannot undo what the user has changed meanwhile.
  const auto profile = profileOf(record, wifi.allNetworkProfiles(), former);
  if (!profile || (profile->security == Security::wpa3Personal && !wifi.interface().has(Capability::wpa3))) {
    return settled(true);
  }
  // Passwords do not travel with the records, so the user's may be older than the one with which the machine joins.
  const auto* known = RdFindNetworkProfile(wifi.allNetworkProfiles(), profile->ssidData);
  const bool keepsPassword = known != nullptr && familyOf(known->security) == SecurityFamily::personal;
  // The password goes first, because a change that is repeated after an interruption may find the network known.
  if (password && !keepsPassword) wifi.setWiFiPasswordInSystemCredstore(profile->ssidData, password);
  wifi.rememberWiFiProfile(*profile, ProfileEvent::addedInCloud, settling(settled));
}

void LocalNetworks::forget(const SSID& ssid, const Settled& settled) {
  if (!isRadioPresent()) return settled(false);
  // One user's account does not decide about a network that another user of this machine has joined.
  const auto* known = RdFindNetworkProfile(context_.wifi.allNetworkProfiles(), ssid);
  if (known != nullptr && known->userID.value_or(currentUserID()) != currentUserID()) return settled(true);
  context_.wifi.forgetWiFiProfile(ssid, ProfileEvent::removedInCloud);
  context_.wifi.setWiFiPasswordInSystemCredstore(ssid, std::nullopt, settling(settled));
}

bool LocalNetworks::isRadioPresent() const { return context_.wifi.interface().isDeviceAttached; }

Completion LocalNetworks::settling(Settled settled) {
  return [settled = std::move(settled)](const Outcome& error) {
    const bool isDaemonGone = error && error->domain == posixErrorDomain && error->code == errors::notConnected;
    settled(!isDaemonGone);
  };
}

}  // namespace zevovaze
