#include "standins/radio/NAN/NANFrames.h"

#include "platform/base/Enumeration.h"
#include "platform/base/VendorIdentifiers.h"
#include "standins/radio/Base/Writer.h"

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
  datapathExtension = 0x29,
};
}

enum class MessageType : std::uint8_t { publish, subscribe, followUp };

Writer& write(Writer& out, const MasterRank& rank) {
  return out.u8(rank.preference).u8(rank.randomFactor).bytes(rank.address);
}

ByteString descriptorAndExtension(MessageType type, const ServiceMessage& message) {
  constexpr std::uint8_t matchingFilterPresent = 0x04;
  constexpr std::uint16_t rangeLimitPresent = 0x0100, updateIndicatorPresent = 0x0200;

  Writer filter;
  for (const auto& element : message.matchingFilter) filter.u8(element.size()).bytes(element);
  // The SDA has one byte for the filter's length, so a longer filter is left out. The radio has matched it already.
  const bool hasFilter = filter.size() > 0 && filter.size() <= UINT8_MAX;

  Writer descriptor;
  descriptor.bytes(message.serviceID).u8(message.instanceID).u8(message.requestorID);
  descriptor.u8(rawValue(type) | (hasFilter ? matchingFilterPresent : 0));
  if (hasFilter) descriptor.u8(filter.size()).bytes(filter.view());

  Writer extension;
  extension.u8(message.instanceID).u16(message.control & ~rangeLimitPresent);
  if ((message.control & updateIndicatorPresent) != 0) extension.u8(message.updateIndicator);
  if (!message.info.empty()) extension.u16(message.info.size()).bytes(message.info);

  return Writer{}
      .attribute(attributes::serviceDescriptor, descriptor)
      .attribute(attributes::serviceDescriptorExtension, extension)
      .take();
}

/// Returns the modified EUI-64 interface identifier (RFC 4291).
std::array<std::uint8_t, 8> interfaceIdentifierOf(const MACAddress& mac) {
  return {static_cast<std::uint8_t>(mac[0] ^ 0x02), mac[1], mac[2], 0xFF, 0xFE, mac[3], mac[4], mac[5]};
}

}  // namespace

ByteString beaconBytes(const BeaconContent& content) {
  constexpr std::uint16_t beaconFrameControl = 0x0080, intervalInTimeUnits = 512, capabilities = 0x0420;
  constexpr std::uint8_t vendorElement = 221, nanType = 0x13;

  Writer cluster;
  const auto hopCount = content.anchorMaster == content.rank ? 0 : 1;
  write(cluster, content.anchorMaster).u8(hopCount).u32(hopCount == 0 ? 0 : content.timestamp);
  Writer services;
  for (const auto& service : content.services) services.bytes(service);

  Writer element;
  element.bytes(wifiAllianceOUI).u8(nanType);
  element.attribute(attributes::masterIndication, Writer{}.u8(content.rank.preference).u8(content.rank.randomFactor));
  element.attribute(attributes::cluster, cluster);
  element.attribute(attributes::countryCode, Writer{}.bytes(content.countryCode.first(2)));
  if (services.size() > 0) element.attribute(attributes::serviceIDList, services);

  Writer frame;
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
  body.u8(step.dialogToken).u8(rawValue(step.type) | rawValue(step.status) << 4).u8(step.reason);
  body.bytes(step.initiatorDataAddress).u8(step.datapathID);
  body.u8((step.isSecure ? securityPresent : 0) | (isRequest ? publishIDPresent : 0) |
          (isResponse ? responderAddressPresent : 0));
  if (isRequest) body.u8(step.publishID);
  if (isResponse) body.bytes(step.responderDataAddress);

  const auto& sender = isResponse ? step.responderDataAddress : step.initiatorDataAddress;
  body.attribute(linkLocalRecord, Writer{}.bytes(interfaceIdentifierOf(sender)));
  if (!step.info.empty()) body.attribute(serviceInfoRecord, Writer{}.bytes(step.info));
  return Writer{}.attribute(attributes::datapathExtension, body).take();
}

std::optional<ByteString> infoOf(const drvbus::morvane80211_nan_service_info& field) {
  if (field.length > field.info.size()) return std::nullopt;
  return copyOf(std::span{field.info}.first(field.length));
}

}  // namespace standins::radio
