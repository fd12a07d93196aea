#include "PeerFabric/WlanCtlDriver/NANRecords.h"

#include "PeerFabric/WlanCtlDriver/RecordFields.h"

namespace peerlink {
namespace {

using namespace platform::drvbus;
using platform::copyPrefix;
using AttributeFilter = NANGenericServiceProtocol::AttributeFilter;
using Publish = morvane80211_nan_publish_data;
using Subscribe = morvane80211_nan_subscribe_data;

constexpr std::uint32_t flagIf(bool isSet, std::uint32_t flag) { return isSet ? flag : 0; }

void putServiceInfo(morvane80211_nan_service_info& field, const NANGenericServiceProtocol& info,
                    AttributeFilter filter) {
  const auto encoded = NANServiceInfo::fromGenericServiceProtocol(info, filter).encoded();
  if (encoded) field.length = putWhole(field.info, *encoded);
}

/// Copies as many filters as fit into the record, and gives their number.
std::uint8_t putFilters(nan_matching_filter_list& entries, const NANMatchingFilter& filter) {
  const auto count = std::min(entries.size(), filter.count());
  for (std::size_t index = 0; index < count; ++index) {
    entries[index].length = putWhole(entries[index].filter, filter.matchingFilterList()[index]);
  }
  return count;
}

/// Fills the fields that the publish and subscribe records have under the same names.
void putDiscovery(auto& record, const auto& service) {
  record.service_hash = service.serviceName.serviceID().data;
  record.name.length = platform::setFixedFieldText(record.name.name, service.serviceName.string());
  record.matching_filter_tx_count = putFilters(record.matching_filter_tx, service.matchingFilterTx);
  record.matching_filter_rx_count = putFilters(record.matching_filter_rx, service.matchingFilterRx);
  record.matching_filter_flag = rawValue(service.matchingFilterCondition);
  record.awake_dw_interval = rawValue(service.awakeDWInterval);
  record.ttl = nanEndlessTTL;
}

void putSecurity(auto& record, const NANDatapath::SecurityConfiguration& security) {
  record.cipher_suite_id = rawValue(security.cipherSuite);
  copyPrefix(record.key, security.key.data.bytes());
  if (security.pmkID) record.pmkid = security.pmkID->data;
}

morvane80211_nan_qos_requirements qosOf(NANDatapath::ServiceType type) {
  using enum morvane80211_nan_data_qos_types;
  return {.low_latency_required = type == NANDatapath::ServiceType::lowLatency,
          .type = type == NANDatapath::ServiceType::adaptive ? adaptive : realtime};
}

Publish::Type publishTypeOf(NANPublish::PublishType type) {
  if (type == NANPublish::PublishType::unsolicited) return Publish::Type::unsolicited;
  return type == NANPublish::PublishType::solicited ? Publish::Type::solicited : Publish::Type::unsolicitedAndSolicited;
}

morvane80211_nan_device_role driverRoleOf(NANRole role) {
  using enum morvane80211_nan_device_role;
  if (role == NANRole::automatic) return automatic;
  if (role == NANRole::anchorMaster) return anchorMaster;
  return role == NANRole::master ? master : nonMaster;
}

morvane80211_nan_availability_time_bmap timeBitmapOf(const NANBitmap::Time& time) {
  morvane80211_nan_availability_time_bmap record{};
  record.offset = time.control.startOffset().rawValue / NANBitmap::Time::Control::startOffsetUnit;
  record.period = rawValue(time.control.period());
  record.bitDuration = rawValue(time.control.bitDuration().value_or(NANIntervalDuration::sixteen));
  record.time_bmap_length = copyPrefix(record.time_bmap, time.bitmapData);
  return record;
}

hopkit::WiFiAwareDataSessionStatisticsReport::Histogram histogramOf(std::span<const histogramBin_s> bins) {
  hopkit::WiFiAwareDataSessionStatisticsReport::Histogram histogram;
  for (const auto& bin : bins) histogram.push_back({bin.binStart, bin.binEnd, bin.value});
  return histogram;
}

}  // namespace

AttributeFilter announcedAttributes(const NANPublish::Configuration& publish) {
  const bool isWithholding = publish.furtherServiceDiscoveryFunction || publish.hasAuthenticationType();
  return isWithholding ? AttributeFilter::proprietary : AttributeFilter::all;
}

AttributeFilter announcedAttributes(const NANSubscribe::Configuration& subscribe) {
  return subscribe.hasAuthenticationType() ? AttributeFilter::proprietary : AttributeFilter::all;
}

NANAwakeDWInterval awakeIntervalOf(std::uint8_t period) {
  return fromRaw<NANAwakeDWInterval>(period).value_or(NANAwakeDWInterval::zero);
}

void fill(Publish& record, const NANPublish::Configuration& publish) {
  putDiscovery(record, publish);
  putServiceInfo(record.service_specific_info, publish.serviceSpecificInfo(), announcedAttributes(publish));
  record.service_update_indicator = publish.serviceUpdateIndicator();
  record.publish_id = publish.instanceID;
  record.publish_type = publishTypeOf(publish.type);
  record.solicited_tx_type = publish.solicitedTransmissionType == NANPublish::SolicitedTransmissionType::unicast
                                 ? Publish::Transmission::unicast
                                 : Publish::Transmission::multicast;
  record.announcement_period = narrowed<std::uint32_t>(publish.announcementPeriod);
  record.event_condition_flags = rawValue(publish.eventCondition);
  record.flags =
      flagIf(publish.rangingRequired, Publish::ranging) | flagIf(publish.enableFastDiscovery, Publish::fastDiscovery);
  record.control = publish.serviceDescriptorExtensionControl().rawValue;

  const auto& datapath = publish.datapathConfiguration;
  record.responder_data_address = publish.responderAddress.address;
  record.qos = qosOf(datapath.serviceType);
  putServiceInfo(record.data_service_specific_info, datapath.serviceSpecificInfo, AttributeFilter::all);
  if (!datapath.securityConfiguration.empty()) putSecurity(record, datapath.securityConfiguration.front());
}

void fill(morvane80211_nan_dp_request& record, const NANDatapath::Configuration& request) {
  record.dp_id = request.instanceID;
  record.responder_publish_id = request.responderPublishID;
  record.initiator_subscribe_id = request.initiatorSubscribeID;
  record.service_hash = request.serviceName.serviceID().data;
  record.initiator_data_address = request.initiatorDataAddress.address;
  record.responder_nan_addr = request.responderManagementAddress.address;
  record.qos = qosOf(request.serviceType);
  putServiceInfo(record.service_specific_info, request.serviceSpecificInfo, AttributeFilter::all);
  if (request.securityConfiguration) putSecurity(record, *request.securityConfiguration);
}

void fill(morvane80211_nan_dp_response& record, const NANDatapath::ResponseConfiguration& response) {
  record.dp_id = response.instanceID;
  record.status = morvane80211_nan_dp_status{rawValue(response.status)};
  record.publishId = response.publishID;
  record.service_hash = response.serviceName.serviceID().data;
  record.initiator_data_address = response.initiatorDataAddress.address;
  record.initiator_mgmt_address = response.initiatorManagementAddress.address;
  record.responder_data_address = response.responderDataAddress.address;
  if (response.securityConfiguration) putSecurity(record, *response.securityConfiguration);
}

Subscribe subscribeRecord(const NANSubscribe::Configuration& subscribe) {
  Subscribe record{};
  putDiscovery(record, subscribe);
  putServiceInfo(record.service_specific_info, subscribe.serviceSpecificInfo, announcedAttributes(subscribe));
  record.subscribe_id = subscribe.instanceID;
  record.subscribe_type =
      subscribe.type == NANSubscribe::SubscribeType::passive ? Subscribe::Type::passive : Subscribe::Type::active;
  record.query_period = narrowed<std::uint32_t>(subscribe.queryPeriod);
  record.flags = flagIf(subscribe.rangingMandatory, Subscribe::ranging) |
                 flagIf(subscribe.enableFastDiscovery, Subscribe::fastDiscovery);
  if (const auto& filter = subscribe.bloomFilter) {
    record.bloom_filter_length = copyPrefix(record.bloom_filter, filter->data);
    record.bloom_idx = rawValue(filter->index);
    record.flags |= Subscribe::hasBloomFilter | flagIf(!filter->include, Subscribe::bloomFilterExcludes);
  }
  return record;
}

morvane80211_nan_role_cfg roleRecord(const NANElectionParameters& parameters) {
  morvane80211_nan_role_cfg record{.role = static_cast<std::uint8_t>(driverRoleOf(parameters.role))};
  auto& master = record.masterInfo;
  master.flag = parameters.flags.rawValue;
  master.hop_count = parameters.cluster.hopCount;
  master.cluster_id = parameters.clusterID.address;
  master.ltsf_h = bits<32, 32>(parameters.localTSF.value);
  master.ltsf_l = bits<0, 32>(parameters.localTSF.value);
  master.rtsf_h = bits<32, 32>(parameters.rxBeaconTSF.value);
  master.rtsf_l = bits<0, 32>(parameters.rxBeaconTSF.value);
  copyPrefix(master.amr, encode(parameters.cluster.anchorMasterRank));
  master.ambtt = parameters.cluster.anchorMasterBeaconTransmissionTime;
  return record;
}

morvane80211_nan_forced_disc_beacon_transmission forcedBeaconRecord(
    const NANDiscoveryBeaconTransmissionSchedule& schedule) {
  morvane80211_nan_forced_disc_beacon_transmission record{
      .enable = true, .beacon_interval = narrowed<std::uint32_t>(schedule.beaconInterval.rawValue)};
  if (schedule.entries.size() > record.slots.size()) throwInvalidParameters();
  for (const auto& entry : schedule.entries) {
    record.slots[record.num_map_ids++] = {.map_id = entry.mapID.rawValue(),
                                          .time_bmap = timeBitmapOf(entry.timeBitmap)};
  }
  return record;
}

NANDriverCapabilities nanCapabilitiesOf(const morvane80211_nan_device_capability& record) {
  using NANAttribute::DeviceCapability;
  return {
      .supportedBands = NANBitmap::Band{record.supported_bands},
      .supportedCipherSuites = {NANCipherSuite::skCCM128, NANCipherSuite::pk2WDHCCM128},  // The record names none.
      .mode = BitSet<DeviceCapability::OperationMode>{record.operation_mode_ht_vht},
      .numberOfAntennas = DeviceCapability::AnntenaCount::of(record.num_tx_chains, record.num_rx_chains),
      .maximumChannelSwitchTime = std::chrono::milliseconds{record.max_channel_switch_time},
      .maximumPublisherCount = record.max_publishers,
      .maximumSubscriberCount = record.max_subscribers,
      .maximumPeerEntries = record.max_peer_entries,
      .maximumDatapathSessionCount = record.max_dp_sessions,
      .maximumAvailabilityMaps = record.max_avail_maps,
      .maximumInterfacesSupported = record.max_nan_interfaces,
      .unicastInsecureDatapathRestoreSupported = record.nan_restore_supported != 0,
  };
}

hopkit::WiFiAwareDataSessionStatisticsReport statisticsReportOf(
    WiFiAddress peer, const morvane80211_nan_data_session_statistics& record) {
  return {
      .peerAddress = peer.macAddressObject(),
      .infrastructureChannel = record.infrastructureChannel,
      .txCCAHistogram = histogramOf(record.txCCA),
      .rxRSSIHistogram = histogramOf(record.rxRSSI),
      .preferred2GChannelsCount = record.preferred2GChannelsCount,
      .preferred5GChannelsCount = record.preferred5GChannelsCount,
      .dfsChannelsCount = record.dfsChannelsCount,
      .csaCount = record.csaCount,
      .quietIECount = record.quietIECount,
      .txErrorCount = record.txErrorCount,
      .packetsOn2GCount = record.packetsOn2GCount,
      .packetsNAVOn2GCount = record.packetsNAVOn2GCount,
      .packetsHOFOn2GCount = record.packetsHOFOn2GCount,
      .packetsOn5GCount = record.packetsOn5GCount,
      .packetsOverridenOn5GCount = record.packetsOverridenOn5GCount,
      .infraRelayOperationStatus = false,
      .infraRelayRequestersCount = 0,
      .txExpiredCount = record.txExpiredCount,
      .txNoACKCount = record.txNoACKCount,
      .txFailedCount = record.txFailedCount,
      .txNoResourcesCount = record.txNoResourcesCount,
      .txIOErrorCount = record.txIOErrorCount,
      .txMemoryErrorCount = record.txNoBuffCount + record.txMBFreeCount,
      .txChipModeErrorCount = record.txChipModeErrorCount,
      .txNoRemotePeerCount = record.txNoRemotePeerCount,
      .txInternalErrorCount = record.txInternalErrorCount,
      .txDroppedCount = record.txDroppedCount,
      .txFirmwareFreePacketCount = record.txFirmwareFreePacketCount,
      .txMaxRetriesCount = record.txMaxRetriesCount,
      .txForceLifetimeExpiredCount = record.txForceLifetimeExpiredCount,
      .channelSequenceMismatchOn5GCount = record.channelSequenceMismatchOn5GCount,
      .channelSequenceMismatchOn2GCount = record.channelSequenceMismatchOn2GCount,
      .infraScanCount = record.infraScanCount,
      .infraAssocCount = record.infraAssocCount,
      .infraDisassocCount = record.infraDisassocCount,
      .countryCode = CountryCode{record.countryCode[0], record.countryCode[1]}.string(),
      .txConsecutiveErrorsHistogram = histogramOf(record.txConsecutiveErrors),
      .rxFWDelayHistogram = histogramOf(record.rxFWDelay),
      .rxIPCDelayHistogram = histogramOf(record.rxIPCDelay),
      .txPacketExpiryHistogram = histogramOf(record.txPacketExpiry),
  };
}

}  // namespace peerlink
