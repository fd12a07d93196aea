#pragma once

#include <functional>
#include <map>

#include "PeerFabric/Channels/ChannelSequence.h"
#include "PeerFabric/NANAvailability/ChannelSchedule.h"
#include "PeerFabric/NANAvailability/NANAvailabilityEntry.h"

namespace peerlink {

/// A greater priority is granted its slots first.
BOOST_DEFINE_ENUM_CLASS(RadioSchedulePriority, data, infra, ranging, discovery, fennel, ndc, realtime, powerSave, scan,
                        infraAssociation, fennelRealtime, userConfigured)

/// Keeps the requests for radio time and grants each slot to the most urgent of them. It gives the driver nothing: the
/// radio schedules itself, and the result only shows in the log. It belongs to the NAN queue.
class RadioResourceManager {
 public:
  using UsagePreference = NANAvailabilityEntry::UsagePreference;

  /// What the manager needs to know of the NAN interface.
  struct NANRadio {
    NANBitmap::Band supportedBands;
    bool supportsDataTransfer = false;
  };

  /// The time that has been granted in one band.
  struct BandPlan {
    std::vector<ChannelSchedule> finalSchedule;  ///< One entry for each channel. Channel 0 is time away from NAN.
    TimeBitmap occupiedSlots;
    std::vector<NANAvailabilityEntry> committedAvailability;  ///< Only a radio that transfers data commits to any.
  };

  struct PotentialChannel {
    ChannelInformation channel;
    UsagePreference usagePreference{};
    std::size_t referenceCount = 0;
  };

  /// Until this is called, requests are kept but there is no band to grant them in.
  void setNANRadio(NANRadio radio) { nanRadio_ = radio; }

  // A deferred change leaves the channel sequence as it is, until the next change that is not deferred.
  void insertSchedule(const std::vector<ChannelSchedule>& radioSchedule, RadioSchedulePriority priority,
                      bool deferRequest = false);
  void removeSchedule(RadioSchedulePriority priority, bool deferRequest = false);
  /// Removes what the priority holds and inserts `radioSchedule`, as one change.
  void replaceSchedule(const std::vector<ChannelSchedule>& radioSchedule, RadioSchedulePriority priority);

  // The channels are counted, and matched by band and number.
  void addInfraPreferredChannel(const ChannelInformation& channel, UsagePreference preference);
  void removeInfraPreferredChannel(const ChannelInformation& channel, UsagePreference preference);

  std::vector<ChannelSchedule> requests(RadioSchedulePriority priority) const;
  const std::map<NANBitmap::BandFlag, BandPlan>& plans() const { return plans_; }
  /// Has sixteen slots of 64 time units for each committed entry of each band.
  const ChannelSequence& channelSequence() const { return channelSequence_; }
  const std::vector<PotentialChannel>& infraPreferredChannels() const { return infraPreferredChannels_; }

 private:
  void updatePlans();
  void convertCommittedAvailabilityToChannelSequence();
  std::vector<PotentialChannel>::iterator findPreferred(const ChannelInformation& channel, UsagePreference preference);

  std::optional<NANRadio> nanRadio_;
  std::map<RadioSchedulePriority, std::vector<ChannelSchedule>, std::greater<>> radioResourceMatrix_;
  std::vector<PotentialChannel> infraPreferredChannels_;
  std::map<NANBitmap::BandFlag, BandPlan> plans_;
  ChannelSequence channelSequence_;
};

}  // namespace peerlink
