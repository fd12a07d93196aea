#include "PeerFabric/Channels/RecordValues.h"
#include "PeerFabric/Fennel/FennelPeer.h"
#include "PeerFabric/WlanCtlDriver/RecordFields.h"
#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"

namespace peerlink {
namespace {

using namespace platform::drvbus;

/// Moves the options from the bits that clients use to those that the driver uses.
std::uint32_t peerIndicationOf(hopkit::FennelTrafficRegistrationOptions options) {
  using namespace hopkit::FennelTrafficRegistrationOption;
  constexpr std::pair<hopkit::FennelTrafficRegistrationOptions, std::uint32_t> driverBits[] = {
      {overInfrastructure, 0x02}, {peerIndication, 0x08}, {recovery, 0x20}, {remoteCamera, 0x40}};
  std::uint32_t indication = 0;
  for (const auto& [option, bit] : driverBits) {
    if ((options & option) != 0) indication |= bit;
  }
  return indication;
}

/// Frames a DNS question or record as the action frame attribute that will carry it.
ByteString serviceElement(ByteView key, std::optional<ByteView> value) {
  constexpr std::uint8_t requestType = 1;
  constexpr std::uint8_t responseType = 2;
  if (key.empty()) return {};
  const auto body = value ? encode(narrowed<std::uint16_t>(key.size()), key, narrowed<std::uint16_t>(value->size()),
                                   std::uint16_t{0}, *value)
                          : encode(std::uint32_t{0}, key);
  return encode(value ? responseType : requestType, narrowed<std::uint16_t>(body.size()), body);
}

/// Clamps a peer's number to a field of a record, so that no value from a peer can make the request fail.
template <class Field>
Field saturated(std::int64_t value) {
  return static_cast<Field>(
      std::clamp<std::int64_t>(value, std::numeric_limits<Field>::min(), std::numeric_limits<Field>::max()));
}

fennel_peer_advert_add advertiserRecord(const FennelPeer& peer) {
  fennel_peer_advert_add record{
      .tx_delay = saturated<std::uint16_t>(peer.syncContention.value_or(0)),
      .rssi = saturated<std::int8_t>(peer.averageRSSI().value_or(0)),
      .ms = peer.mactime.value_or(0),
      .addr = peer.macAddress.address,
  };
  if (const auto& state = peer.dataPathStateParameter) {
    record.aw_counter = bits<0, 16>(state->availabilityWindowSequenceNumber.value_or(0));  // This counter wraps.
  }
  if (const auto& synchronization = peer.synchronizationParameter) {
    record.tx_counter = synchronization->downCounter;
    record.period_tu = synchronization->actionFramePeriod;
    record.aw_cmn_length = synchronization->availabilityWindowLength;
    record.aw_ext_length = synchronization->availabilityWindowExtensionLength;
    record.aw_period = synchronization->availabilityWindowPeriod;
    record.presence_mode = synchronization->presenceMode;
  }
  if (const auto& election = peer.electionParameter) {
    record.dist_top = saturated<std::uint8_t>(election->hopCount);
    record.self_metrics = election->selfMetric.rawValue();
    record.top_master_metrics = election->rootMetric.rawValue();
    record.top_master = election->rootNode.address;
  }
  return record;
}

}  // namespace

std::optional<bool> WlanCtlDriver::isSyncEnabled() const {
  const auto record = tryGet<morvane80211_fennel_sync_enabled>(Request::fennelSyncEnabled);
  return record ? std::optional{record->enabled != 0} : std::nullopt;
}

std::uint32_t WlanCtlDriver::strategy() const {
  // What clients call the strategy is the record's `param`, not its `strategy`.
  return getOrZeros<morvane80211_fennel_strategy>(Request::fennelStrategy).param;
}

FennelPreferredChannels WlanCtlDriver::preferredChannels() const {
  const auto record = getOrZeros<morvane80211_fennel_preferred_channels>(Request::fennelPreferredChannels);
  return {ChannelInformation{record.master}, ChannelInformation{record.preferred},
          ChannelInformation{record.secondary_preferred}};
}

ChannelSequence WlanCtlDriver::channelSequence() const {
  return channelSequenceOf(getOrZeros<morvane80211_fennel_sync_channel_sequence>(Request::fennelSyncChannelSequence));
}

std::int32_t WlanCtlDriver::operatingMode() const {
  const auto mode = getOrZeros<morvane80211_fennel_oper_mode>(Request::fennelOperatingMode).mode;
  return std::in_range<std::int32_t>(mode) ? static_cast<std::int32_t>(mode) : 0;
}

std::optional<morvane80211_fennel_statistics> WlanCtlDriver::statistics() const {
  return tryGet<morvane80211_fennel_statistics>(Request::fennelStatistics);
}

std::optional<morvane80211_fennel_low_latency_statistics> WlanCtlDriver::lowLatencyStatistics() const {
  return tryGet<morvane80211_fennel_low_latency_statistics>(Request::fennelLowLatencyStatistics);
}

void WlanCtlDriver::setOperatingMode(std::int32_t mode) {
  set(Request::fennelOperatingMode, morvane80211_fennel_oper_mode{.mode = narrowed<std::uint32_t>(mode)});
}

void WlanCtlDriver::setVidcastSinkMode(bool isEnabled) {
  const auto record = std::make_unique<morvane80211_fennel_control>();
  platform::setFixedFieldText(record->name, "vidcastSink");
  record->value = isEnabled;
  set(Request::fennelControl, *record);
}

void WlanCtlDriver::setSocialTimeSlotsEnabled(bool isEnabled) {
  set(Request::fennelSocialTimeSlots, morvane80211_fennel_social_time_slots{.version = 1, .enabled = isEnabled});
}

void WlanCtlDriver::registerPeerTraffic(const FennelPeerTraffic& traffic, bool isActive) {
  const auto [service, latencyClass, peer] = traffic.record();
  morvane80211_fennel_peer_traffic_registration record{
      .version = 1,
      .address = peer.address,
      .desired_latency = latencyClass,
      .active = isActive,
      .rtPeerIndication = peerIndicationOf(traffic.options),
      .desired_channel = narrowed<std::uint16_t>(traffic.preferredChannel.number),
      .desired_sec_channel = narrowed<std::uint16_t>(traffic.secondaryPreferredChannel.number),
  };
  record.unique_id_length = platform::setFixedFieldText(record.unique_id, service);
  if (traffic.ssidHash) platform::copyPrefix(record.ifname, traffic.ssidHash->address);
  set(Request::fennelPeerTrafficRegistration, record);
}

void WlanCtlDriver::setUMITransmitPeer(FennelActionFrame::UnicastMasterIndicationOptions option, WiFiAddress peer) {
  set(Request::fennelUMITransmitPeer,
      morvane80211_fennel_UMI_data{.version = 1, .umiOption = rawValue(option), .peer = peer.address});
}

void WlanCtlDriver::sendServiceRequest(bool isAdding, ByteView key, std::optional<ByteView> value) {
  const auto element = serviceElement(key, value);
  const morvane80211_peer_service_request header{
      .version = 1, .delete_request = !isAdding, .data_len = narrowed<std::uint16_t>(element.size())};
  setBytes(Request::fennelPeerServiceRequest, encode(platform::bytesOf(header), element));
}

void WlanCtlDriver::setAdvertisers(const FennelPeer& peer) { set(Request::fennelAdvertisers, advertiserRecord(peer)); }

}  // namespace peerlink
