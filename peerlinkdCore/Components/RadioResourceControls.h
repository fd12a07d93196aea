#pragma once

#include <memory>

#include "PeerFabric/NANAvailability/ChannelSchedule.h"
#include "PeerFabric/NANAvailability/NANAvailabilityEntry.h"

namespace peerlink {

/// The most urgent priority comes first.
BOOST_DEFINE_ENUM_CLASS(RadioSchedulePriority, userConfigured, fennelRealtime, infraAssociation, scan, powerSave,
                        realtime, ndc, fennel, discovery, ranging, infra, data)

/// Keeps the requests for radio time. It is used on the NAN queue.
class RadioResourceControls {
 public:
  using UsagePreference = NANAvailabilityEntry::UsagePreference;

  virtual ~RadioResourceControls() = default;

  /// The absent manager keeps nothing, and the radio schedules itself.
  static std::unique_ptr<RadioResourceControls> absent();

  virtual void insertSchedule(std::vector<ChannelSchedule> radioSchedule, RadioSchedulePriority priority) = 0;
  /// Gives true when the change was deferred.
  virtual bool removeSchedule(RadioSchedulePriority priority) = 0;
  virtual void addInfraPreferredChannel(const ChannelInformation& channel, UsagePreference preference) = 0;
  virtual void removeInfraPreferredChannel(const ChannelInformation& channel, UsagePreference preference) = 0;
};

}  // namespace peerlink
