/*
 * Decides when the Fennel link is on the air, and carries host requests and peer frames over it.
 * Host requests change the services, the registrations or the mode and then call update, which
 * opens or closes the link through switchOn and switchOff. While the link is open, tick drops
 * silent peers, repeats what the others missed, announces and updates again. Received frames
 * refresh the peer list, go up to the host as events and may start sessions, which in turn send
 * through indicate. The methods share state_, which interfaceRemoved resets as a whole.
 */
#include "standins/radio/Fennel/FennelDevice.h"

#include "standins/radio/Base/Channels.h"
#include "standins/radio/Chip/Statistics.h"
#include "standins/radio/Station/Station.h"

namespace standins::radio {

using namespace drvbus;

namespace {

constexpr std::uint32_t suspendedMode = 2;
constexpr auto period = 1s;
constexpr auto longestSilence = 10s;
constexpr auto idleTime = 5s;  // This also gives peers time to learn that the last service has gone.
constexpr std::size_t mostPeers = 128;
constexpr std::size_t mostRegistrations = 256;

constexpr std::string_view vidcast = "Vidcast";
constexpr std::string_view vidcastConnectivity = "VidcastConnectivity";

// Zero and group addresses name no single peer. A registration with one still keeps the link up,
// but tellPeer skips it.
bool isPeerAddress(const MACAddress& address) { return address != MACAddress{} && !isGroupAddress(address); }

}  // namespace

FennelDevice::FennelDevice(Chip& chip, const Station& station)
    : chip_{chip},
      station_{station},
      link_{chip, Role::fennel},
      sessions_{std::bind_front(&FennelDevice::indicate, this)} {
  services_.clear();
  enterQueries();

  auto& requests = chip.requests;
  requests.on(Request::fennelPeerServiceRequest, Direction::set, Role::fennel,
              std::bind_front(&FennelDevice::changeService, this));
  requests.on(Request::fennelPeerTrafficRegistration, Direction::set, Role::fennel,
              std::bind_front(&FennelDevice::changeRegistration, this));
  requests.onSet<morvane80211_fennel_UMI_data>(
      Request::fennelUMITransmitPeer, Role::fennel,
      [this](const auto& record) { return indicate(record.peer, record.umiOption, {}); });
  requests.onSet<morvane80211_fennel_oper_mode>(Request::fennelOperatingMode, Role::fennel, [this](const auto& record) {
    // Only the step into suspension counts: the modes 0, 2, 2, 0, 2 make two suspensions. The
    // update that follows closes the link at once, without the idle time.
    if (std::exchange(state_.mode, record.mode) != suspendedMode && record.mode == suspendedMode) ++state_.suspensions;
    update();
    return 0;
  });
  // No handler is given for these four, so they change nothing in this class.
  requests.accept<morvane80211_fennel_control>(Request::fennelControl, Role::fennel);
  requests.accept<morvane80211_fennel_social_time_slots>(Request::fennelSocialTimeSlots, Role::fennel);
  requests.accept<fennel_peer_advert_add>(Request::fennelAdvertisers, Role::fennel);
  requests.accept<morvane80211_fennel_ppp_done>(Request::postPresenceDone, Role::fennel);

  link_.on<FennelFrame>(std::bind_front(&FennelDevice::receive, this));
}

void FennelDevice::enterQueries() {
  const auto onGet = [this](Request number, auto read) { chip_.requests.onGet(number, Role::fennel, read); };
  onGet(Request::fennelSyncEnabled, [this] { return morvane80211_fennel_sync_enabled{1, 0, link_.isOpen()}; });
  onGet(Request::fennelOperatingMode, [this] { return morvane80211_fennel_oper_mode{1, state_.mode}; });
  onGet(Request::fennelSyncChannelSequence, [this] { return channelSequence(); });
  onGet(Request::fennelStatistics, [this] { return statistics(); });
  // The length of this answer depends on the number of peers, so it is written to the call as
  // bytes and not returned as a fixed record.
  chip_.requests.on(Request::fennelPeerDatabase, Direction::get, Role::fennel,
                    [this](Call& call) { return call.answer(peerDatabase()); });
  onGet(Request::fennelPreferredChannels, [] {
    return morvane80211_fennel_preferred_channels{1, socialChannel5GHz, socialChannel2_4GHz, secondSocialChannel5GHz};
  });
  onGet(Request::fennelStrategy, [this] {
    // The sum works because updateChannels sets isRealTime only while the link is open, so real
    // time never counts without the link.
    const std::uint32_t strategy = link_.isOpen() + state_.isRealTime;  // 0 is off, 1 discovering, 2 real time.
    return morvane80211_fennel_strategy{1, strategy, strategy, 0, state_.lastSwitched.nanoseconds};
  });
  onGet(Request::fennelLowLatencyStatistics, [this] {
    return morvane80211_fennel_low_latency_statistics{1, 0, sessionFacts(link_.traffic(), state_.lastSwitched),
                                                      lowLatencyTrafficOf(link_.traffic())};
  });
}

/// Of each peer the radio keeps only the address and the signal strength.
ByteString FennelDevice::peerDatabase() const {
  // This limit hides the wider one of the same name above. The radio may know 128 peers, but the
  // answer lists the first 101 in address order.
  constexpr std::size_t mostPeers = 101, entrySize = 2064, addressOffset = 32, rssiOffset = 92;
  const auto count = std::min(state_.peers.size(), mostPeers);
  Writer database;
  database.u32(1).u32(count);
  const auto last = std::next(state_.peers.begin(), static_cast<std::ptrdiff_t>(count));
  for (auto peer = state_.peers.begin(); peer != last; ++peer) {
    // An entry starts out as zeros, and only the address and the signal strength are filled in.
    // Two peers give 8 + 2 * 2064 = 4136 bytes.
    std::array<std::uint8_t, entrySize> entry{};
    copyPrefix(std::span{entry}.subspan(addressOffset), peer->first);
    copyPrefix(std::span{entry}.subspan(rssiOffset), bytesOf(std::int64_t{link_.trafficWith(peer->first).lastRSSI}));
    database.bytes(entry);
  }
  return database.take();
}

std::int32_t FennelDevice::changeService(Call& call) {
  const auto header = loadPrefix<morvane80211_peer_service_request>(call.input);
  // The length in the header comes from the host, so it is compared with the bytes at hand before
  // subspan relies on it.
  if (!header || call.input.size() < sizeof *header + header->data_len) return errors::invalidArgument;
  const auto status =
      services_.change(call.input.subspan(sizeof *header, header->data_len), header->delete_request != 0);
  // The link must be open before announceSoon, which does nothing while it is closed. Both calls
  // follow whatever the status is.
  update();
  announceSoon();
  return status;
}

std::int32_t FennelDevice::changeRegistration(const Call& call) {
  const auto given = loadPrefix<morvane80211_fennel_peer_traffic_registration>(call.input);
  if (!given) return errors::invalidArgument;
  const auto& record = *given;
  // The hash travels in the first six bytes of the interface name field, and only the low eight
  // bits of the channel are kept.
  const Registration registration{fixedFieldText(record.unique_id).value_or(""),
                                  record.address,
                                  record.desired_latency,
                                  *loadPrefix<MACAddress>(record.ifname),
                                  static_cast<std::uint8_t>(record.desired_channel),
                                  call.client};
  // The host only asks whether the peer could be reached, and never withdraws this registration.
  if (registration.service == vidcastConnectivity) return 0;

  const auto* service = IndicatedService::named(registration.service);
  auto& registrations = state_.registrations;
  // Service, peer and latency class together are the key. The same service to the same peer with
  // another latency class is a separate registration.
  const auto known = std::ranges::find_if(registrations, [&](const Registration& one) {
    return one.service == registration.service && one.peer == registration.peer &&
           one.latencyClass == registration.latencyClass;
  });

  if (record.active != 0) {
    // The limit stops new registrations only. A known one can still be renewed when all 256 places
    // are taken.
    if (known == registrations.end() && registrations.size() >= mostRegistrations) return errors::noSpace;
    if (known == registrations.end()) {
      registrations.push_back(registration);
    } else {
      // A renewal takes over the hash, the channel and the owning client but leaves the start time
      // alone, so the session statistics count from the first registration.
      known->ssidHash = registration.ssidHash;
      known->channel = registration.channel;
      known->client = call.client;
    }
  } else if (known != registrations.end()) {
    // This must come before the erase, because the report reads the peer and the start time from
    // the registration.
    if (service != nullptr && service->isLowLatency) postSessionStatistics(*known);
    registrations.erase(known);
  }
  // For a start, update has to open the link first, or indicate would answer networkDown. For a
  // stop, the idle time normally keeps the link open long enough to tell the peer.
  update();
  tellPeer(registration, record.active != 0);
  return 0;
}

void FennelDevice::clientRemoved(ClientID client) {
  const auto isOrphaned = [client](const Registration& one) { return one.client == client; };
  // The peers are told while the registrations still exist, since these hold the service and the
  // address. The update comes last and only if something was erased.
  for (const auto& registration : state_.registrations) {
    if (isOrphaned(registration)) tellPeer(registration, false);
  }
  if (std::erase_if(state_.registrations, isOrphaned) > 0) update();
}

void FennelDevice::tellPeer(const Registration& registration, bool isStart) {
  const auto* service = IndicatedService::named(registration.service);
  if (service != nullptr && isPeerAddress(registration.peer)) sessions_.tell(registration.peer, *service, isStart);
}

// Sends one frame to one peer, both for sessions_ and for the host's own transmit request. When it
// returns an error, the completion is dropped without being called.
std::int32_t FennelDevice::indicate(const MACAddress& peer, std::uint32_t option, Link::Completion completion) {
  if (!isPeerAddress(peer) || option == 0) return errors::invalidArgument;
  if (!link_.isOpen()) return errors::networkDown;
  if (link_.isCongested()) return errors::noBufferSpace;

  // The frame carries no services, because they would be stale when it is repeated.
  auto sender = node();
  sender.unicastOption = option;
  auto bytes = masterIndication(sender).take();
  state_.sentBytes += bytes.size();
  link_.send(peer, FennelFrame{std::move(bytes), option}, std::move(completion));
  return 0;
}

void FennelDevice::update() {
  // All three conditions must hold, and losing one closes the link at once. Losing the need only
  // starts the idle time.
  const bool isAllowed = chip_.isPowered() && chip_.isUp(Role::fennel) && state_.mode != suspendedMode;
  const bool isNeeded = services_.needLink() || !state_.registrations.empty() || sessions_.isAnyStartedByPeer();
  // Each tick renews this while the need lasts. If the tick at 0 s still saw a need that ended at
  // 0.4 s, the ticks from 1 s to 4 s leave the link open and the one at 5 s closes it.
  if (isNeeded) state_.lastNeeded = now();
  if (!isAllowed || now() - state_.lastNeeded >= idleTime) {
    switchOff();
  } else if (isNeeded) {
    switchOn();
  }
  updateChannels();
}

void FennelDevice::switchOn() {
  if (link_.isOpen()) return;
  link_.open();
  chip_.announceLinkChange();
  state_.lastSwitched = now();
  // The clock exists only while the link is open, and switchOff drops it, so tick may announce
  // without asking whether the link is open.
  state_.clock = chip_.after(period, std::bind_front(&FennelDevice::tick, this), period);
  chip_.post(Role::fennel, Event::fennelSyncStateChanged);
  announceSoon();
}

void FennelDevice::switchOff() {
  if (!link_.isOpen()) return;
  link_.close();
  chip_.announceLinkChange();
  state_.lastSwitched = now();
  state_.clock = {};
  state_.nextAnnouncement = {};
  // The host must hear of this first: it keeps its address if the link goes off in the middle of a session.
  chip_.post(Role::fennel, Event::fennelSyncStateChanged);
  while (!state_.peers.empty()) peerLost(MACAddress{state_.peers.begin()->first});
  // Called here as well as in update, so that the end of real time and the empty channel sequence
  // are posted before the statistics.
  updateChannels();
  chip_.post(Role::fennel, Event::fennelStatistics);
}

// Works out the real-time state and the channel sequence afresh from the registrations and the
// link. An event is posted only when the result differs from the stored one, so repeated calls are
// harmless.
void FennelDevice::updateChannels() {
  const auto stream = std::ranges::find_if(state_.registrations, [](const Registration& one) {
    const auto* service = IndicatedService::named(one.service);
    return service != nullptr && service->isRealTime;
  });
  const bool isRealTime = link_.isOpen() && stream != state_.registrations.end();
  if (std::exchange(state_.isRealTime, isRealTime) != isRealTime) {
    chip_.post(Role::fennel, isRealTime ? Event::fennelRealtimeModeStart : Event::fennelRealtimeModeEnd);
  }

  // Peers meet on the social channels at the start of each half of the sequence. The other slots go to the channel of
  // the real-time stream, or else to the station's.
  ChannelSequence channels{};
  if (link_.isOpen()) {
    // The whole sequence is filled first and the social slots are then written over it. With a
    // stream on channel 149, slots 3 to 7 and those from 11 on hold 149. A stream that gives
    // channel 0 stays on the social channel.
    channels.fill(!isRealTime ? station_.channel() : stream->channel != 0 ? stream->channel : socialChannel5GHz);
    channels[0] = channels[1] = channels[2] = channels[9] = channels[10] = socialChannel5GHz;
    channels[8] = socialChannel2_4GHz;
  }
  if (std::exchange(state_.channels, channels) != channels) {
    chip_.post(Role::fennel, Event::fennelChannelSequenceChanged, bytesOf(channelSequence()));
  }
}

void FennelDevice::tick() {
  for (auto next = state_.peers.begin(); next != state_.peers.end();) {
    // The iterator moves on and the entry is copied before peerLost, which erases the entry from
    // the map. Silence of exactly 10 s is still tolerated.
    if (const auto [peer, lastHeard] = *next++; now() - lastHeard > longestSilence) peerLost(peer);
  }
  for (const auto& [peer, lastHeard] : state_.peers) {
    // A peer with a frame still on its way is left for a later tick, so that the same message is
    // not queued twice.
    if (!link_.isSendingTo(peer)) sessions_.repeatTo(peer);
  }
  announce();
  // Last, because it may close the link, which empties the peer list and drops the clock.
  update();
}

void FennelDevice::announce() {
  auto frame = masterIndication(node());
  services_.writeAttributes(frame);
  state_.sentBytes += frame.size();
  link_.announce(FennelFrame{frame.take()});
}

void FennelDevice::announceSoon() {
  constexpr auto delay = 10ms;  // The records of one service come in several requests.
  if (!link_.isOpen() || state_.nextAnnouncement) return;
  // Changes that come during the delay join the pending announcement and do not postpone it. The
  // frame is built when the delay ends, so it holds them all.
  state_.nextAnnouncement = chip_.after(delay, [this] {
    state_.nextAnnouncement = {};
    announce();
  });
}

// Handles a frame from a peer, known or new. A new peer is refused when 128 are known, and its
// frame then reaches neither the host nor the sessions.
bool FennelDevice::receive(const Frame& frame, const FennelFrame& received) {
  if (!state_.peers.contains(frame.source)) {
    if (state_.peers.size() >= mostPeers) return false;
    // A newcomer hears the services after 10 ms and need not wait for the next tick.
    announceSoon();
  }
  // Every frame renews the time, but the data path is rebuilt only when the peer is new, and
  // before the host sees the frame.
  if (state_.peers.insert_or_assign(frame.source, now()).second) peersChanged();
  state_.receivedBytes += received.bytes.size();

  const auto time = synchronizedTime();
  auto payload = copyOf(bytesOf(morvane80211_act_frm_hdr{.addr = frame.source,
                                                         .chan = channelRecord(socialChannel5GHz),
                                                         .rssi = frame.rssi,
                                                         .mactime = static_cast<std::uint32_t>(time),
                                                         .TSF = time}));
  append(payload, received.bytes);
  chip_.post(Role::fennel, Event::fennelActionFrame, payload);
  if (received.unicastOption != 0) {
    sessions_.hear(frame.source, received.unicastOption);
    // The option may have started or ended a session of the peer, and such a session alone can
    // keep the link open.
    update();
  }
  return true;
}

// The address must not refer to the key inside the map, because it is used again after the erase.
// Unknown peers are ignored.
void FennelDevice::peerLost(const MACAddress& peer) {
  using Presence = morvane80211_peer_presence_indication;
  if (state_.peers.erase(peer) == 0) return;
  sessions_.forgetStartedBy(peer);
  peersChanged();
  chip_.post(Role::fennel, Event::peerPresence, bytesOf(Presence{.address = peer, .state = Presence::lost}));
}

void FennelDevice::interfaceRemoved(Role role) {
  if (role != Role::fennel) return;
  link_.clear();
  // The peers learn of these ends when the interface is back, unless the host has registered the traffic again by then.
  for (const auto& registration : state_.registrations) tellPeer(registration, false);
  // Both loops read state_, so they come before its reset. The sessions object itself is not reset
  // and keeps the ends that are still to be told.
  for (const auto& [peer, lastHeard] : state_.peers) sessions_.forgetStartedBy(peer);
  services_.clear();
  state_ = {};
  peersChanged();
}

/// Packets pass to every peer that is heard, on the interface and on its companion. They need no registration.
void FennelDevice::peersChanged() {
  // The list is built anew and handed over whole, two entries for each peer. With no peers left it
  // is empty.
  std::vector<DataPeer> dataPeers;
  for (const auto& [peer, lastHeard] : state_.peers) {
    for (const auto role : {Role::fennel, Role::fennelCompanion}) dataPeers.push_back({role, peer, role});
  }
  chip_.setDataPeers(Role::fennel, std::move(dataPeers));
  chip_.announceLinkChange();
}

// The master is the highest address among this node and its peers, and the last key of the ordered
// map is the highest peer. The first registration with a hash supplies the infrastructure address,
// and without one the radio's own is used.
FennelNode FennelDevice::node() const {
  const auto own = link_.address();
  const auto hashed =
      std::ranges::find_if(state_.registrations, [](const Registration& one) { return one.ssidHash != MACAddress{}; });
  return {.address = own,
          .master = state_.peers.empty() ? own : std::max(own, state_.peers.rbegin()->first),
          .time = synchronizedTime(),
          .channels = state_.channels,
          .countryCode = station_.countryCode(),
          .network = station_.network(),
          .infrastructureAddress =
              hashed != state_.registrations.end() ? hashed->ssidHash : chip_.address(Role::infrastructure),
          .isSimultaneousDualBand = chip_.has(Capability::simultaneousDualBand),
          .isDFSProxy = chip_.has(Capability::dfsProxy)};
}

morvane80211_fennel_sync_channel_sequence FennelDevice::channelSequence() const {
  morvane80211_fennel_sync_channel_sequence record{.version = 1, .length = std::tuple_size_v<ChannelSequence>};
  std::ranges::transform(state_.channels, record.channel.begin(), channelRecord);
  return record;
}

// The duration is in milliseconds since the link was opened. While it is closed, lastSwitched is
// the time of closing, so 0 is reported.
morvane80211_fennel_statistics FennelDevice::statistics() const {
  return {
      .version = 1,
      .rxBytes = state_.receivedBytes,
      .txBytes = state_.sentBytes,
      .numOfPacketFailures = static_cast<std::uint32_t>(link_.traffic().failedFrames),
      .selfInfraChannel = station_.channel(),
      .numOfPeers = static_cast<std::uint8_t>(state_.peers.size()),
      .sessionDuration = link_.isOpen() ? static_cast<std::uint64_t>((now() - state_.lastSwitched).milliseconds()) : 0,
      .suspendCount = state_.suspensions,
      .afRxBytes = state_.receivedBytes,
      .selfInfraChannelFlags = channelRecord(station_.channel()).flags};
}

// The caller chooses the start: the last switch of the link for a query, the registration for an
// ended session. This duration is in seconds.
morvane80211_fennel_low_latency_configs FennelDevice::sessionFacts(const Traffic& traffic, TimePoint started) const {
  return {.isSDB = chip_.has(Capability::simultaneousDualBand),
          .countryCode = {1, station_.countryCode()},
          .peerRssi5G = traffic.lastRSSI,
          .selfPostSessionStartInfra = channelRecord(station_.channel()),
          .sessionDuration = static_cast<std::uint64_t>((now() - started).seconds())};
}

void FennelDevice::postSessionStatistics(const Registration& ended) {
  const auto traffic = link_.trafficWith(ended.peer);
  const auto facts = sessionFacts(traffic, ended.started);
  morvane80211_fennel_low_latency_statistics_reduced report{1, 0, facts, {countsOf(traffic)}};
  // The reduced report has room for the counts alone, so only the value of each bin is copied.
  std::ranges::transform(rssiHistogramOf(traffic), report.traffic.histograms.rxRSSI, &histogramBin_s::value);
  chip_.post(Role::fennel, Event::fennelLowLatencyStatistics, bytesOf(report));
  // Other low-latency services end with the first report. Vidcast adds a second one with the byte
  // totals of the device and its current number of peers.
  if (ended.service != vidcast) return;

  const auto peerCount = static_cast<std::uint16_t>(state_.peers.size());
  chip_.post(
      Role::fennel, Event::vidcastStatistics,
      bytesOf(morvane80211_p2p_vidcast_statistics{.txBytes = state_.sentBytes,
                                                  .rxBytes = state_.receivedBytes,
                                                  .totalDuration = static_cast<std::uint32_t>(facts.sessionDuration),
                                                  .totalPeerCount = peerCount,
                                                  .routablePeerCount = peerCount,
                                                  .fennelVersion = fennelVersion,
                                                  .selfInfraChannel = station_.channel(),
                                                  .startingRSSI = traffic.lastRSSI,
                                                  .selfIsSDB = facts.isSDB}));
}

}  // namespace standins::radio
