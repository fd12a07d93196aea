/*
 * Keeps the clients that monitor the Fennel state, each with the options it chose, and passes an
 * event on to those whose options include it. `add` first sends a new client the present values
 * that it asked for, so that later messages are changes to a known start. The channel sequence and
 * the real-time mode are remembered for this purpose, while the state object is read from the link
 * and the driver each time. Availability is kept once per service and shared by all clients that
 * watch it.
 */
#include "peerlinkdCore/FennelMonitors/StateMonitors.h"

#include "PeerFabric/Driver/FennelEvents.h"
#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"
#include "peerlinkdCore/FennelTraffic/TrafficRegistrations.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {
namespace {

/// A client is told of each of its services in a message of its own.
constexpr std::size_t mostServices = 64;

std::vector<hopkit::WiFiChannel> platformChannels(const ChannelSequence& sequence) {
  std::vector<hopkit::WiFiChannel> channels;
  for (const auto& channel : sequence) channels.push_back(channel.platformChannel());
  return channels;
}

}  // namespace

void StateMonitors::add(const std::shared_ptr<MsgportSession>& session, const Configuration& configuration) {
  const auto delegate = session->remoteObjectProxy<Delegate>();
  // Both checks come before anything is stored, so a refused client leaves no trace. A list of 64
  // services passes and one of 65 throws.
  if (!delegate || configuration.servicesRequiringAvailabilityNotification.size() > mostServices)
    throw WiFiError{PeerlinkError::invalidRequest};
  const auto id = nextID_++;
  const auto& client = clients_[id] = {delegate, configuration};
  // The handler holds the monitors weakly, so a session does not keep them alive. It knows its
  // client only by the number.
  session->setInvalidationHandler(weakly(weak_from_this(), [id](StateMonitors& monitors) { monitors.remove(id); }));
  interfaceLogger.log("{} is monitoring Fennel state information", *session);

  if (client.wants(Configuration::state)) {
    delegate.call<&Delegate::updatedFennelState>(stateObject(/*includingChannelSequence=*/false));
  }
  if (client.wants(Configuration::channelSequence)) {
    delegate.call<&Delegate::channelSequenceChangedEvent>(platformChannels(channelSequence_));
  }
  if (client.wants(Configuration::realtimeMode)) delegate.call<&Delegate::updatedRealtimeMode>(realtimeMode_);
  for (const auto& service : configuration.servicesRequiringAvailabilityNotification) {
    delegate.call<&Delegate::availabilityUpdated>(service, watch(service).conflictError);
  }
}

void StateMonitors::remove(ClientID id) {
  // The client has to leave the list before the search below, or it would be found as a watcher of
  // its own services and no entry would ever be dropped.
  const auto client = clients_.extract(id);
  for (const auto& service : client.mapped().configuration.servicesRequiringAvailabilityNotification) {
    const bool isWatched =
        std::ranges::any_of(clients_, [&](const auto& other) { return other.second.watches(service); });
    if (!isWatched && watchedServices_.erase(service) > 0)
      interfaceLogger.log("All clients stopped monitoring availability for {}", service);
  }
}

auto StateMonitors::watch(const Service& service) -> const WatchedService& {
  const auto [entry, isNew] = watchedServices_.try_emplace(service);
  auto& watched = entry->second;
  // Only the first watcher causes an evaluation. Later ones get the stored result, which
  // `updateAvailability` keeps current.
  if (isNew) {
    watched.conflictError = conflictWith(service, watched.nextUpdate);
    interfaceLogger.log("New client started monitoring availability for {}, {} available", service,
                        watched.conflictError ? "not" : "now");
  }
  return watched;
}

void StateMonitors::updateAvailability() {
  for (auto& [service, watched] : watchedServices_) {
    // This also sets the service's timer anew, so it has to run even when the availability turns
    // out unchanged.
    auto conflictError = conflictWith(service, watched.nextUpdate);
    // Clients hear only of a flip between refused and accepted. When one reason gives way to
    // another, the stored error stays as it was.
    if (conflictError.has_value() == watched.conflictError.has_value()) continue;
    interfaceLogger.log("Notifying clients that {} is {} available", service, conflictError ? "not" : "now");
    watched.conflictError = std::move(conflictError);
    for (const auto& [id, client] : clients_) {
      if (client.watches(service)) client.delegate.call<&Delegate::availabilityUpdated>(service, watched.conflictError);
    }
  }
}

