#include "WlanCtl/WlanCtlAPI/WiFiDirect/AttributeWriters.h"
#include "WlanCtl/WlanCtlAPI/WiFiDirect/HandOver.h"

// This file builds the P2P elements of management frames, and the Morvane peer-to-peer element.
namespace wlanctl {
namespace {

using enum P2PAttribute;

ByteString listenTiming(std::uint16_t period, std::uint16_t interval) {
  return attribute(extendedListenTiming, littleEndian(period), littleEndian(interval));
}

template <class... Part>
ByteString makerEntry(MakerSubtype subtype, const Part&... parts) {
  constexpr std::uint8_t version = 1;
  return item(tlv::makerSubelements, rawValue(subtype), joined(parts...), version);
}

}  // namespace

extern "C" {

int P2PIEAllocBeaconIE(uint8_t deviceCapability, uint8_t groupCapability, const uint8_t* deviceAddress,
                       const P2PNoticeOfAbsence* absence, uint8_t** output) {
  return handOver(output, [&] {
    demand(absence == nullptr || absence->ctWindow < powerSaveBit);
    return element(p2pElement, attribute(capability, deviceCapability, groupCapability),
                   attribute(deviceID, addressAt(deviceAddress)), optionalAttribute(absence));
  });
}

int P2PIEAllocProbeRequestIE(uint8_t deviceCapability, uint8_t groupCapability, const uint8_t* deviceAddress,
                             const uint8_t* listenClass, const uint8_t* channel, MorvaneValueRef* output) {
  return handOver(output, [&] {
    const bool listens = listenClass != nullptr && channel != nullptr;
    return element(p2pElement, attribute(capability, deviceCapability, groupCapability),
                   optionalAddress(deviceID, deviceAddress),
                   listens ? attribute(listenChannel, *listenClass, *channel) : ByteString{});
  });
}

int P2PIEAllocProbeRespIE(uint8_t deviceCapability, uint8_t groupCapability, uint16_t listenPeriod,
                          uint16_t listenInterval, const P2PNoticeOfAbsence* absence, const P2PDeviceInfo* device,
                          const P2PGroupClientList* clients, MorvaneValueRef* output) {
  return handOver(output, [&] {
    const bool listens = listenPeriod != 0 || listenInterval != 0;
    return splitOverElements(
        p2pElement, joined(attribute(capability, deviceCapability, groupCapability),
                           listens ? listenTiming(listenPeriod, listenInterval) : ByteString{},
                           optionalAttribute(absence), deviceInfoAttribute(device), optionalAttribute(clients)));
  });
}

int P2PIEAllocAssocReqIE(uint8_t deviceCapability, uint8_t groupCapability, uint16_t listenPeriod,
                         uint16_t listenInterval, const P2PDeviceInfo* device, uint8_t** output) {
  return handOver(output, [&] {
    return element(p2pElement, attribute(capability, deviceCapability, groupCapability),
                   listenTiming(listenPeriod, listenInterval), deviceInfoAttribute(device));
  });
}

int P2PIEInitAssocRespIE(uint8_t* buffer, uint8_t statusCode, uint16_t listenPeriod, uint16_t listenInterval) {
  return fillBuffer(buffer, [&] {
    return element(p2pElement, attribute(status, statusCode), listenTiming(listenPeriod, listenInterval));
  });
}

int P2PAllocMorvaneIE(uint8_t capability1, uint8_t capability2, uint8_t capability3, uint16_t updateIndicator,
                      const uint8_t* serviceDiscovery, uint8_t bluetooth1, uint8_t bluetooth2, uint8_t bluetooth3,
                      const uint8_t* address, uint8_t** output) {
  return handOver(output, [&] {
    const auto block = demanded(serviceDiscovery, serviceDiscoveryBlockSize);
    return element(makerP2PElement, makerEntry(MakerSubtype::capabilities, capability1, capability2, capability3),
                   makerEntry(MakerSubtype::serviceDiscovery, block, bigEndian(updateIndicator)),
                   makerEntry(MakerSubtype::bluetoothCapabilities, bluetooth1, bluetooth2, bluetooth3),
                   address != nullptr ? makerEntry(MakerSubtype::deviceAddress, addressAt(address)) : ByteString{});
  });
}

}  // extern "C"
}  // namespace wlanctl
