/*
 * Measures how busy the infrastructure link is and reserves radio time to match. On a timer tick
 * the driver's running totals become the counts of one period, these a traffic type, the type a
 * tier, and the tier a slot schedule for the radio resource manager. All that is known of the link
 * sits in link_ and is cleared as a whole when the link goes down. The wanted and the applied tier
 * are kept apart so that a tick requests a schedule only when something has changed.
 */
#include "peerlinkdCore/NANInfra/InfraTrafficMonitor.h"

#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/NANInfra/InfraLog.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/RadioResources/RadioResourceManager.h"

namespace peerlink {
namespace {

using Slot = TimeBitmap::Slot;

constexpr TimeInterval samplingPeriod = 1024ms;
constexpr double infraDutyCycle = 0.5;  // The share of the air time that the link is expected to get.

// The running totals that updateInfraStatistics() turns into differences. A total missing here
// would stay unsubtracted in the sample. The data rate is not listed because the latest value is
// the one needed.
constexpr std::uint64_t InfraStatistics::* infraCounters[] = {
    &InfraStatistics::beOutputPackets, &InfraStatistics::beOutputBytes,   &InfraStatistics::bkOutputPackets,
    &InfraStatistics::bkOutputBytes,   &InfraStatistics::voOutputPackets, &InfraStatistics::voOutputBytes,
    &InfraStatistics::viOutputPackets, &InfraStatistics::viOutputBytes,   &InfraStatistics::ctlOutputPackets,
    &InfraStatistics::inputPackets,    &InfraStatistics::inputBytes};

struct TrafficRule {
  TrafficType type;
  std::string_view name;
  TrafficState state;
  InfraQoSType tier;
};

// Every type that classifyInfraTraffic() can return needs a row, since the lookup in
// monitorInfraTraffic() is dereferenced unchecked.
constexpr TrafficRule trafficRules[] = {
    {TrafficType::none, "NONE", TrafficState::idle, InfraQoSType::tier1},
    {TrafficType::bulkData, "BULK DATA", TrafficState::bulkData, InfraQoSType::tier2},
    {TrafficType::streaming, "STREAMING", TrafficState::streaming, InfraQoSType::tier3},
    {TrafficType::realTime, "REALTIME", TrafficState::realTime, InfraQoSType::tier4},
};

struct TierSlots {
  InfraQoSType tier;
  TimeBitmap in2_4GHz;
  TimeBitmap inflexibleIn2_4GHz;
  TimeBitmap in5GHz;
};

constexpr TimeBitmap lastQuarter{Slot::none, Slot::none, Slot::none, Slot::all};
constexpr TimeBitmap lastHalf{Slot::none, Slot::none, Slot::all, Slot::all};
constexpr TimeBitmap mostInflexible{Slot::none, Slot::firstHalf, Slot::all, Slot::all};

// Counted in quarters of the bitmap, the tiers take 1/4, 1/2, 3/4 and 7/8 of the time. In tiers 3
// and 4 the gap lies in the first quarter on 2.4 GHz and in the second on 5 GHz. Each tier needs a
// row, because slotsFor() does not check its lookup.
constexpr TierSlots tierSlots[] = {
    {.tier = InfraQoSType::tier1, .in2_4GHz = lastQuarter, .inflexibleIn2_4GHz = lastQuarter, .in5GHz = lastQuarter},
    {.tier = InfraQoSType::tier2, .in2_4GHz = lastHalf, .inflexibleIn2_4GHz = lastHalf, .in5GHz = lastHalf},
    {.tier = InfraQoSType::tier3,
     .in2_4GHz = {Slot::none, Slot::all, Slot::all, Slot::all},
     .inflexibleIn2_4GHz = mostInflexible,
     .in5GHz = {Slot::all, Slot::none, Slot::all, Slot::all}},
    {.tier = InfraQoSType::tier4,
     .in2_4GHz = {Slot::firstHalf, Slot::all, Slot::all, Slot::all},
     .inflexibleIn2_4GHz = mostInflexible,
     .in5GHz = {Slot::all, Slot::firstHalf, Slot::all, Slot::all}},
};

/// The caller fills in the schedule's channel.
ChannelSchedule slotsFor(InfraQoSType tier, const ChannelInformation& infraChannel) {
  const auto& slots = *std::ranges::find(tierSlots, tier, &TierSlots::tier);
  if (infraChannel.is2_4GHz()) {
    return {.availableSlotBitmap = slots.in2_4GHz, .inflexibleSlotBitmap = slots.inflexibleIn2_4GHz};
  }
  if (!infraChannel.is5GHz()) {
    infraManagerLogger.logError("Unsupported band: {}", infraChannel);
    // On any other band tiers 1 and 2 still get the 5 GHz slots, while the higher tiers get an
    // empty schedule.
    if (tier > InfraQoSType::tier2) return {};
  }
  return {.availableSlotBitmap = slots.in5GHz};
}

}  // namespace

TrafficType classifyInfraTraffic(const InfraStatistics& sample, const ChannelInformation& channel) {
  using namespace trafficThreshold;
  // The tests run from the most demanding type down, and the first match wins. The comparison
  // before the subtraction keeps the unsigned difference from wrapping: 3 voice packets against 5
  // control packets would otherwise look like a huge surplus.
  if (sample.voOutputPackets > sample.ctlOutputPackets &&
      sample.voOutputPackets - sample.ctlOutputPackets > minimumPacketDelta) {
    return TrafficType::realTime;
  }
  // The check for zero packets protects the division. 3000 bytes in 2 packets give an average of
  // 1500.
  if (sample.inputPackets != 0 && sample.viOutputPackets > minimumPacketDelta &&
      sample.inputBytes / sample.inputPackets > streamingPacketSize) {
    return TrafficType::streaming;
  }

  constexpr double bitsPerByte = 8, bitsPerMegabit = 1e6;
  const auto bytes =
      sample.beOutputBytes + sample.bkOutputBytes + sample.viOutputBytes + sample.voOutputBytes + sample.inputBytes;
  // The rate is in megabits per second and one sample covers about a second, so the two sides
  // compare directly. A rate of 100 gives 50 million bits, times linkRateFraction.
  const auto capacity =
      static_cast<double>(sample.effectiveDataRate) * infraDutyCycle * linkRateFraction * bitsPerMegabit;
  const auto bulkUtilisation = channel.is5GHz() ? bulkUtilisation5GHz : bulkUtilisationOther;
  return static_cast<double>(bytes) * bitsPerByte > capacity * bulkUtilisation ? TrafficType::bulkData
                                                                               : TrafficType::none;
}

void InfraTrafficMonitor::linkCameUp(const ChannelInformation& channel) {
  // Only the channel is replaced, so after a roam the monitoring and the totals go on. Tier 1 is
  // recorded as applied, and the next sample that wants more will differ from it.
  link_.channel = channel;
  apply(InfraQoSType::tier1);
}

void InfraTrafficMonitor::linkWentDown() {
  // Must come before updateTimer(), which stops the timer because isMonitored is now false.
  link_ = {};
  updateTimer();
  nan_.components->radioResourceManager.removeSchedule(RadioSchedulePriority::infra);
}

void InfraTrafficMonitor::startMonitoring() {
  infraManagerLogger.logInfo("Starting to monitor infra traffic");
  link_.isMonitored = true;
  updateTimer();
}

void InfraTrafficMonitor::updateTimer() {
  if (!link_.isMonitored || nan_.state() != NANState::enabled) {
    samplingTimer_ = {};
  } else if (!samplingTimer_) {
    // A timer that is already running is left alone, so repeated calls do not put off the next
    // sample.
    samplingTimer_ = {samplingPeriod, nanMain(), samplingPeriod, [this] { monitorInfraTraffic(); }};
  }
}

void InfraTrafficMonitor::handleNotifyChannelChange() {
  // Without a link no tier has been applied and there is no schedule to renew.
  if (link_.appliedTier) apply(link_.wantedTier);
}

void InfraTrafficMonitor::monitorInfraTraffic() {
  if (link_.channel == ChannelInformation::none) return;
  updateInfraStatistics();
  const auto& rule =
      *std::ranges::find(trafficRules, classifyInfraTraffic(link_.lastSample, link_.channel), &TrafficRule::type);
  infraManagerLogger.logInfo("Current infra traffic type: {}", rule.name);

  link_.wantedTier = rule.tier;
  if (nanNeedsHalfTheTime() && rule.tier > InfraQoSType::tier2) {
    infraManagerLogger.log(
        "Limiting infra QoS to 50% since NAN QoS requires at least 50% availability, requested infra QoS: {}",
        rule.tier);
    link_.wantedTier = InfraQoSType::tier2;
  }

  // A busy link keeps its time through one quiet sample.
  const auto former = link_.trafficState;
  const bool wasBusy = former != TrafficState::idle && former != TrafficState::transition;
  // Bulk data followed by two quiet samples goes to transition and then to idle. The first quiet
  // sample returns below with the schedule untouched, and the second applies tier 1.
  const auto next = rule.state == TrafficState::idle && wasBusy ? TrafficState::transition : rule.state;
  if (next != former) infraManagerLogger.log("Updating infra traffic state from {} to {}", former, next);
  link_.trafficState = next;
  if (next == TrafficState::transition) return;
  // A new state is applied even if the tier is the same, as when bulk data turns into streaming
  // capped at tier 2. This also works out the schedule's channel afresh.
  if (next != former || link_.wantedTier != link_.appliedTier) apply(link_.wantedTier);
}

void InfraTrafficMonitor::updateInfraStatistics() {
  try {
    // The driver is read before the exchange takes place. If it throws, the totals and the last
    // sample stay as they were, and the caller classifies that sample again.
    const auto before = std::exchange(link_.totals, nan_.driver().infraStatistics());
    link_.lastSample = link_.totals;
    for (const auto counter : infraCounters) {
      // A counter that has fallen was restarted by a reset of the driver.
      if (link_.totals.*counter >= before.*counter) link_.lastSample.*counter -= before.*counter;
    }
  } catch (const WiFiError& error) {
    infraManagerLogger.logError(
        "Failed to get infra statistics from kernel because of {}. Not updating infra statistics.", error);
  }
}

bool InfraTrafficMonitor::nanNeedsHalfTheTime() const {
  try {
    return nan_.driver().nanQoSType() >= NANQoSType::tier3;
  } catch (const WiFiError& error) {
    infraManagerLogger.logError("Failed to get NAN QoS type from kernel because of {}.", error);
    // If the driver gives no answer, NAN is assumed to need its half, so the infrastructure link
    // is capped rather than NAN squeezed.
    return true;
  }
}

/// When both links are busy, NAN stays available on the infrastructure channel during that link's slots. Otherwise the
/// slots are on channel 0, which means that NAN is away.
ChannelInformation InfraTrafficMonitor::infraScheduleChannel() const {
  // The driver is asked last, only when the other conditions hold. The wanted tier is used because
  // apply() records the applied one only after this call.
  const bool isShared = hasEstablishedDatapath_() && !link_.channel.isDFS() &&
                        link_.wantedTier >= InfraQoSType::tier2 && nanNeedsHalfTheTime();
  return isShared ? link_.channel : ChannelInformation::none;
}

void InfraTrafficMonitor::apply(InfraQoSType tier) {
  auto schedule = slotsFor(tier, link_.channel);
  schedule.channel = infraScheduleChannel();
  nan_.components->radioResourceManager.replaceSchedule({schedule}, RadioSchedulePriority::infra);
  link_.appliedTier = tier;
  infraManagerLogger.logDebug("New infra schedule: [{}]", schedule);
}

}  // namespace peerlink
