#include "WlanCtl/WlanCtlAPI/WiFiDirect/AttributeWriters.h"
#include "WlanCtl/WlanCtlAPI/WiFiDirect/HandOver.h"

// This file builds the WPS elements that a P2P device sends beside its P2P elements.
namespace wlanctl {
namespace {

using WPS = WPSAttribute;

constexpr std::size_t uuidSize = 16;

ByteString optionalNumber(WPS type, const std::uint8_t* number) {
  return number != nullptr ? attribute(type, *number) : ByteString{};
}

ByteString optionalNumber(WPS type, const std::uint16_t* number) {
  return number != nullptr ? attribute(type, bigEndian(*number)) : ByteString{};
}

ByteString textAttribute(WPS type, const char* text, std::size_t longest = longestWPSName) {
  demand(text != nullptr && std::string_view{text}.size() <= longest);
  return attribute(type, platform::asBytes(text));
}

ByteString uuidAttribute(const std::uint8_t* uuid) { return attribute(WPS::uuidE, demanded(uuid, uuidSize)); }

ByteString primaryTypeAttribute(const P2PDeviceType* type) {
  return attribute(WPS::primaryDeviceType, bodyOf(demanded(type)));
}

/// Builds the attributes with which both a beacon and a probe response begin.
ByteString registrarState(std::uint8_t state, const std::uint8_t* apSetupLocked, const std::uint8_t* selectedRegistrar,
                          const std::uint16_t* devicePasswordID, const std::uint16_t* configMethods) {
  return joined(wpsVersionAttribute(), attribute(WPS::setupState, state),
                optionalNumber(WPS::apSetupLocked, apSetupLocked),
                optionalNumber(WPS::selectedRegistrar, selectedRegistrar),
                optionalNumber(WPS::devicePasswordID, devicePasswordID),
                optionalNumber(WPS::selectedRegistrarConfigMethods, configMethods));
}

}  // namespace

extern "C" {

int P2PAllocWPSBeaconIE(uint8_t state, const uint8_t* apSetupLocked, const uint8_t* selectedRegistrar,
                        const uint16_t* devicePasswordID, const uint16_t* registrarConfigMethods, const uint8_t* uuid,
                        const uint8_t* rfBands, uint8_t** output) {
  return handOver(output, [&] {
    return element(wpsElement,
                   registrarState(state, apSetupLocked, selectedRegistrar, devicePasswordID, registrarConfigMethods),
                   uuid != nullptr ? uuidAttribute(uuid) : ByteString{}, optionalNumber(WPS::rfBands, rfBands));
  });
}

int P2PAllocWPSProbeResponseIE(uint8_t state, const uint8_t* apSetupLocked, const uint8_t* selectedRegistrar,
                               const uint16_t* devicePasswordID, const uint16_t* registrarConfigMethods,
                               uint8_t responseType, const uint8_t* uuid, const char* manufacturer,
                               const char* modelName, const char* modelNumber, const char* serialNumber,
                               const P2PDeviceType* primaryType, const char* deviceName, uint16_t configMethods,
                               const uint8_t* rfBands, MorvaneValueRef* output) {
  return handOver(output, [&] {
    const auto attributes =
        joined(registrarState(state, apSetupLocked, selectedRegistrar, devicePasswordID, registrarConfigMethods),
               attribute(WPS::responseType, responseType), uuidAttribute(uuid),
               textAttribute(WPS::manufacturer, manufacturer, longestWPSManufacturer),
               textAttribute(WPS::modelName, modelName), textAttribute(WPS::modelNumber, modelNumber),
               textAttribute(WPS::serialNumber, serialNumber), primaryTypeAttribute(primaryType),
               textAttribute(WPS::deviceName, deviceName), attribute(WPS::configMethods, bigEndian(configMethods)),
               optionalNumber(WPS::rfBands, rfBands));
    return splitOverElements(wpsElement, attributes);
  });
}

int P2PAllocWPSProbeReqIE(uint8_t requestType, uint16_t configMethods, const uint8_t* uuid,
                          const P2PDeviceType* primaryType, uint8_t rfBands, uint16_t associationState,
                          uint16_t configurationError, uint16_t devicePasswordID, const char* deviceName,
                          uint8_t** output) {
  return handOver(output, [&] {
    return element(wpsElement, wpsVersionAttribute(), attribute(WPS::requestType, requestType),
                   attribute(WPS::configMethods, bigEndian(configMethods)), uuidAttribute(uuid),
                   primaryTypeAttribute(primaryType), attribute(WPS::rfBands, rfBands),
                   attribute(WPS::associationState, bigEndian(associationState)),
                   attribute(WPS::configurationError, bigEndian(configurationError)),
                   attribute(WPS::devicePasswordID, bigEndian(devicePasswordID)),
                   deviceName != nullptr ? textAttribute(WPS::deviceName, deviceName) : ByteString{});
  });
}

int P2PAllocWPSAssocReqIE(uint8_t requestType, uint8_t** output) {
  return handOver(output,
                  [&] { return element(wpsElement, wpsVersionAttribute(), attribute(WPS::requestType, requestType)); });
}

int P2PAllocWPSAssocRespIE(uint8_t responseType, uint8_t** output) {
  return handOver(
      output, [&] { return element(wpsElement, wpsVersionAttribute(), attribute(WPS::responseType, responseType)); });
}

}  // extern "C"
}  // namespace wlanctl