std::optional<platform::ErrorObject> StateMonitors::conflictWith(const Service& service, P2PTimer& nextUpdate) {
  // Each service has a timer of its own. It is cleared first, so that none stays behind when the
  // service is now accepted or the refusal has no known end.
  nextUpdate = {};
  auto refusal = registrations_.availabilityConflict(service);
  if (!refusal) return std::nullopt;
  // A refusal that ends 7 seconds from now sets a 7-second timer. When it fires, all watched
  // services are evaluated again, not just this one.
  if (refusal->endsAt) nextUpdate = {*refusal->endsAt - now(), fennelMain(), [this] { updateAvailability(); }};
  return std::move(refusal->error);
}

// Without the flag the sequence in the object is empty. The callers here leave it out, and clients
// that want the sequence get it in a message of its own.
hopkit::PeerlinkFennelState StateMonitors::stateObject(bool includingChannelSequence) const {
  const auto& driver = link_.driver();
  const auto preferred = driver.preferredChannels();
  return {.interfaceName = link_.interfaceName,
          .supportsSoloMode = driver.capabilities().supportsFennelSoloMode(),
          .supportsDataTransfer = true,
          .channelSequence = platformChannels(includingChannelSequence ? driver.channelSequence() : ChannelSequence{}),
          .isEnabled = link_.state() == NANState::enabled,
          .substate = driver.strategy(),
          .macAddress = link_.macAddress.get().macAddressObject(),
          .peerMasterChannel = preferred.master.platformChannel(),
          .peerPrimaryPreferredChannel = preferred.primary.platformChannel(),
          .peerSecondaryPreferredChannel = preferred.secondary.platformChannel()};
}

// The delegate's method is a template argument, so one loop serves every kind of event. The caller
// builds the arguments once, and each interested client is sent the same ones.
template <auto method>
void StateMonitors::tell(Configuration::Option option, const auto&... argument) const {
  for (const auto& [id, client] : clients_) {
    if (client.wants(option)) client.delegate.template call<method>(argument...);
  }
}

// Unlike the channel sequence, the mode is not compared with the old one, so setting the same
// value again sends it again.
void StateMonitors::setRealtimeMode(bool isOn) {
  realtimeMode_ = isOn;
  tell<&Delegate::updatedRealtimeMode>(Configuration::realtimeMode, isOn);
}

void StateMonitors::setChannelSequence(ChannelSequence sequence) {
  // Skipping the empty sequence also keeps the last real one for clients that `add` admits later.
  if (sequence.empty() || sequence == channelSequence_) return;  // A busy driver gives an empty one.
  channelSequence_ = std::move(sequence);
  tell<&Delegate::channelSequenceChangedEvent>(Configuration::channelSequence, platformChannels(channelSequence_));
}

// The object is built from what the link and the driver report at this moment, so a caller has to
// wait until a change has taken effect there.
void StateMonitors::notifyState() const {
  tell<&Delegate::updatedFennelState>(Configuration::state, stateObject(/*includingChannelSequence=*/false));
}

void StateMonitors::notifyStatistics() const { tell<&Delegate::updatedStatistics>(Configuration::statistics); }

void StateMonitors::notify(const FennelThreadCoexistenceEvent& event) const {
  tell<&Delegate::threadCoexistenceEvent>(
      Configuration::threadCoexistence,
      platform::Dictionary{{"FENNEL_2pt4GHZ_IN_CHAN_SEQ", event.channelSequenceWith2GHz},
                           {"FENNEL_REALTIME_TRAFFIC_START", event.realTimeTrafficStarted}});
}

void StateMonitors::notify(const FennelSoftAPChannelChangedEvent& event) const {
  // The cast below would wrap a number that does not fit in 16 bits: 65536 would reach clients as
  // channel 0.
  if (!std::in_range<std::uint16_t>(event.channel.number)) {
    return interfaceLogger.logError("Ignoring the impossible soft AP channel {}", event.channel.number);
  }
  tell<&Delegate::softAPChannelChangedEvent>(Configuration::softAPChannel, event.enabled,
                                             static_cast<std::uint16_t>(event.channel.number));
}

}  // namespace peerlink
