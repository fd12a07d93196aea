#pragma once

#include "frameworks/wavekit/RdNetwork.h"

namespace wavekit {

enum class CaptiveStatus : std::uint8_t { undetermined = 0, notCaptive = 1, captive = 2 };
/// A property of a network that the user may have stated.
enum class Attribute : std::uint8_t { unset = 0, yes = 1, no = 2 };
enum class AddedBy : std::uint8_t { user = 0, cloud = 3 };

/// A network that the machine remembers. Times are in seconds since 2001-01-01 UTC.
struct RdNetworkProfile {
  SSID ssidData;
  Security security = Security::none;
  bool isSystemMode = false;  ///< The machine joins it without a user's credentials.
  bool isHidden = false;
  bool isPossiblyHidden = false;
  bool isDisabled = false;  ///< It is never joined automatically.
  CaptiveStatus captiveStatus = CaptiveStatus::undetermined;
  bool wasCaptive = false;
  bool isStandalone6G = false;  ///< Its name has been heard on 6 GHz only.
  bool isPocketshare = false;   ///< It is a phone's hotspot.

  bool isPasspoint = false;
  std::string domainName;
  std::vector<std::string> naiRealms;
  std::vector<std::string> roamingConsortia;

  AddedBy addedBy = AddedBy::user;
  std::optional<std::uint32_t> userID;  ///< The user who wants it remembered, or root if several do.
  std::optional<double> addedAt;
  std::optional<double> joinedByUserAt;
  std::optional<double> joinedBySystemAt;
  std::optional<double> preferredAt;
  bool isPrivacyProxyEnabled = false;
  Attribute moving = Attribute::unset;
  Attribute isPublic = Attribute::unset;
  std::optional<std::string> payloadIdentifier;  ///< Names the managed profile that it came from.

  bool mayBeHidden() const { return isHidden || isPossiblyHidden; }
  bool operator==(const RdNetworkProfile&) const = default;
};
BOOST_DESCRIBE_STRUCT(RdNetworkProfile, (),
                      (ssidData, security, isSystemMode, isHidden, isPossiblyHidden, isDisabled, captiveStatus,
                       wasCaptive, isStandalone6G, isPocketshare, isPasspoint, domainName, naiRealms, roamingConsortia,
                       addedBy, userID, addedAt, joinedByUserAt, joinedBySystemAt, preferredAt, isPrivacyProxyEnabled,
                       moving, isPublic, payloadIdentifier))

// Both return null if no profile fits.
const RdNetworkProfile* RdFindNetworkProfile(std::span<const RdNetworkProfile> profiles, const SSID& ssid);
const RdNetworkProfile* RdFindPasspointNetworkProfile(std::span<const RdNetworkProfile> profiles,
                                                      const RdANQPElements& elements);

}  // namespace wavekit
