#include "standins/radiantd/JoinRecorder.h"

namespace standins::radiantd {

bool JoinRecorder::record(const Join& join, const Link& link, const std::optional<Password>& password) {
  const auto& request = join.request;
  const auto& network = *link.network;
  const auto& ssid = network.ssidData;
  const auto* passpoint = std::get_if<authentication::Passpoint>(&request.authentication);
  if (join.origin == Join::Origin::client) known_.noteChoiceOfManaged(ssid, passpoint ? passpoint->domainName : "");
  const auto* known = known_.find(ssid);
  const bool isNew = known == nullptr;
  const bool isAsKnown = !isNew && network.matchesKnownNetworkSecurity(known->security);
  if (network.isIBSS || passpoint != nullptr) return false;
  // With an access point of the same name, any user could otherwise replace a known network's security and password.
  const bool remembers = request.remember && (isNew || join.isByAdministrator || (join.isInvited && isAsKnown));
  if (known_.isManaged(ssid) || (!remembers && !isAsKnown)) return false;

  auto profile = isNew ? RdNetworkProfile{.ssidData = ssid, .addedAt = referenceTime()} : *known;
  (join.origin == Join::Origin::autoJoin ? profile.joinedBySystemAt : profile.joinedByUserAt) = referenceTime();
  // The radio knows whether this access point hides the name, so the client's guess is not needed. Others may hide it.
  profile.isHidden |= link.details.isHidden;
  profile.isPossiblyHidden = false;
  profile.wasCaptive |= link.details.isCaptive;
  profile.captiveStatus = link.details.isCaptive ? CaptiveStatus::captive : CaptiveStatus::notCaptive;
  profile.isStandalone6G = network.channel.band == Band::ghz6 && cache_.isOnlyOn6GHz(ssid);
  if (remembers) {
    profile.isPocketshare |= join.phone.has_value();
    profile.security = link.security();
    // The access point has WPA3 on its 6 GHz band, but may take WPA2 on the others. Anybody could forge such a
    // band later, so a network that is known for WPA3 keeps it.
    const bool isNewToWPA3 =
        profile.security == Security::wpa3Personal && (isNew || known->security != Security::wpa3Personal);
    if (isNewToWPA3 && cache_.hasBandWithWPA2(network)) profile.security = Security::wpa3Transition;
    profile.isSystemMode = familyOf(profile.security) != SecurityFamily::enterprise;
  }
  if (!known_.remember(profile)) return false;
  if (remembers && password) known_.setPassword(ssid, password);

  // The user may have removed the network on another machine meanwhile, and only their own join takes that back.
  if (join.origin == Join::Origin::autoJoin) return false;
  // A cancellation that crosses the answer makes the machine forget a new network, which the cloud would not.
  const TimeInterval timeForCancellation = isNew ? 1s : 0s;
  Timer::scheduleOneShot(timeForCancellation, queue_,
                         [=, this, userID = join.userID] { tellCloud(ssid, isNew, userID); });
  return isNew;
}

void JoinRecorder::tellCloud(const SSID& ssid, bool isNew, std::optional<std::uint32_t> userID) const {
  const auto* profile = known_.find(ssid);
  if (profile == nullptr || profile->isPocketshare) return;
  if (isNew) return agents_.of(userID).call<&UserAgent::addCloudProfile>(*profile);
  agents_.of(userID).call<&UserAgent::updateCloudProfile>(*profile);
}

}  // namespace standins::radiantd
