#pragma once

#include "standins/radio/Chip/Link.h"

namespace standins::radio {

class NANDiscovery;
class Station;

/// Sends the NAN beacons, runs the election that they carry and holds the cluster's settings. The radio with the
/// highest master rank is the anchor master, and all that hear it take over its cluster ID.
class NANCluster {
 public:
  NANCluster(Chip& chip, Link& link, const Station& station, const NANDiscovery& discovery);

  /// The radio starts as a cluster of its own.
  void start();
  void tick();
  void forgetSettings() { settings_ = {}; }

 private:
  struct Settings {
    MACAddress clusterID{0x50, 0x6F, 0x9A, 0x01, 0x00, 0x00};
    drvbus::morvane80211_nan_master_pref preference{};
    drvbus::morvane80211_nan_random_factor randomFactor{};
    drvbus::morvane80211_nan_dw_awake_period awakePeriod{1, 0};
    drvbus::morvane80211_nan_host_election hostElection{};
    drvbus::morvane80211_nan_master_channel primaryChannel{6};
    drvbus::morvane80211_nan_master_channel secondaryChannel{149};
  };
  struct AnchorMaster {
    MasterRank rank;
    TimePoint lastHeard;
  };

  MasterRank rank() const;
  void sendBeacon();
  void receive(const Frame& frame, const Beacon& beacon);
  void postRole();
  void postCluster();

  Chip& chip_;
  Link& link_;
  const Station& station_;
  const NANDiscovery& discovery_;
  Settings settings_;
  std::optional<AnchorMaster> anchorMaster_;  ///< It is absent while this radio is the anchor master.
  std::size_t nextService_ = 0;
};

}  // namespace standins::radio
