#pragma once

#include <cstdint>

namespace wlanctl {

enum class WPSAttribute : std::uint16_t {
  /// Some access points send this number for `selectedRegistrarConfigMethods`.
  misnumberedRegistrarConfigMethods = 0x0153,
  associationState = 0x1002,
  configMethods = 0x1008,
  configurationError = 0x1009,
  deviceName = 0x1011,
  devicePasswordID = 0x1012,
  enrolleeNonce = 0x101A,
  manufacturer = 0x1021,
  modelName = 0x1023,
  modelNumber = 0x1024,
  requestType = 0x103A,
  responseType = 0x103B,
  rfBands = 0x103C,
  selectedRegistrar = 0x1041,
  serialNumber = 0x1042,
  setupState = 0x1044,
  uuidE = 0x1047,
  uuidR = 0x1048,
  version = 0x104A,
  selectedRegistrarConfigMethods = 0x1053,
  primaryDeviceType = 0x1054,
  apSetupLocked = 0x1057,
};

inline constexpr std::uint8_t wpsVersion = 0x10;
inline constexpr std::uint8_t longestWPSManufacturer = 64;
/// This limit holds for the device name, the model name, the model number and the serial number.
inline constexpr std::uint8_t longestWPSName = 32;

}  // namespace wlanctl
