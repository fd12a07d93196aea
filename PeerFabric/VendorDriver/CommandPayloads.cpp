#include "PeerFabric/VendorDriver/CommandPayloads.h"

#include "PeerFabric/VendorDriver/CommandRecords.h"
#include "PeerFabric/WlanCtlDriver/NANRecords.h"
#include "PeerFabric/WlanCtlDriver/RecordFields.h"

namespace peerlink::vendor {
namespace {

using platform::bytesOf;
using AttributeFilter = NANGenericServiceProtocol::AttributeFilter;

Payload joined(const auto& record, ByteView tail) {
  Payload payload{bytesOf(record)};
  payload.append(tail);
  return payload;
}

void add(Payload& elements, Element type, ByteView value) { elements.append(packXTLV(type, value).bytes()); }

std::optional<ByteString> encodedInfo(const NANGenericServiceProtocol& info, AttributeFilter filter) {
  return NANServiceInfo::fromGenericServiceProtocol(info, filter).encoded();
}

void addMatchingFilter(Payload& elements, Element type, const NANMatchingFilter& filter) {
  if (filter.isEmpty()) return;
  BinaryEncoder value;
  for (const auto& entry : filter.matchingFilterList()) value.write(narrowed<std::uint8_t>(entry.size()), entry);
  add(elements, type, value.take());
}

Payload matchingFilters(const auto& service) {
  Payload elements;
  addMatchingFilter(elements, Element::matchingFilterTx, service.matchingFilterTx);
  addMatchingFilter(elements, Element::matchingFilterRx, service.matchingFilterRx);
  return elements;
}

/// The first byte is the control field of the service response filter (SRF), as it is on the air.
ByteString serviceResponseFilter(const NANBloomFilter& filter) {
  constexpr std::uint8_t isBloomFilter = 0x01;
  const std::uint8_t control =
      isBloomFilter | setBits<1, 1, std::uint8_t>(filter.include) | setBits<2, 2, std::uint8_t>(filter.index);
  return encode(control, filter.data);
}

void addDatapathInfo(Payload& elements, ByteView info) {
  constexpr std::uint8_t serviceInfoType = 1;
  add(elements, Element::datapathServiceInfo, encode(serviceInfoType, narrowed<std::uint16_t>(info.size()), info));
}

/// A datapath names its service between the cipher suite and the key. A publish has named it in its record already.
void addSecurity(Payload& elements, const NANDatapath::SecurityConfiguration& security,
                 std::optional<NANServiceName::Hash> serviceID) {
  add(elements, Element::cipherSuite, bytesOf(security.cipherSuite));
  if (serviceID) add(elements, Element::serviceID, serviceID->data);
  add(elements, Element::pmk, security.key.data.bytes());
  if (security.pmkID) add(elements, Element::pmkID, security.pmkID->data);
}

Payload servicePayload(const auto& service, std::uint64_t period, std::uint32_t flags, const Payload& elements) {
  const ServiceParameters record{
      .length =
          narrowed<std::uint16_t>(sizeof(ServiceParameters) - sizeof(ServiceParameters::length) + elements.size()),
      .period = narrowed<std::uint8_t>(period),
      .serviceID = service.serviceName.serviceID(),
      .instanceID = service.instanceID,
      .flags = flags,
  };
  return joined(record, elements.bytes());
}

std::uint32_t flagsOf(const NANPublish::Configuration& publish) {
  std::uint32_t flags = 0;
  if (publish.type != NANPublish::PublishType::solicited) flags |= ServiceParameters::unsolicited;
  if (publish.type != NANPublish::PublishType::unsolicited) flags |= ServiceParameters::solicited;
  if (publish.eventCondition == NANPublish::EventCondition::solicitedTx) flags |= ServiceParameters::reportsReplies;
  return flags;
}

AvailabilityEntry recordFor(NANBitmap::Band band) {
  return {.bandOrChannel = {band.rawValue}, .flags = AvailabilityEntry::ofBand};
}

AvailabilityEntry recordFor(const NANBitmap::Channel& channel) {
  return {.bandOrChannel = {channel.primaryChannelBitmap}, .flags = AvailabilityEntry::ofChannel};
}

AvailabilityEntry recordFor(const NANBitmap::ChannelWithAuxillary& channel) {
  // The chip is told only bit 9 of the channel bitmap, which is bit 1 of its upper byte.
  const auto channelBit = setBits<1, 1, std::uint8_t>(bits<9, 1>(channel.channelBitmap));
  return {.bandOrChannel = {channel.operatingClass, 0, channelBit, channel.primaryChannelBitmap},
          .flags = AvailabilityEntry::ofChannelWithAuxiliary};
}

/// Completes the record of one of the entry's bands or channels, and appends it with the entry's time bitmap.
void addAvailability(Payload& records, AvailabilityEntry record, const NANAvailabilityEntry& entry) {
  if (entry.control.contains(NANAvailabilityEntry::ControlFlag::potential)) {
    record.flags |= AvailabilityEntry::potential;
  } else if (entry.control.contains(NANAvailabilityEntry::ControlFlag::committed)) {
    record.flags |= AvailabilityEntry::committed;
  }
  if (const auto& time = entry.timeBitmap) {
    record.bitmapLength = narrowed<std::uint8_t>(time->bitmapData.size());
    record.length = sizeof record - 1 + record.bitmapLength;
    record.startOffset = time->control.startOffset().rawValue / NANBitmap::Time::Control::startOffsetUnit;
    record.period = rawValue(time->control.period());
  }
  records.append(bytesOf(record));
  if (entry.timeBitmap) records.append(entry.timeBitmap->bitmapData);
}

}  // namespace

Payload packXTLV(Element type, ByteView value) {
  auto element = joined(XTLVHeader{type, narrowed<std::uint16_t>(value.size())}, value);
  element.append(ByteString(alignedUp(value.size(), alignment) - value.size()));
  return element;
}

Payload publishPayload(const NANPublish::Configuration& publish) {
  const auto& datapath = publish.datapathConfiguration;
  auto elements = matchingFilters(publish);
  if (const auto info = encodedInfo(publish.serviceSpecificInfo(), announcedAttributes(publish))) {
    add(elements, Element::serviceInfo, *info);
  }
  add(elements, Element::extensionControl, encode(publish.serviceDescriptorExtensionControl()));
  if (!datapath.securityConfiguration.empty()) {
    addSecurity(elements, datapath.securityConfiguration.front(), std::nullopt);
  }
  add(elements, Element::serviceUpdateIndicator, encode(publish.serviceUpdateIndicator()));
  add(elements, Element::responderAddress, publish.responderAddress.address);
  if (const auto info = encodedInfo(datapath.serviceSpecificInfo, AttributeFilter::all)) {
    addDatapathInfo(elements, *info);
  }
  return servicePayload(publish, publish.announcementPeriod, flagsOf(publish), elements);
}

Payload subscribePayload(const NANSubscribe::Configuration& subscribe) {
  auto elements = matchingFilters(subscribe);
  if (subscribe.bloomFilter) {
    add(elements, Element::serviceResponseFilter, serviceResponseFilter(*subscribe.bloomFilter));
  }
  if (const auto info = encodedInfo(subscribe.serviceSpecificInfo, announcedAttributes(subscribe))) {
    add(elements, Element::serviceInfo, *info);
  }
  const bool isActive = subscribe.type == NANSubscribe::SubscribeType::active;
  return servicePayload(subscribe, subscribe.queryPeriod, isActive ? ServiceParameters::active : 0, elements);
}

Payload followUpPayload(ByteView serviceInfo, std::uint8_t localInstanceID, WiFiAddress peerAddress,
                        std::uint8_t peerInstanceID) {
  const auto element = packXTLV(Element::serviceInfo, serviceInfo);
  const wl_nan_sd_transmit record{.local_service_id = localInstanceID,
                                  .requestor_service_id = peerInstanceID,
                                  .destination_addr = peerAddress,
                                  .opt_len = narrowed<std::uint16_t>(element.size())};
  return joined(record, element.bytes());
}

Payload outOfBandFramePayload(const NANActionFrame& frame, WiFiAddress source, WiFiAddress destination,
                              WiFiAddress bssid, NANBitmap::Band band) {
  const auto encoded = frame.encoded();
  if (!encoded) throwInvalidParameters();
  OutOfBandFrame record{
      .slots = OutOfBandFrame::allSlots,
      .source = source,
      .destination = destination,
      .bssid = bssid,
      .isProtected = frame.category == NANActionFrame::Category::pdpaActionCategory,
      .isOn5GHz = band.contains(NANBitmap::BandFlag::band5GHz),
      .frameLength = narrowed<std::uint16_t>(encoded->size()),
  };
  if (record.isOn5GHz) {
    record.slots = OutOfBandFrame::slotsOn5GHz;
  } else if (band.contains(NANBitmap::BandFlag::band2_4GHz)) {
    record.slots = OutOfBandFrame::slotsOn2_4GHz;
  }
  return joined(record, *encoded);
}

Payload datapathRequestPayload(const NANDatapath::Configuration& request) {
  wl_nan_dp_req record{.pub_id = request.responderPublishID,
                       .peer_mac = request.responderManagementAddress,
                       .ndi = request.initiatorDataAddress};
  auto elements = packXTLV(Element::instanceID, bytesOf(request.instanceID));
  if (const auto info = encodedInfo(request.serviceSpecificInfo, AttributeFilter::all)) {
    add(elements, Element::requestServiceInfo, *info);
    addDatapathInfo(elements, *info);
    record.flags |= datapathFlags::hasServiceInfo;
  }
  if (request.securityConfiguration) {
    addSecurity(elements, *request.securityConfiguration, request.serviceName.serviceID());
    record.flags |= datapathFlags::secured;
  }
  return joined(record, elements.bytes());
}

Payload datapathResponsePayload(const NANDatapath::ResponseConfiguration& response) {
  wl_nan_dp_resp record{.status = response.status != NANDatapath::Status::rejected,
                        .ndp_id = response.instanceID,
                        .mac_addr = response.initiatorDataAddress,
                        .ndi = response.responderDataAddress};
  auto elements = packXTLV(Element::initiatorDataAddress, response.initiatorDataAddress.address);
  if (response.securityConfiguration) {
    addSecurity(elements, *response.securityConfiguration, response.serviceName.serviceID());
    record.flags |= datapathFlags::secured;
  }
  if (response.status == NANDatapath::Status::continued) record.flags |= datapathFlags::continued;
  return joined(record, elements.bytes());
}

Payload availabilityPayload(const NANAttribute::Availability& map) {
  Payload records;
  for (const auto& entry : map.availabilityEntries) {
    std::visit(
        [&](const auto& bandsOrChannels) {
          for (const auto& one : bandsOrChannels) addAvailability(records, recordFor(one), entry);
        },
        entry.bandChannelEntries.entries);
  }
  AvailabilityMap record{.length = narrowed<std::uint16_t>(sizeof(AvailabilityMap) + records.size()),
                         .mapID = map.control.mapID().rawValue(),
                         .entryCount = narrowed<std::uint8_t>(map.availabilityEntries.size())};
  using Flag = NANAttribute::Availability::ControlFlag;
  if (map.control.contains(Flag::potentialChanged)) record.flags |= AvailabilityMap::potentialChanged;
  if (map.control.contains(Flag::committedChanged)) record.flags |= AvailabilityMap::committedChanged;
  if (map.availabilityEntries.empty()) record.flags |= AvailabilityMap::empty;
  return joined(record, records.bytes());
}

Payload discoveryBeaconSlotsPayload(std::span<const NANScheduleEntry> entries) {
  Payload elements;
  for (const auto& [mapID, time] : entries) {
    const DiscoveryBeaconSlots record{.mapID = mapID.rawValue(),
                                      .bitmapLength = narrowed<std::uint8_t>(time.bitmapData.size())};
    add(elements, Element::discoveryBeaconSlots, joined(record, time.bitmapData).bytes());
  }
  return elements;
}

}  // namespace peerlink::vendor
