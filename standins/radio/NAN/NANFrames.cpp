/*
 * Turns beacon contents, service messages and datapath steps into the bytes that a NAN radio would
 * receive, and reads a few driver records into the radio's own types. Every attribute body is
 * first gathered in a Writer of its own, so that its size is known when it is put into the
 * attribute or element around it. Service messages and follow-ups share one builder, while beacons
 * and device attributes share the infrastructure body. The functions share no state, so the
 * callers may use them in any order.
 */
#include "standins/radio/NAN/NANFrames.h"

#include "platform/base/Enumeration.h"
#include "platform/base/VendorIdentifiers.h"
#include "standins/radio/Base/Channels.h"
#include "standins/radio/Base/Writer.h"
#include "standins/radio/Station/Station.h"

namespace standins::radio {
namespace {

namespace attributes {
enum : std::uint8_t {
  masterIndication = 0x00,
  cluster = 0x01,
  serviceIDList = 0x02,
  serviceDescriptor = 0x03,
  countryCode = 0x0B,
  serviceDescriptorExtension = 0x0E,
  deviceCapability = 0x0F,
  availability = 0x12,
  extendedWLANInfrastructure = 0x1E,
  datapathExtension = 0x29,
};
}

// The values go into the low bits of the descriptor's control byte as 0, 1 and 2, so the order of
// the enumerators is part of the frame format.
enum class MessageType : std::uint8_t { publish, subscribe, followUp };

Writer& write(Writer& out, const MasterRank& rank) {
  return out.u8(rank.preference).u8(rank.randomFactor).bytes(rank.address);
}

// Both attributes carry the instance ID, which ties the extension to its descriptor.
ByteString descriptorAndExtension(MessageType type, const ServiceMessage& message) {
  constexpr std::uint8_t matchingFilterPresent = 0x04;
  constexpr std::uint16_t rangeLimitPresent = 0x0100, updateIndicatorPresent = 0x0200;

  Writer filter;
  // Each element follows its own length byte. Elements of two bytes and of none take 3 + 1 = 4
  // bytes, so even a filter made only of empty elements counts as present.
  for (const auto& element : message.matchingFilter) filter.u8(element.size()).bytes(element);
  // The SDA has one byte for the filter's length, so a longer filter is left out. The radio has matched it already.
  const bool hasFilter = filter.size() > 0 && filter.size() <= UINT8_MAX;

  Writer descriptor;
  descriptor.bytes(message.serviceID).u8(message.instanceID).u8(message.requestorID);
  // A subscribe with a filter gives 0x01 | 0x04 = 0x05. The flag must agree with the condition on
  // the next line, or a reader would misplace what follows.
  descriptor.u8(rawValue(type) | (hasFilter ? matchingFilterPresent : 0));
  if (hasFilter) descriptor.u8(filter.size()).bytes(filter.view());

  Writer extension;
  // The range limit's flag is cleared because no range limit is written, and a reader would
  // otherwise take the next bytes for one. The flag of the update indicator stays, and its byte
  // follows.
  extension.u8(message.instanceID).u16(message.control & ~rangeLimitPresent);
  if ((message.control & updateIndicatorPresent) != 0) extension.u8(message.updateIndicator);
  // Empty information leaves out the length too, so the extension simply ends here.
  if (!message.info.empty()) extension.u16(message.info.size()).bytes(message.info);

  return Writer{}
      .attribute(attributes::serviceDescriptor, descriptor)
      .attribute(attributes::serviceDescriptorExtension, extension)
      .take();
}

/// A radio without a network sends this attribute too, or its peers would remember the last channel for ever. The
/// addresses of the access point and of the station stay zero, because they would identify the user.
Writer infrastructureBody(const DeviceProfile& sender) {
  constexpr std::uint8_t stationRole = 1;
  constexpr std::uint16_t beaconOffset = 0, beaconIntervalInTimeUnits = 100;
  const auto channel = sender.infrastructureChannel;
  Writer body;
  body.bytes(MACAddress{}).bytes(MACAddress{}).u8(stationRole);
  body.u8(operatingClassOf(channel)).u8(channel).u8(channel);
  return body.u16(beaconOffset).u16(beaconIntervalInTimeUnits);
}

Writer capabilityBody() {
  constexpr std::uint8_t allMaps = 0x01, datapathExtensionSupported = 0x08;
  constexpr std::uint16_t awakeInEveryWindow = 0x0009;
  // The field counts microseconds, so the 5 ms become 5000, which fits into its 16 bits.
  const auto switchTime = std::chrono::microseconds{std::chrono::milliseconds{hardware::channelSwitchMilliseconds}};
  Writer body;
  body.u8(allMaps).u16(awakeInEveryWindow).u8(hardware::bothBands).u8(hardware::vhtMode);
  // The two halves of the byte hold the chains for each direction, so two chains give 0x22.
  return body.u8(hardware::chains << 4 | hardware::chains).u16(switchTime.count()).u8(datapathExtensionSupported);
}

/// The map commits all of the time to one channel, which is the `position`th of its operating class.
Writer availabilityBody(std::uint8_t mapID, std::uint8_t channel, unsigned position) {
  constexpr std::uint8_t sequenceID = 0, oneChannelEntry = 0x11, noPrimaryChannel = 0;
  constexpr std::uint16_t committed = 0x0001;
  Writer entry;
  // The channel is one bit in a bitmap: position 0 gives 0x0001, and position 5 gives 0x0020. The
  // entry is 7 bytes long, which the length before it states.
  entry.u16(committed).u8(oneChannelEntry).u8(operatingClassOf(channel)).u16(1 << position).u8(noPrimaryChannel);
  return Writer{}.u8(sequenceID).u16(mapID).u16(entry.size()).bytes(entry.view());
}

}  // namespace

// This is a snapshot of the station's channel, so a caller needs a new one after the channel
// changes.
DeviceProfile ownProfile(const Chip& chip, const Station& station) {
  return {.infrastructureChannel = station.channel(),
          .isSimultaneousDualBand = chip.has(drvbus::Capability::simultaneousDualBand)};
}

// Low latency sets both flags, whereas the realtime type sets just the first.
QualityOfService qosOf(const drvbus::morvane80211_nan_qos_requirements& record) {
  const bool isLowLatency = record.low_latency_required != 0;
  return {isLowLatency || record.type == drvbus::morvane80211_nan_data_qos_types::realtime, isLowLatency};
}

// The element's length has one byte, so the caller must keep to `mostServicesInBeacon`. With 33
// service IDs of six bytes the element takes 254 bytes, and another ID would overflow it.
ByteString beaconBytes(const BeaconContent& content) {
  constexpr std::uint16_t beaconFrameControl = 0x0080, intervalInTimeUnits = 512, capabilities = 0x0420;
  constexpr std::uint8_t vendorElement = 221, nanType = 0x13;

  Writer cluster;
  // A radio that is itself the anchor master reports hop count 0 and time 0. Any other reports one
  // hop and the beacon's own timestamp.
  const auto hopCount = content.anchorMaster == content.rank ? 0 : 1;
  write(cluster, content.anchorMaster).u8(hopCount).u32(hopCount == 0 ? 0 : content.timestamp);
  Writer services;
  for (const auto& service : content.services) services.bytes(service);

  Writer element;
  element.bytes(wifiAllianceOUI).u8(nanType);
  element.attribute(attributes::masterIndication, Writer{}.u8(content.rank.preference).u8(content.rank.randomFactor));
  element.attribute(attributes::cluster, cluster);
  // The caller must supply at least two bytes here, and those after the second are not sent.
  element.attribute(attributes::countryCode, Writer{}.bytes(content.countryCode.first(2)));
  element.attribute(attributes::extendedWLANInfrastructure, infrastructureBody(content.sender));
  if (services.size() > 0) element.attribute(attributes::serviceIDList, services);

  Writer frame;
  // The cluster ID stands where an ordinary beacon has its BSSID. The zeros are the duration and
  // the sequence control.
  frame.u16(beaconFrameControl)
      .u16(0)
      .bytes(broadcastAddress)
      .bytes(content.rank.address)
      .bytes(content.clusterID)
      .u16(0);
  frame.u64(content.timestamp).u16(intervalInTimeUnits).u16(capabilities);
  return frame.u8(vendorElement).u8(element.size()).bytes(element.view()).take();
}

ByteString serviceAttributes(const ServiceMessage& message) {
  return descriptorAndExtension(message.isPublish ? MessageType::publish : MessageType::subscribe, message);
}

// The sender's instance takes the place of the message's own instance, and the receiver's that of
// the requestor, so the other side finds its service by the requestor ID.
ByteString followUpAttributes(const FollowUp& followUp) {
  return descriptorAndExtension(MessageType::followUp, {.serviceID = followUp.serviceID,
                                                        .instanceID = followUp.senderID,
                                                        .requestorID = followUp.receiverID,
                                                        .info = followUp.info});
}

ByteString datapathAttribute(const DatapathStep& step) {
  constexpr std::uint8_t securityPresent = 0x04, publishIDPresent = 0x08, responderAddressPresent = 0x10;
  constexpr std::uint8_t linkLocalRecord = 0, serviceInfoRecord = 1;
  const bool isRequest = step.type == DatapathStep::Type::request;
  const bool isResponse = step.type == DatapathStep::Type::response;

  Writer body;
  // The type fills the low half of the byte and the status the high half: a response with status 2
  // gives 0x21.
  body.u8(step.dialogToken).u8(rawValue(step.type) | rawValue(step.status) << 4).u8(step.reason);
  body.bytes(step.initiatorDataAddress).u8(step.datapathID);
  // These flags announce the optional fields below, which must follow under the same conditions
  // and in this order.
  body.u8((step.isSecure ? securityPresent : 0) | (isRequest ? publishIDPresent : 0) |
          (isResponse ? responderAddressPresent : 0));
  if (isRequest) body.u8(step.publishID);
  if (isResponse) body.bytes(step.responderDataAddress);

  // Only a response comes from the responder. The initiator sends both the request and the
  // confirm.
  const auto& sender = isResponse ? step.responderDataAddress : step.initiatorDataAddress;
  body.attribute(linkLocalRecord, Writer{}.bytes(interfaceIdentifierOf(sender)));
  if (!step.info.empty()) body.attribute(serviceInfoRecord, Writer{}.bytes(step.info));
  return Writer{}.attribute(attributes::datapathExtension, body).take();
}

// Map 0 is always on 5 GHz. Only a radio that can be on both bands at once adds map 1.
ByteString deviceAttributes(const DeviceProfile& sender) {
  Writer out;
  out.attribute(attributes::deviceCapability, capabilityBody());
  out.attribute(attributes::availability, availabilityBody(0, secondSocialChannel5GHz, 0));
  if (sender.isSimultaneousDualBand) {
    // The 2.4 GHz operating class counts its channels from 1, and positions count from 0.
    out.attribute(attributes::availability, availabilityBody(1, socialChannel2_4GHz, socialChannel2_4GHz - 1));
  }
  return out.attribute(attributes::extendedWLANInfrastructure, infrastructureBody(sender)).take();
}

// A length equal to the capacity is still valid. A length of zero gives an empty string, which
// differs from none.
std::optional<ByteString> infoOf(const drvbus::morvane80211_nan_service_info& field) {
  if (field.length > field.info.size()) return std::nullopt;
  return copyOf(std::span{field.info}.first(field.length));
}

}  // namespace standins::radio
