/*
 * Shares out radio time: a change to the requests rebuilds one plan from scratch, walking from the
 * greatest priority down and giving each request the slots that nobody before it took. The plan is
 * copied to each supported band, and its committed part then becomes the channel sequence, unless
 * the change was deferred. The rebuild must come first, because the conversion reads only the
 * stored plans. Preferred infrastructure channels are a separate counted list without influence on
 * the plans.
 */
#include "peerlinkdCore/RadioResources/RadioResourceManager.h"

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

using BandPlan = RadioResourceManager::BandPlan;

constexpr auto resourceLogger = loggerFor(LogCategory::radioResources);

/// Grants the requested slots that are still free.
void grant(BandPlan& plan, const ChannelSchedule& request) {
  // A request without a bitmap counts as empty and is granted nothing. If slots 2 and 3 are
  // occupied and the request wants 3 and 4, only 4 is left to it.
  const auto free = request.availableSlotBitmap.value_or(TimeBitmap::empty).removing(plan.occupiedSlots);
  if (free.isEmpty()) return;
  plan.occupiedSlots.insert(free);
  const auto known = std::ranges::find(plan.finalSchedule, request.channel, &ChannelSchedule::channel);
  if (known != plan.finalSchedule.end()) {
    known->availableSlotBitmap->insert(free);
  } else {
    plan.finalSchedule.push_back({.channel = request.channel, .availableSlotBitmap = free});
  }
}

// Must run after all grants: until then the slots of channel 0 have to count as occupied, or a
// lesser request could take the time that is meant to be spent away from NAN.
void commit(BandPlan& plan) {
  using Entry = NANAvailabilityEntry;
  for (const auto& granted : plan.finalSchedule) {
    // From here on the occupied slots cover only time on a real channel. The channel 0 entry
    // itself stays in the final schedule.
    if (granted.channel.channel() == Channel::zero) plan.occupiedSlots.remove(*granted.availableSlotBitmap);
    const auto channel = NANBitmap::Channel::operatingClassForChannel(granted.channel);
    // A channel without an operating class cannot be put into an availability entry, so it stays
    // granted but uncommitted.
    if (!channel) continue;
    plan.committedAvailability.push_back(
        {.control = Entry::Control::withUsagePreference(Entry::ControlFlag::committed, Entry::UsagePreference::high),
         .timeBitmap = granted.availableSlotBitmap->nanBitmap(),
         .bandChannelEntries = *Entry::BandChannelEntries::withChannels({*channel})});
  }
}

/// A slot of the sequence spans four bits of the time bitmap, and has the channel if any of them is set.
void appendSlots(std::vector<Channel>& slots, const NANAvailabilityEntry& entry) {
  const auto& channels = std::get<NANAvailabilityEntry::BandChannelEntries::Channels>(entry.bandChannelEntries.entries);
  const auto channel = channels.front().channelInformation();
  if (!channel) return;
  for (const auto group : entry.timeBitmap->bitmapData) {
    for (const auto half : {TimeBitmap::Slot::firstHalf, TimeBitmap::Slot::secondHalf}) {
      // For channel 44 a group of 0x11 has one bit in each half and gives 44, 44, while a group
      // with only its first half gives 44, 0.
      slots.push_back((group & rawValue(half)) != 0 ? channel->channel() : Channel::zero);
    }
  }
}

}  // namespace

void RadioResourceManager::insertSchedule(const std::vector<ChannelSchedule>& radioSchedule,
                                          RadioSchedulePriority priority, bool deferRequest) {
  // Appended, not replaced: what the priority held before stays and is granted first.
  std::ranges::copy(radioSchedule, std::back_inserter(radioResourceMatrix_[priority]));
  updatePlans();
  if (!nanRadio_) return resourceLogger.logError("NAN is not configured!");
  if (!deferRequest) convertCommittedAvailabilityToChannelSequence();
}

void RadioResourceManager::removeSchedule(RadioSchedulePriority priority, bool deferRequest) {
  radioResourceMatrix_.erase(priority);
  updatePlans();
  resourceLogger.log("Removing {} availability in RRM table (defer: {})", priority, deferRequest);
  if (!deferRequest) convertCommittedAvailabilityToChannelSequence();
}

void RadioResourceManager::replaceSchedule(const std::vector<ChannelSchedule>& radioSchedule,
                                           RadioSchedulePriority priority) {
  // Erased without a rebuild of its own, so the plans never show the state between the old
  // requests and the new.
  radioResourceMatrix_.erase(priority);
  insertSchedule(radioSchedule, priority);
}

std::vector<ChannelSchedule> RadioResourceManager::requests(RadioSchedulePriority priority) const {
  const auto found = radioResourceMatrix_.find(priority);
  return found != radioResourceMatrix_.end() ? found->second : std::vector<ChannelSchedule>{};
}

void RadioResourceManager::updatePlans() {
  if (!nanRadio_) {
    return resourceLogger.logError("Can't prepare channel availability, NAN and Fennel interfaces are not set up");
  }
  // Requests are not sorted by band: each of them counts in every band.
  BandPlan plan;
  for (const auto& [priority, requests] : radioResourceMatrix_) {
    for (const auto& request : requests) grant(plan, request);
  }
  if (nanRadio_->supportsDataTransfer) commit(plan);
  for (const auto band : NANBitmap::eachBand(nanRadio_->supportedBands)) plans_[band] = plan;
}

void RadioResourceManager::convertCommittedAvailabilityToChannelSequence() {
  std::vector<Channel> slots;
  for (const auto& [band, plan] : plans_) {
    // The bands follow each other in the sequence. They share one plan, so two bands with one
    // committed entry give the same sixteen slots twice.
    for (const auto& entry : plan.committedAvailability) appendSlots(slots, entry);
  }
  resourceLogger.logInfo("New channel sequence: {}", slots);
  channelSequence_ = channelSequenceOf(slots);
}

void RadioResourceManager::addInfraPreferredChannel(const ChannelInformation& channel, UsagePreference preference) {
  const auto known = findPreferred(channel, preference);
  if (known == infraPreferredChannels_.end()) {
    return infraPreferredChannels_.push_back({.channel = channel, .usagePreference = preference, .referenceCount = 1});
  }
  ++known->referenceCount;
  // The entry gathers the flags of everyone who added the channel, and a removal takes none of
  // them back.
  known->channel.setFlags(known->channel.flags() | channel.flags());
}

void RadioResourceManager::removeInfraPreferredChannel(const ChannelInformation& channel, UsagePreference preference) {
  const auto known = findPreferred(channel, preference);
  if (known != infraPreferredChannels_.end() && --known->referenceCount == 0) infraPreferredChannels_.erase(known);
}

auto RadioResourceManager::findPreferred(const ChannelInformation& channel, UsagePreference preference)
    -> std::vector<PotentialChannel>::iterator {
  return std::ranges::find_if(infraPreferredChannels_, [&](const PotentialChannel& known) {
    return known.usagePreference == preference && known.channel.isSameChannel(channel);
  });
}

}  // namespace peerlink
