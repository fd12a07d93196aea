/*
 * Follows the infrastructure link while NAN is enabled and keeps radio time, preferred channel and
 * advertised attribute in step with it. Scans and associations each hold a window, and when one
 * times out, the handler for the regular end is run with a failure status. A channel report sets
 * the link up, moves it or tears it down. The traffic monitor's channel is the record of whether a
 * link is up, and sampling starts only when an association has ended with an IP address.
 */
#include "peerlinkdCore/NANInfra/NANInfraManager.h"

#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"
#include "peerlinkdCore/NANInfra/InfraLog.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "peerlinkdCore/NANLink/NANLink.h"

namespace peerlink {
namespace {

// Used for adding and for removing alike, so that a removal matches what was added.
constexpr auto infraChannelPreference = RadioResourceManager::UsagePreference::high;
// Must not be 0, which the handler of InfraAssociationReadyEvent reads as an address received.
constexpr std::uint8_t timedOutStatus = 1;

/// A scan visits many channels, so its slots are on channel 0.
ChannelSchedule scanScheduleFor(NANBitmap::BandFlag band) {
  using enum TimeBitmap::Slot;
  // The two bands do not overlap: 2.4 GHz has the second quarter and the second half of the third,
  // 5 GHz the first half of the third and the fourth. Together they take three quarters and leave
  // the first free.
  if (band == NANBitmap::BandFlag::band2_4GHz) return {.availableSlotBitmap = TimeBitmap{none, all, secondHalf, none}};
  if (band == NANBitmap::BandFlag::band5GHz) return {.availableSlotBitmap = TimeBitmap{none, none, firstHalf, all}};
  infraManagerLogger.logError("Unsupported band: {}", NANBitmap::Band{band});
  return {};
}

}  // namespace

NANInfraManager::NANInfraManager(NANLink& nan, std::function<bool()> hasEstablishedDatapath)
    : nan_{nan},
      resources_{nan.components->radioResourceManager},
      trafficMonitor_{nan, std::move(hasEstablishedDatapath)} {}

void NANInfraManager::handleEvent(const InfraEvent& event) {
  // Events that arrive while NAN is not enabled are dropped and not kept for later.
  if (nan_.state() == NANState::enabled) std::visit([this](const auto& held) { handle(held); }, event);
}

void NANInfraManager::handleNotifyChannelChange() {
  if (nan_.state() == NANState::enabled) trafficMonitor_.handleNotifyChannelChange();
}

void NANInfraManager::handle(const InfraScanStartEvent& event) {
  infraManagerLogger.log("Infra scan started (Number of Channels, 2.4GHz: {}, 5GHz: {})",
                         event.channelList2_4GHzRadio.size(), event.channelList5GHzRadio.size());
  std::vector<ChannelSchedule> schedule;
  // One schedule for each band the device supports, whichever bands this scan covers.
  for (const auto band : NANBitmap::eachBand(nan_.nanCapabilities.supportedBands)) {
    schedule.push_back(scanScheduleFor(band));
  }
  scanWindow_.open(schedule, [this] {
    // Has to be read before the handler closes the window, after which elapsed() gives zero.
    const auto elapsed = scanWindow_.elapsed();
    handle(InfraScanCompleteEvent{timedOutStatus});
    infraManagerLogger.logInfo(
        "Infra scan has timed out, revoked infra scan availability, scan going on for {}, max allowed {}", elapsed,
        InfraWindow::timeLimit);
  });
}

void NANInfraManager::handle(const InfraScanCompleteEvent& event) {
  infraManagerLogger.log("Infra scan complete (duration: {}, status: {})", scanWindow_.elapsed(), event.scanStatus);
  scanWindow_.close();
}

void NANInfraManager::handle(const InfraAssociationStartEvent& event) {
  associationStartChannel_ = event.channelInformation.channel();
  infraManagerLogger.log("Infra association started on channel {}", associationStartChannel_);
  // An association gets all slots on its channel, so the window must not outlast it: failure,
  // readiness, loss of the link and the time limit all close it.
  associationWindow_.open({{.channel = event.channelInformation, .availableSlotBitmap = TimeBitmap::full}}, [this] {
    // Both values are copied first because the handler resets the window and the channel that the
    // log line reports.
    const auto elapsed = associationWindow_.elapsed();
    const auto channel = associationStartChannel_;
    handle(InfraAssociationReadyEvent{timedOutStatus});
    infraManagerLogger.logInfo(
        "Infra association has timed out, revoked infra association availability on channel {}, scan going on for {}, "
        "max allowed {}",
        channel, elapsed, InfraWindow::timeLimit);
  });
}

void NANInfraManager::handleJoinStep(std::string_view step, const IEEE80211StatusAndReason& outcome) {
  // A step that succeeds leaves the window open, since the association goes on. Only a failure
  // ends it here.
  if (outcome.status == IEEE80211Status::successful) return infraManagerLogger.log("Infra {} complete", step);
  infraManagerLogger.logError("Infra {} failed, status: {}, reason: {} (duration: {})", step, outcome.status,
                              outcome.reason, associationWindow_.elapsed());
  resetInfraAssociation();
}

void NANInfraManager::handle(const InfraAssociationJoinStatus& event) {
  // A finished handshake is not yet the end. The window stays open until the ready event or the
  // time limit, as the address is still to come.
  if (event.ieeeStatus == 0) {
    return infraManagerLogger.log("Infra association on channel {} handshake complete, waiting for IP address",
                                  associationStartChannel_);
  }
  infraManagerLogger.logError("Infra association failed on channel {} with status code {} (duration: {})",
                              associationStartChannel_, event.ieeeStatus, associationWindow_.elapsed());
  resetInfraAssociation();
}

void NANInfraManager::handle(const InfraAssociationReadyEvent& event) {
  const bool hasAddress = event.status == 0;
  infraManagerLogger.log("Infra association on channel {} ready, IP address {} (duration: {})",
                         associationStartChannel_, hasAddress ? "received" : "timed-out", associationWindow_.elapsed());
  resetInfraAssociation();
  // Without an address the link keeps the tier it has, as no sampling is started for it.
  if (hasAddress) trafficMonitor_.startMonitoring();
}

void NANInfraManager::resetInfraAssociation() {
  associationStartChannel_ = Channel::zero;
  associationWindow_.close();
}

void NANInfraManager::handle(const InfraUpdatedChannelEvent& event) {
  const auto entry = NANBitmap::Channel::operatingClassForChannel(event.channel);
  if (!entry) infraManagerLogger.logError("Not a valid infra channel: {}", event.channel);
  // A channel without an operating class counts as no link, and so does a missing network. Either
  // one tears down a link that is up and is otherwise ignored.
  if (entry && hasInfraConnection()) {
    setUpLink(event.channel, entry->operatingClass);
  } else if (trafficMonitor_.channel() != ChannelInformation::none) {
    tearDownLink();
  }
}

bool NANInfraManager::hasInfraConnection() const {
  const auto& infra = *nan_.components->infraInterface;
  if (infra.currentNetwork()) return true;
  infraManagerLogger.logError("No valid infra connection (address: {}, bssid: none)", infra.currentMACAddress());
  return false;
}

void NANInfraManager::setUpLink(const ChannelInformation& channel, std::uint8_t operatingClass) {
  // A move from channel 36 to 149 removes the preference for 36 and adds one for 149. A second
  // report of 149 changes neither, but still renews the attribute and the monitor's schedule
  // below.
  if (const auto previous = trafficMonitor_.channel(); previous != channel) {
    if (previous != ChannelInformation::none) {
      infraManagerLogger.log("Infra roamed to channel {}, removing previous infra preferred channel {}", channel,
                             previous);
      resources_.removeInfraPreferredChannel(previous, infraChannelPreference);
    }
    infraManagerLogger.log("Adding infra preferred channel {}", channel);
    resources_.addInfraPreferredChannel(channel, infraChannelPreference);
  }

  // The attribute leaves both addresses zero: peers need only the channel, and an address would identify the user.
  const NANAttribute::ExtendedWLANInfrastructure attribute{
      .role = NANAttribute::WLANInfrastructure::DeviceRole::station,
      .operatingChannelInformation = {.globalOperatingClass = operatingClass,
                                      .channelNumber = static_cast<std::uint8_t>(channel.number())}};
  // Replaces the attribute of an earlier channel, so after a roam peers are told only the new one.
  nan_.settings().customAttributes.modify(
      [&](auto& attributes) { attributes.insert_or_assign(attribute.attributeType, attribute); });
  // Comes last because it overwrites the channel that was compared above as the previous one.
  trafficMonitor_.linkCameUp(channel);
}

void NANInfraManager::tearDownLink() {
  // A copy, not a reference: linkWentDown() clears the monitor's channel, and the removal after it
  // still needs the old value.
  const auto channel = trafficMonitor_.channel();
  infraManagerLogger.logError("Lost infra link on channel {}", channel);
  // An association still under way would otherwise hold all slots of its channel until the time
  // limit.
  resetInfraAssociation();
  infraManagerLogger.log("Removing infra channel {} from the radio resource manager", channel);
  trafficMonitor_.linkWentDown();
  resources_.removeInfraPreferredChannel(channel, infraChannelPreference);
  nan_.settings().customAttributes.modify(
      [](auto& attributes) { attributes.erase(NANAttribute::AttributeType::extendedWLANInfrastructure); });
}

}  // namespace peerlink
