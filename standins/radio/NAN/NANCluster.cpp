#include "standins/radio/NAN/NANCluster.h"

#include "platform/queue/Random.h"
#include "standins/radio/Base/Channels.h"
#include "standins/radio/NAN/NANDiscovery.h"
#include "standins/radio/NAN/NANFrames.h"
#include "standins/radio/Station/Station.h"

namespace standins::radio {

using namespace drvbus;

NANCluster::NANCluster(Chip& chip, Link& link, const Station& station, const NANDiscovery& discovery)
    : chip_{chip}, link_{link}, station_{station}, discovery_{discovery} {
  auto& requests = chip.requests;
  requests.onGet(Request::nanClusterID, Role::nan,
                 [this] { return morvane80211_nan_cluster_id{settings_.clusterID, settings_.clusterID}; });
  requests.onSet<morvane80211_nan_cluster_id>(Request::nanClusterID, Role::nan, [this](const auto& record) {
    settings_.clusterID = record.config_clusterId;
    return 0;
  });
  requests.store(Request::nanMasterPreference, Role::nan, settings_.preference);
  requests.store(Request::nanRandomFactor, Role::nan, settings_.randomFactor);
  requests.store(Request::nanDWAwakePeriod, Role::nan, settings_.awakePeriod);
  requests.store(Request::nanHostElection, Role::nan, settings_.hostElection);
  requests.store(Request::nanPrimaryMasterChannel, Role::nan, settings_.primaryChannel);
  requests.store(Request::nanSecondaryMasterChannel, Role::nan, settings_.secondaryChannel);
  requests.accept<morvane80211_nan_role_cfg>(Request::nanRoleConfiguration, Role::nan);
  requests.accept<morvane80211_nan_forced_disc_beacon_transmission>(Request::nanForcedDiscoveryBeacon, Role::nan);

  link.on<Beacon>(std::bind_front(&NANCluster::receive, this));
}

MasterRank NANCluster::rank() const {
  return {settings_.preference.config_master_pref, settings_.randomFactor.config_random_factor, link_.address()};
}

void NANCluster::start() {
  if (settings_.clusterID == Settings{}.clusterID) fillRandom(std::span{settings_.clusterID}.last(2));
  anchorMaster_.reset();
  postCluster();
  postRole();
  sendBeacon();
}

void NANCluster::tick() {
  constexpr auto longestSilence = 8s;
  if (anchorMaster_ && (now() - anchorMaster_->lastHeard > longestSilence || anchorMaster_->rank < rank())) {
    anchorMaster_.reset();
    postRole();
  }
  sendBeacon();
}

void NANCluster::sendBeacon() {
  auto services = discovery_.publishedServices();
  if (services.size() > mostServicesInBeacon) {  // The services take turns in the beacon.
    nextService_ = (nextService_ + mostServicesInBeacon) % services.size();
    std::ranges::rotate(services, services.begin() + static_cast<std::ptrdiff_t>(nextService_));
    services.resize(mostServicesInBeacon);
  }
  const auto own = rank();
  link_.announce(
      Beacon{own, settings_.clusterID,
             beaconBytes({own, anchorMaster_ ? anchorMaster_->rank : own, settings_.clusterID, synchronizedTime(),
                          station_.countryCode(), services, ownProfile(chip_, station_)})});
}

void NANCluster::receive(const Frame& frame, const Beacon& beacon) {
  constexpr std::uint8_t megabitsPerSecond = 6;
  const auto time = synchronizedTime();
  const morvane80211_nan_beacon_recvd_event_data header{.rssi = frame.rssi,
                                                        .channel = channelRecord(socialChannel2_4GHz),
                                                        .rate = megabitsPerSecond,
                                                        .local_tsf_offset_h = static_cast<std::uint32_t>(time >> 32),
                                                        .local_tsf_offset_l = static_cast<std::uint32_t>(time)};
  chip_.post(Role::nan, Event::nanBeacon, withTail(header, beacon.bytes));

  if (beacon.rank < (anchorMaster_ ? anchorMaster_->rank : rank())) return;
  if (std::exchange(settings_.clusterID, beacon.clusterID) != beacon.clusterID) postCluster();
  if (!std::exchange(anchorMaster_, AnchorMaster{beacon.rank, now()})) postRole();
}

void NANCluster::postRole() {
  using Change = morvane80211_nan_device_role_changed_event_data;
  const auto change = anchorMaster_ ? Change{morvane80211_nan_device_role::nonMaster, Change::sync, 1}
                                    : Change{morvane80211_nan_device_role::anchorMaster};
  chip_.post(Role::nan, Event::nanRoleChanged, bytesOf(change));
}

void NANCluster::postCluster() {
  chip_.post(Role::nan, Event::nanClusterChanged,
             bytesOf(morvane80211_nan_cluster_changed_event_data{settings_.clusterID}));
}

}  // namespace standins::radio
