/*
 * Finds the remembered network that fits one on the air, by exact name or by what a Passpoint
 * operator announces, and returns a pointer into the caller's profiles, valid only as long as they
 * are.
 */
#include "frameworks/wavekit/RdNetworkProfile.h"

#include <algorithm>

#include "platform/text/Unicode.h"

namespace wavekit {
namespace {

bool haveNameInCommon(std::span<const std::string> ours, std::span<const std::string> theirs) {
  return std::ranges::find_first_of(ours, theirs, {}, platform::lowercased, platform::lowercased) != ours.end();
}

}  // namespace

const RdNetworkProfile* RdFindNetworkProfile(std::span<const RdNetworkProfile> profiles, const SSID& ssid) {
  const auto found = std::ranges::find(profiles, ssid, &RdNetworkProfile::ssidData);
  // A Passpoint profile may have no name, so without the second test a hidden network would match
  // it.
  return found != profiles.end() && !ssid.empty() ? &*found : nullptr;
}

const RdNetworkProfile* RdFindPasspointNetworkProfile(std::span<const RdNetworkProfile> profiles,
                                                      const RdANQPElements& elements) {
  const RdNetworkProfile* roamingPartner = nullptr;
  for (const auto& profile : profiles) {
    if (!profile.isPasspoint) continue;
    // A shared domain name wins at once, even over an earlier profile that shares only a realm or
    // a consortium. The first of those is kept until the loop ends.
    if (haveNameInCommon({&profile.domainName, 1}, elements.domainNames)) return &profile;
    if (roamingPartner == nullptr && (haveNameInCommon(profile.naiRealms, elements.naiRealms) ||
                                      haveNameInCommon(profile.roamingConsortia, elements.roamingConsortia))) {
      roamingPartner = &profile;
    }
  }
  return roamingPartner;
}

}  // namespace wavekit
