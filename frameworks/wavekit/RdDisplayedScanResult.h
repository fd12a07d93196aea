#pragma once

#include "frameworks/wavekit/RdInterface.h"

namespace wavekit {

/// The sections of a list of networks, in the order in which they are shown.
enum class GroupTag : std::uint8_t { hotspots = 0, known = 1, others = 2, computerToComputer = 3 };

/// One row of a list of networks. It has a network, or a phone, or only a profile for a network that the user names.
struct RdDisplayedScanResult {
  std::string displayName;
  GroupTag groupTag = GroupTag::others;
  std::optional<RdNetwork> network;
  std::optional<RdNetworkProfile> profile;
  std::optional<RdTetherDevice> tetherDevice;

  /// Makes a row among the known networks that has no profile.
  static RdDisplayedScanResult of(const RdNetwork& network);

  bool mayBeHidden() const { return profile && profile->mayBeHidden(); }
  bool operator==(const RdDisplayedScanResult&) const = default;
};
BOOST_DESCRIBE_STRUCT(RdDisplayedScanResult, (), (displayName, groupTag, network, profile, tetherDevice))

using DisplayedScanResults = std::vector<RdDisplayedScanResult>;

/// Everything from which the list is made.
struct Surroundings {
  std::span<const RdNetwork> networks;
  std::span<const RdANQPElements> anqpElements;
  std::span<const RdTetherDevice> tetherDevices;
  std::span<const RdNetworkProfile> profiles;
  const RdInterface& interface;
};

/// Makes one row for each phone, and one for each name and kind of security, with the strongest access point, or with
/// the joined one. Networks without a name have no row.
DisplayedScanResults displayedScanResults(const Surroundings& surroundings, bool noBSSID);

}  // namespace wavekit
