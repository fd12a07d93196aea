#pragma once

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Population/Fills/ChannelIndex.h"

namespace radiostatd {

/// The driver files the access point, the one peer of the infrastructure interface, under this address.
inline constexpr std::string_view accessPointPeer = "00:00:00:00:00:00";

/// The filling of one message: what it is filled from, and the error that it ends with. A missing channel never stops a
/// population. It leaves its field unset, and an error if it is mandatory.
struct Population {
  const countertap::SampleSet& samples;
  const ChannelIndex& index;
  std::string_view interfaceName;
  std::optional<RSError> error;

  /// The first error stays.
  void fail(ErrorCode code) {
    if (!error) error = code;
  }

  /// Gives the group "Interface <name><suffix>" of the infrastructure interface.
  ChannelGroup interfaceGroup(std::string_view suffix = {}) const {
    return index.group(fmt::format("Interface {}{}", interfaceName, suffix));
  }
  ChannelGroup peerGroup() const { return interfaceGroup(fmt::format(" Peer {}", accessPointPeer)); }
};

// Each of these fills a new message of one record. The first ones look their channels up in the index.
void populateNWActivityMessage(Message& activity, Population& population);
void populateNWActivityInterfaceStats(Message& interface, Population& population);
void populateNWActivityPeerStats(Message& peer, Population& population);
void populateNWActivityControllerStats(Message& controller, Population& population);
void populateNWActivityAggregateMetrics(Message& aggregate, Population& population);
void populateLinkQuality(Message& measurements, Population& population);
void populateDPSCountersSample(Message& sample, Population& population);
void populateDPSSnapshot(Message& snapshot, Population& population);

// The older ones walk all channels of the sample set and pick theirs by name. They have no mandatory channels.
void populateOneStatsAssociationInfo(Message& info, Population& population);
void populateBTCoexStats(Message& stats, Population& population);
void populateLTECoexTxBlanking(Message& blanking, Population& population);
void populateLTEWCI2Counters(Message& counters, Population& population);
void populateLTECoexCounters(Message& counters, Population& population);
void populateCLTM(Message& thermal, Population& population);
void populateSDB(Message& dualBand, Population& population);
void populateScanStats(Message& stats, Population& population);
void populateHEStats(Message& stats, Population& population);
void populateWifiStats(Message& stats, Population& population);
void populateLprxStats(Message& stats, Population& population);
void populateRetStats(Message& stats, Population& population);

/// A record whose messages are filled before a client gets them.
struct Populatable {
  /// The counter of the usage report that a population raises.
  enum Counter { viaDict, viaIterate, viaIterateTwice };

  RecordKey record;
  void (*populate)(Message&, Population&);
  Counter counter;
};

inline constexpr Populatable populatables[] = {
    {"NWA", populateNWActivityMessage, Populatable::viaDict},
    {"DPSCS", populateDPSCountersSample, Populatable::viaDict},
    {"DPSS", populateDPSSnapshot, Populatable::viaDict},
    {"RSTTELEMLQM", populateLinkQuality, Populatable::viaDict},
    {"MMOSAI", populateOneStatsAssociationInfo, Populatable::viaIterateTwice},
    {"MMBTCS", populateBTCoexStats, Populatable::viaIterate},
    {"LTECTB", populateLTECoexTxBlanking, Populatable::viaIterate},
    {"LTEWCI2C", populateLTEWCI2Counters, Populatable::viaIterate},
    {"LTECC", populateLTECoexCounters, Populatable::viaIterate},
    {"CLTM", populateCLTM, Populatable::viaIterate},
    {"SDB", populateSDB, Populatable::viaIterate},
    {"MSS", populateScanStats, Populatable::viaIterate},
    {"TELEMHES", populateHEStats, Populatable::viaIterate},
    {"S", populateWifiStats, Populatable::viaIterate},
    {"LS", populateLprxStats, Populatable::viaIterate},
    {"RS", populateRetStats, Populatable::viaIterate},
};

}  // namespace radiostatd
