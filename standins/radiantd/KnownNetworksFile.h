#pragma once

#include "standins/radiantd/Base.h"

namespace standins::radiantd {

/// The hotspot of a phone.
struct Hotspot {
  SSID ssid;
  std::string deviceIdentifier;  ///< The phone's.
};
BOOST_DESCRIBE_STRUCT(Hotspot, (), (ssid, deviceIdentifier))

/// A network that a user has joined or entered, which their cloud account does not know yet.
struct CloudNews {
  SSID ssid;
  std::uint32_t userID = 0;
  bool isNew = false;  ///< The machine did not know the network before.
};
BOOST_DESCRIBE_STRUCT(CloudNews, (), (ssid, userID, isNew))

/// The content of radiantd.known-networks.json in the state directory. Its keys are the names of the members here and
/// in `RdNetworkProfile`. A missing key has its default and an unknown one is skipped, so members may come and go.
struct KnownNetworksFile {
  /// A damaged file is set aside and counts as empty. Throws `FileError`.
  static KnownNetworksFile read();
  /// Returns 0, or the number of the `FileError`.
  std::int32_t write() const;

  std::vector<RdNetworkProfile> profiles;
  std::vector<RdNetworkProfile> managed;  ///< Those of the settings, for what their joins have shown.
  std::vector<Hotspot> hotspots;          ///< The one that was last switched on for a join comes last.
  std::vector<CloudNews> cloudNews;
};
BOOST_DESCRIBE_STRUCT(KnownNetworksFile, (), (profiles, managed, hotspots, cloudNews))

}  // namespace standins::radiantd
