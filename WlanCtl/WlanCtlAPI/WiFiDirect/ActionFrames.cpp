#include "WlanCtl/WlanCtlAPI/ANQP/GASFrame.h"
#include "WlanCtl/WlanCtlAPI/Elements/P2PAttributeReaders.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "WlanCtl/WlanCtlAPI/WiFiDirect/AttributeWriters.h"
#include "WlanCtl/WlanCtlAPI/WiFiDirect/HandOver.h"

// This file builds and parses the P2P public action frames with which devices form a group.
namespace wlanctl {
namespace {

using enum P2PAttribute;

enum class Subtype : std::uint8_t { negotiationRequest = 0, invitationRequest = 3, invitationResponse = 4 };

constexpr std::uint8_t success = 0;

/// In a frame, the dialog token and the elements follow these bytes.
ByteString openingOf(Subtype subtype) {
  constexpr std::uint8_t vendorSpecificAction = 9;
  return joined(publicActionCategory, vendorSpecificAction, p2pElement.prefix(), subtype);
}

ByteString nonEmptyChannelList(const P2PChannelList* channels) {
  demand(demanded(channels).entryCount != 0);
  return optionalAttribute(channels);
}

template <Subtype subtype>
Value readFrame(RecordReader frame) {
  const auto opening = openingOf(subtype);
  if (!std::ranges::equal(frame.bytes(0, opening.size()), opening)) return {};
  const auto dialogToken = frame.at<std::int8_t>(opening.size());
  const auto attributes =
      readP2PAttributes(p2pElement.joinedContents(frame.bytes(opening.size() + sizeof dialogToken)));
  if (attributes.isNull()) return {};
  return Dictionary{{"P2P_PUB_AF_KEY_SUBTYPE", static_cast<std::int8_t>(subtype)},
                    {"P2P_PUB_AF_KEY_TOKEN", dialogToken},
                    {"P2P_PUB_AF_KEY_P2P_ELEMS", attributes}};
}

}  // namespace

extern "C" {

int P2PAllocGONegReqFrm(uint8_t dialogToken, uint8_t deviceCapability, uint8_t groupCapability, uint8_t intent,
                        uint8_t ownerTimeout, uint8_t clientTimeout, uint8_t listenClass, uint8_t channel,
                        const uint8_t* interfaceAddress, const P2PChannelList* channels, const P2PDeviceInfo* device,
                        MorvaneValueRef* frame) {
  return handOver(frame, [&] {
    const auto p2p = element(
        p2pElement, attribute(capability, deviceCapability, groupCapability), attribute(groupOwnerIntent, intent),
        attribute(configurationTimeout, ownerTimeout, clientTimeout), attribute(listenChannel, listenClass, channel),
        attribute(intendedInterfaceAddress, addressAt(interfaceAddress)), nonEmptyChannelList(channels),
        deviceInfoAttribute(device));
    const auto wps = element(wpsElement, wpsVersionAttribute(),
                             attribute(WPSAttribute::configMethods, bigEndian(device->configMethods)));
    return joined(openingOf(Subtype::negotiationRequest), dialogToken, p2p, wps);
  });
}

int P2PAllocInvitationRequest(uint8_t dialogToken, uint8_t ownerTimeout, uint8_t clientTimeout, uint8_t flags,
                              const P2POperatingChannel* channel, const uint8_t* bssid, const P2PChannelList* channels,
                              const uint8_t* groupAddress, const uint8_t* ssid, size_t ssidLength,
                              const P2PDeviceInfo* device, MorvaneValueRef* frame) {
  return handOver(frame, [&] {
    demand(ssidLength != 0 && ssidLength <= longestSSID);
    const auto p2p = element(
        p2pElement, attribute(configurationTimeout, ownerTimeout, clientTimeout), attribute(invitationFlags, flags),
        optionalAttribute(channel), optionalAddress(groupBSSID, bssid), nonEmptyChannelList(channels),
        attribute(groupID, addressAt(groupAddress), demanded(ssid, ssidLength)), deviceInfoAttribute(device));
    return joined(openingOf(Subtype::invitationRequest), dialogToken, p2p);
  });
}

int P2PAllocInvitationResponse(uint8_t dialogToken, uint8_t statusCode, uint8_t ownerTimeout, uint8_t clientTimeout,
                               const P2POperatingChannel* channel, const uint8_t* bssid, const P2PChannelList* channels,
                               MorvaneValueRef* frame) {
  return handOver(frame, [&] {
    demand(statusCode != success || channels != nullptr);
    const auto p2p =
        element(p2pElement, attribute(status, statusCode), attribute(configurationTimeout, ownerTimeout, clientTimeout),
                optionalAttribute(channel), optionalAddress(groupBSSID, bssid), optionalAttribute(channels));
    return joined(openingOf(Subtype::invitationResponse), dialogToken, p2p);
  });
}

int P2PParseInvitationRequest(const void* frame, size_t length, MorvaneValueRef* result) {
  return handOverParsed(frame, length, result, readFrame<Subtype::invitationRequest>);
}

int P2PParseInvitationResponse(const void* frame, size_t length, MorvaneValueRef* result) {
  return handOverParsed(frame, length, result, readFrame<Subtype::invitationResponse>);
}

}  // extern "C"
}  // namespace wlanctl
