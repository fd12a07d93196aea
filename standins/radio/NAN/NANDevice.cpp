/*
 * Runs NAN as one unit: host requests switch it on and off, and a repeating job drives cluster,
 * discovery and datapaths while it is on. Whether the link is open serves as the on/off state.
 * Whenever datapaths or network conditions may have changed, the established links are read
 * afresh, and the preferred channels, the shared connection's address and the chip's data peers
 * are derived from them. Out-of-band action frames bypass discovery and datapaths and go straight
 * between host and link.
 */
#include "standins/radio/NAN/NANDevice.h"

#include "standins/radio/Base/Channels.h"
#include "standins/radio/Station/Station.h"

namespace standins::radio {

using namespace drvbus;

namespace {

// Gives one entry per link, or two for a link between companion interfaces: a companion link and a
// plain data link make three peers.
std::vector<DataPeer> dataPeersOf(std::span<const NANDataLink> links) {
  std::vector<DataPeer> peers;
  for (const auto& link : links) {
    peers.push_back(link.peer);
    // The clients of a low-latency datapath send their control traffic over the management interface.
    if (link.peer.interface == Role::nanCompanion && link.peer.peerInterface == Role::nanCompanion) {
      peers.push_back({Role::nan, link.peer.address, Role::nan});
    }
  }
  return peers;
}

}  // namespace

// The callback reaches members that are constructed after `datapaths_`, such as
// `preferredChannels_`, so it must not run during construction.
NANDevice::NANDevice(Chip& chip, const Station& station)
    : chip_{chip},
      station_{station},
      link_{chip, Role::nan},
      discovery_{chip, link_},
      datapaths_{chip, link_, station, discovery_, [this] { followDatapaths(); }},
      cluster_{chip, link_, station, discovery_} {
  auto& requests = chip.requests;
  requests.onGet(Request::nanEnable, Role::nan, [this] { return morvane80211_nan_enable{link_.isOpen()}; });
  requests.onSet<morvane80211_nan_enable>(Request::nanEnable, Role::nan,
                                          [this](auto record) { return record.enable != 0 ? enable() : disable(); });
  requests.onGet(Request::nanDeviceCapability, Role::nan, [this] { return capabilities(); });
  requests.onSet<morvane80211_nan_oob_act_frm_data>(Request::nanOutOfBandActionFrame, Role::nan,
                                                    std::bind_front(&NANDevice::sendOutOfBand, this));
  // These two get no handler, so the settings change nothing in this class.
  requests.accept<morvane80211_nan_ps_restriction>(Request::nanPowerSaveRestriction, Role::nan);
  requests.accept<morvane80211_nan_ir_status>(Request::nanInfraRelayStatus, Role::nan);

  link_.on<OutOfBandFrame>(std::bind_front(&NANDevice::receiveOutOfBand, this));
}

morvane80211_nan_device_capability NANDevice::capabilities() const {
  return {.num_tx_chains = hardware::chains,
          .num_rx_chains = hardware::chains,
          .operation_mode_ht_vht = hardware::vhtMode,
          .supported_bands = hardware::bothBands,
          .max_channel_switch_time = hardware::channelSwitchMilliseconds,
          .nan_restore_supported = true,
          .max_publishers = chip_.configuration.mostPublishes,
          .max_subscribers = chip_.configuration.mostSubscribes,
          .max_peer_entries = UINT8_MAX,
          .max_dp_sessions = chip_.configuration.mostDatapaths,
          .max_avail_maps = 2,
          .max_nan_interfaces = 2};
}

// Enabling twice succeeds without restarting the cluster or the clock. The power check comes
// first, so a chip without power gives an error even if the link is open.
std::int32_t NANDevice::enable() {
  constexpr auto period = 1s;
  if (!chip_.isPowered()) return errors::poweredOff;
  if (link_.isOpen()) return 0;
  link_.open();
  cluster_.start();
  const auto tick = [this] {
    cluster_.tick();
    discovery_.tick();
    datapaths_.tick();
    followDatapaths();  // This radio or a peer may have changed its network.
  };
  clock_ = chip_.after(period, tick, period);
  return 0;
}

std::int32_t NANDevice::disable() {
  // This comes before the link closes, because the peers are told of the end through frames.
  datapaths_.endAll();
  discovery_.forgetServices();
  link_.close();
  clock_ = {};
  return 0;
}

// Since this also runs before the host hears of a new datapath, channels, address and peers are in
// place by then.
void NANDevice::followDatapaths() {
  const auto links = datapaths_.established();
  updatePreferredChannels(links);
  updateLease(links);
  chip_.setDataPeers(Role::nan, dataPeersOf(links));
}

/// The preferred channel list (PCL) names the 5 GHz channels that the datapaths must be served on: those of the access
/// points that this radio and its peers have joined, or else a social channel. Two or more mean that a radio has to
/// switch between channels. Without a datapath the list is empty.
void NANDevice::updatePreferredChannels(std::span<const NANDataLink> links) {
  std::set<std::uint8_t> channels;
  // The set merges duplicates: with this radio on 36 and peers on 36 and 149, two channels remain.
  // If all are on channel 6, the filter below empties the set and the social channel takes over.
  for (const auto& link : links) channels.insert({station_.channel(), link.peerInfrastructureChannel});
  std::erase_if(channels, [](auto one) { return is2_4GHz(one) || std::ranges::count(supportedChannels, one) == 0; });
  if (channels.empty() && !links.empty()) channels = {secondSocialChannel5GHz};
  // Stores the new set and compares the old one with it, so an unchanged list posts no event.
  if (std::exchange(preferredChannels_, channels) == channels) return;

  morvane80211_nan_preferred_channels_changed_event event{};
  // The set is sorted, so if the record is too small, the highest channels are left out.
  event.num_channels = std::min(channels.size(), event.preferredChannels.size());
  std::copy_n(channels.begin(), event.num_channels, event.preferredChannels.begin());
  chip_.post(Role::nan, Event::nanPreferredChannelsChanged, bytesOf(event));
}

/// Stands in for DHCP on a shared internet connection, which is a datapath between two data interfaces. The address
/// lasts until the interface goes down, so it outlives a datapath that the hosts are about to set up again.
void NANDevice::updateLease(std::span<const NANDataLink> links) {
  const auto interface = chip_.stack().interface(interfaceName(Role::nanData));
  if (!interface) return;

  auto address = interface->ipv4Address;
  for (const auto& link : links) {
    if (link.hostNumber != 0) address = {192, 168, 2, link.hostNumber};
  }
  if (!chip_.isUp(Role::nanData)) address.reset();
  if (address != interface->ipv4Address) {
    chip_.assignAddresses(Role::nanData, address, interface->routableAddresses);
  }
}

void NANDevice::interfaceRemoved(Role role) {
  if (role != Role::nan) return;
  // Forgetting first leaves `disable` no datapaths to end, so neither peers nor host are told of
  // any.
  datapaths_.forgetAll();
  disable();
  link_.clear();
  cluster_.forgetSettings();
}

// Link, cluster and clock keep running, and datapaths without security survive.
void NANDevice::resetBegan() {
  discovery_.forgetServices();
  datapaths_.forgetSecure();
}

// Only an oversized payload or a congested link fails the call itself. Otherwise it returns 0, and
// the status event with the host's token tells the outcome, even when NAN is off.
std::int32_t NANDevice::sendOutOfBand(const morvane80211_nan_oob_act_frm_data& record) {
  using Report = morvane80211_nan_oob_act_frm_tx_status;
  if (record.payload.length > record.payload.data.size()) return errors::invalidArgument;
  if (link_.isCongested()) return errors::noBufferSpace;

  // The token is copied because the report may run after this call, when `record` may be gone.
  const auto report = [this, token = record.token](Report::Result result, Report::Reason reason = {}) {
    chip_.post(Role::nan, Event::nanOutOfBandActionFrameStatus, bytesOf(Report{token, result, reason}));
  };
  OutOfBandFrame frame{record.bssid, copyOf(std::span{record.payload.data}.first(record.payload.length))};
  if (!link_.isOpen()) {
    report(Report::Result::disabled, Report::Reason::disabled);
  } else if (isGroupAddress(record.dstAddr)) {
    link_.announce(std::move(frame), record.dstAddr);
    // Group frames have no single receiver to acknowledge them, so success is reported at once.
    report(Report::Result::success);
  } else {
    link_.send(record.dstAddr, std::move(frame), [report](Link::Outcome outcome) {
      // Every outcome but acceptance, a refusal included, reaches the host as a missing
      // acknowledgement.
      report(outcome == Link::Outcome::accepted ? Report::Result::success : Report::Result::noAcknowledgement);
    });
  }
  return 0;
}

bool NANDevice::receiveOutOfBand(const Frame& frame, const OutOfBandFrame& received) {
  morvane80211_nan_oob_act_frm_rx_data event{frame.destination, frame.source, received.bssid,
                                             channelRecord(socialChannel2_4GHz), frame.rssi};
  // A payload that doesn't fit is turned down whole, not cut short, and the host gets no event.
  if (received.bytes.size() > event.payload.data.size()) return false;
  event.payload.length = copyPrefix(event.payload.data, received.bytes);
  chip_.post(Role::nan, Event::nanOutOfBandActionFrameReceived, bytesOf(event));
  return true;
}

}  // namespace standins::radio
