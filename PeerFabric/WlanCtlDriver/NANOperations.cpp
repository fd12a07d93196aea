#include "PeerFabric/WlanCtlDriver/NANRecords.h"
#include "PeerFabric/WlanCtlDriver/RecordFields.h"
#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"

namespace peerlink {
namespace {

using namespace platform::drvbus;

/// The size of the attribute with its identifier and length. Throws for a kind that the driver does not take.
std::size_t carriedSize(const NANAttribute::Attribute& attribute) {
  constexpr std::size_t headerSize = 3;
  if (const auto* body = attribute.as<NANAttribute::CountryCode>()) return headerSize + encode(*body).size();
  if (const auto* body = attribute.as<NANAttribute::ExtendedWLANInfrastructure>())
    return headerSize + encode(*body).size();
  throw WiFiError{Morvane80211Status::notSupported};
}

bool isCommittedToChannels(const NANAvailabilityEntry& entry) {
  using enum NANAvailabilityEntry::ControlFlag;
  const auto* channels =
      std::get_if<NANAvailabilityEntry::BandChannelEntries::Channels>(&entry.bandChannelEntries.entries);
  return entry.control.contains(committed) && !entry.control.intersects({potential, conditional}) &&
         channels != nullptr && !channels->empty();
}

/// The slots in which an out-of-band frame may be sent. The radio alternates between the two bands.
std::uint64_t slotsOf(NANBitmap::Band band) {
  if (band == NANBitmap::BandFlag::band2_4GHz) return 0x0000'00FF'0000'00FF;
  if (band == NANBitmap::BandFlag::band5GHz) return 0x0000'FF00'0000'FF00;
  return ~std::uint64_t{0};
}

}  // namespace

NANDriverCapabilities WlanCtlDriver::nanCapabilities() const {
  return nanCapabilitiesOf(get<morvane80211_nan_device_capability>(Request::nanDeviceCapability));
}

std::optional<bool> WlanCtlDriver::isNANEnabled() const {
  const auto record = tryGet<morvane80211_nan_enable>(Request::nanEnable);
  return record ? std::optional{record->enable != 0} : std::nullopt;
}

void WlanCtlDriver::setNANEnabled(bool isEnabled) { set(Request::nanEnable, morvane80211_nan_enable{isEnabled}); }

std::optional<WiFiAddress> WlanCtlDriver::clusterID() const {
  const auto record = tryGet<morvane80211_nan_cluster_id>(Request::nanClusterID);
  return record ? std::optional{WiFiAddress{record->current_clusterId}} : std::nullopt;
}

void WlanCtlDriver::setClusterID(WiFiAddress clusterID) {
  set(Request::nanClusterID, morvane80211_nan_cluster_id{clusterID.address, clusterID.address});
}

std::optional<NANAttribute::MasterIndication> WlanCtlDriver::masterPreference() const {
  const auto preference = tryGet<morvane80211_nan_master_pref>(Request::nanMasterPreference);
  if (!preference) return std::nullopt;
  const auto factor = tryGet<morvane80211_nan_random_factor>(Request::nanRandomFactor);
  if (!factor) return std::nullopt;
  return NANAttribute::MasterIndication{preference->curr_master_pref, factor->curr_random_factor};
}

void WlanCtlDriver::setMasterPreference(NANAttribute::MasterIndication metric) {
  set(Request::nanMasterPreference, morvane80211_nan_master_pref{metric.masterPreference, metric.masterPreference});
  set(Request::nanRandomFactor, morvane80211_nan_random_factor{metric.randomFactor, metric.randomFactor});
}

NANAwakeDWPeriods WlanCtlDriver::dwAwakePeriod() const {
  const auto record = getOrZeros<morvane80211_nan_dw_awake_period>(Request::nanDWAwakePeriod);
  return {awakeIntervalOf(record.period_24G), awakeIntervalOf(record.period_5G)};
}

void WlanCtlDriver::setDWAwakePeriod(NANAwakeDWPeriods periods) {
  set(Request::nanDWAwakePeriod,
      morvane80211_nan_dw_awake_period{rawValue(periods.on2_4GHz), rawValue(periods.on5GHz)});
}

Channel WlanCtlDriver::primaryMasterChannel() const {
  return {getOrZeros<morvane80211_nan_master_channel>(Request::nanPrimaryMasterChannel).channel};
}

void WlanCtlDriver::setPrimaryMasterChannel(Channel channel) {
  set(Request::nanPrimaryMasterChannel, morvane80211_nan_master_channel{narrowed<std::uint8_t>(channel.number)});
}

Channel WlanCtlDriver::secondaryMasterChannel() const {
  return {getOrZeros<morvane80211_nan_master_channel>(Request::nanSecondaryMasterChannel).channel};
}

void WlanCtlDriver::setSecondaryMasterChannel(Channel channel) {
  set(Request::nanSecondaryMasterChannel, morvane80211_nan_master_channel{narrowed<std::uint8_t>(channel.number)});
}

bool WlanCtlDriver::hostElection() const {
  const auto record = tryGet<morvane80211_nan_host_election>(Request::nanHostElection);
  return !record || record->enabled != 0;
}

void WlanCtlDriver::setHostElection(bool isEnabled) {
  set(Request::nanHostElection, morvane80211_nan_host_election{isEnabled});
}

void WlanCtlDriver::setRoleConfiguration(const NANElectionParameters& parameters) {
  set(Request::nanRoleConfiguration, roleRecord(parameters));
}

void WlanCtlDriver::validateAttributes(const NANAttribute::List& attributes) {
  constexpr std::size_t capacity = 255;
  std::size_t total = 0;
  for (const auto& attribute : attributes) total += carriedSize(attribute);
  if (total > capacity) throw WiFiError{Morvane80211Status::insufficientMemory};
}

void WlanCtlDriver::publish(const NANPublish::Configuration& configuration) {
  Wiped<morvane80211_nan_publish_data> wiped;
  fill(wiped.record, configuration);
  set(Request::nanPublish, wiped.record);
}

void WlanCtlDriver::cancelPublish(std::uint8_t instanceID) {
  set(Request::nanCancelPublish, morvane80211_nan_cancel_publish_data{instanceID});
}

void WlanCtlDriver::subscribe(const NANSubscribe::Configuration& configuration) {
  set(Request::nanSubscribe, subscribeRecord(configuration));
}

void WlanCtlDriver::cancelSubscribe(std::uint8_t instanceID) {
  set(Request::nanCancelSubscribe, morvane80211_nan_cancel_subscribe_data{instanceID});
}

void WlanCtlDriver::transmitFollowUp(ByteView serviceInfo, std::uint8_t localInstanceID, WiFiAddress peerAddress,
                                     std::uint8_t peerInstanceID) {
  morvane80211_nan_follow_up_transmit_data record{.local_service_id = localInstanceID,
                                                  .requestor_instance_id = peerInstanceID,
                                                  .destination_address = peerAddress.address};
  record.service_specific_info.length = putWhole(record.service_specific_info.info, serviceInfo);
  set(Request::nanFollowUp, record);
}

void WlanCtlDriver::transmitOutOfBandActionFrame(const NANActionFrame& frame, WiFiAddress source,
                                                 WiFiAddress destination, WiFiAddress bssid, NANBitmap::Band band) {
  constexpr std::uint16_t timeout = 3000;
  const auto encoded = frame.encoded();
  if (!encoded) throwInvalidParameters();
  morvane80211_nan_oob_act_frm_data record{
      .bitmap = slotsOf(band),
      .dstAddr = destination.address,
      .srcAddr = source.address,
      .bssid = bssid.address,
      .mapid = (band == NANBitmap::BandFlag::band5GHz ? NANMapID::map1 : NANMapID::map0).rawValue(),
      .timeout = timeout,
      .securityType = frame.category == NANActionFrame::Category::pdpaActionCategory,
  };
  record.payload.length = putWhole(record.payload.data, *encoded);
  set(Request::nanOutOfBandActionFrame, record);
}

void WlanCtlDriver::requestDatapath(const NANDatapath::Configuration& configuration) {
  Wiped<morvane80211_nan_dp_request> wiped;
  fill(wiped.record, configuration);
  set(Request::nanDatapathRequest, wiped.record);
}

void WlanCtlDriver::respondToDatapath(const NANDatapath::ResponseConfiguration& configuration) {
  Wiped<morvane80211_nan_dp_response> wiped;
  fill(wiped.record, configuration);
  set(Request::nanDatapathResponse, wiped.record);
}

void WlanCtlDriver::confirmDatapath(const NANDatapath::ConfirmationConfiguration& configuration) {
  set(Request::nanDatapathConfirm,
      morvane80211_nan_dp_confirm{.dp_id = configuration.instanceID,
                                  .status = morvane80211_nan_dp_status{rawValue(configuration.status)},
                                  .initiator_data_address = configuration.initiatorDataAddress.address});
}

void WlanCtlDriver::terminateDatapath(std::uint8_t instanceID, WiFiAddress initiatorDataAddress) {
  set(Request::nanDatapathTerminate,
      morvane80211_nan_dp_terminate{.dp_id = instanceID, .initiator_data_address = initiatorDataAddress.address});
}

void WlanCtlDriver::setAvailability(const std::vector<NANAttribute::Availability>& maps) {
  // This driver keeps its own schedule and has no request for ours, so the maps are only checked.
  for (const auto& map : maps) {
    if (!std::ranges::all_of(map.availabilityEntries, isCommittedToChannels)) throwInvalidParameters();
  }
}

void WlanCtlDriver::forceDiscoveryBeaconTransmission(
    const std::optional<NANDiscoveryBeaconTransmissionSchedule>& schedule) {
  set(Request::nanForcedDiscoveryBeacon,
      schedule ? forcedBeaconRecord(*schedule) : morvane80211_nan_forced_disc_beacon_transmission{});
}

NANQoSType WlanCtlDriver::nanQoSType() const {
  const auto record = get<morvane80211_nan_qos_requirements>(Request::nanQoSRequirements);
  return fromRaw<NANQoSType>(rawValue(record.type)).value_or(NANQoSType::adaptive);
}

void WlanCtlDriver::setDatapathLinkStatus(hopkit::WiFiAwareDataSessionLinkStatus status,
                                          NANPeerServiceIdentifier datapath) {
  set(Request::nanDatapathLinkStatus,
      morvane80211_nan_dp_link_status{.dp_id = datapath.instanceID,
                                      .initiator_data_address = datapath.peerAddress.address,
                                      .link_status = status != hopkit::WiFiAwareDataSessionLinkStatus::idle});
}

void WlanCtlDriver::setKeepAliveDatapath(std::span<const NANPeerServiceIdentifier> datapaths) {
  while (!datapaths.empty()) {
    morvane80211_nan_keep_alive_dp_identifer record{};
    for (const auto& datapath : datapaths.first(std::min(datapaths.size(), record.dp_identifer.size()))) {
      record.dp_identifer[record.sessionCount++] = {datapath.instanceID, datapath.peerAddress.address};
    }
    set(Request::nanKeepAliveDatapaths, record);
    datapaths = datapaths.subspan(record.sessionCount);
  }
}

void WlanCtlDriver::restrictPowerSave(bool isRestricted) {
  set(Request::nanPowerSaveRestriction,
      morvane80211_nan_ps_restriction{.enable = isRestricted, .entity = morvane80211_nan_ps_restriction::daemon});
}

void WlanCtlDriver::setInfraRelayStatus(InternetSharingActivity activity) {
  using enum morvane80211_nan_ir_status::Role;
  const auto role = activity.role == InternetSharingActivity::Role::provider ? provider : requester;
  set(Request::nanInfraRelayStatus,
      morvane80211_nan_ir_status{.status = activity.status, .role = role, .networkRequesters = activity.requesters});
}

hopkit::WiFiAwareDataSessionStatisticsReport WlanCtlDriver::dataSessionStatistics(WiFiAddress peerAddress) const {
  const morvane80211_nan_data_session_statistics question{.peerAddress = peerAddress.address};
  return statisticsReportOf(peerAddress, get(Request::nanDataSessionStatistics, question));
}

}  // namespace peerlink
