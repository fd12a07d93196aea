#include "standins/radiantd/JoinRecorder.h"

#include "platform/desktop/Seat.h"
#include "platform/system/Users.h"

namespace standins::radiantd {

namespace {

/// What a successful join changes in the record of its network.
enum class Change {
  none,
  visit,       ///< The dates, and what the link has shown.
  definition,  ///< Also the security and the password.
};

/// With an access point of the same name, any user could otherwise replace the security and password of a network that
/// others join too, or that has taken whoever is at the machine online by itself.
Change changeBy(const Join& join, const RdNetwork& joined, const RdNetworkProfile* known) {
  const bool isAsKnown = known != nullptr && joined.matchesKnownNetworkSecurity(known->security);
  const auto active = activeUser();
  const bool isOwn = known != nullptr && known->userID == join.userID && (!active || active == join.userID);
  const bool mayDefine = known == nullptr || join.isByAdministrator || ((join.isInvited || isOwn) && isAsKnown);
  if (join.request.remember && mayDefine) return Change::definition;
  return isAsKnown ? Change::visit : Change::none;
}

/// A network of several users belongs to none of them, so that one's cloud account cannot take it from the others. One
/// that came without an owner, as from the cloud, is the administrators'.
std::optional<std::uint32_t> ownerAfter(const Join& join, const RdNetworkProfile* known,
                                        const std::vector<RdNetworkProfile>& all) {
  if (known == nullptr || known->userID == join.userID) return join.userID;
  if (join.isByAdministrator) return known->userID ? rootUserID : join.userID;
  // Two users who share ever more networks would otherwise push out those that others share.
  constexpr int mostShared = 50;
  const bool mayShare = std::ranges::count(all, rootUserID, &RdNetworkProfile::userID) < mostShared;
  return mayShare ? rootUserID : known->userID;
}

/// Returns the date of a join that has just ended. It comes after all earlier choices, however wrong the clock is.
double dateOfJoin(const std::vector<RdNetworkProfile>& all) {
  auto date = referenceTime();
  for (const auto& profile : all) {
    if (const auto earlier = lastChosenAt(profile)) date = std::max(date, *earlier + 1);
  }
  return date;
}

/// An access point with WPA3 on its 6 GHz band may take WPA2 on the others. Anybody could forge such a band later, so a
/// network that is known for WPA3 keeps it.
Security securityToRemember(Security joined, const RdNetworkProfile* known, bool takesWPA2OnOtherBand) {
  const bool isNewToWPA3 =
      joined == Security::wpa3Personal && (known == nullptr || known->security != Security::wpa3Personal);
  return isNewToWPA3 && takesWPA2OnOtherBand ? Security::wpa3Transition : joined;
}

}  // namespace

bool JoinRecorder::record(const Join& join, const Link& link, const std::optional<Password>& password) {
  const auto& network = *link.network;
  const auto& ssid = network.ssidData;
  const auto* passpoint = std::get_if<authentication::Passpoint>(&join.request.authentication);
  // The radio knows whether this access point hides the name, so the client's guess is not needed.
  const auto noteVisit = [&](RdNetworkProfile& profile) {
    // Picking a phone is no choice of its network, which the machine would otherwise join also at home.
    const bool isChoice = !join.isAutomatic && !join.phone;
    (isChoice ? profile.joinedByUserAt : profile.joinedBySystemAt) = dateOfJoin(known_.all());
    profile.isHidden = link.details.isHidden || cache_.hasOtherHiddenAccessPoint(network);
    profile.isPossiblyHidden = false;
  };
  known_.changeManaged(ssid, passpoint ? passpoint->domainName : "", noteVisit);
  if (network.isIBSS || passpoint != nullptr || known_.isManaged(ssid)) return false;
  const auto* known = known_.find(ssid);
  const bool isNew = known == nullptr;
  const auto change = changeBy(join, network, known);
  if (change == Change::none) return false;

  // A phone can have the name of the network at home, which is still to be joined automatically.
  auto profile =
      isNew ? RdNetworkProfile{.ssidData = ssid, .isPocketshare = join.phone.has_value(), .addedAt = referenceTime()}
            : *known;
  noteVisit(profile);
  if (join.request.remember) profile.userID = ownerAfter(join, known, known_.all());
  profile.wasCaptive |= link.details.isCaptive;
  profile.captiveStatus = link.details.isCaptive ? CaptiveStatus::captive : CaptiveStatus::notCaptive;
  profile.isStandalone6G = network.channel.band == Band::ghz6 && cache_.isOnlyOn6GHz(ssid);
  if (change == Change::definition) {
    const auto security = securityToRemember(link.security(), known, cache_.hasBandWithWPA2(network));
    // Only an administrator could take a raised security back, and not every access point of a network may have it.
    const bool mayRaise = join.isInvited && std::is_gt(compareSecurity(security, profile.security));
    if (isNew || join.isByAdministrator || mayRaise) profile.security = security;
    profile.isSystemMode = familyOf(profile.security) != SecurityFamily::enterprise;
  }
  // The user may have removed the network on another machine meanwhile, and only their own join takes that back.
  known_.remember(profile, join.isAutomatic ? std::nullopt : join.userID);
  if (change == Change::definition && password) known_.setPassword(ssid, password);
  // A cancellation that crosses the answer makes the machine forget a new network, which the cloud would not.
  const TimeInterval timeForCancellation = isNew ? 1s : 0s;
  Timer::scheduleOneShot(timeForCancellation, queue_, [this] { tellCloud(); });
  return isNew;
}

void JoinRecorder::tellCloud() {
  known_.tellCloud([this](const CloudNews& news, const RdNetworkProfile& profile) {
    const auto agent = agents_.of(news.userID);
    news.isNew ? agent.call<&UserAgent::addCloudProfile>(profile) : agent.call<&UserAgent::updateCloudProfile>(profile);
    return bool{agent};
  });
}

}  // namespace standins::radiantd
