#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/base/Record.h"

namespace hopkit {

/// What this machine's radio can do for Wi-Fi Aware.
struct WiFiAwareDeviceCapabilities {
  std::uint32_t operatingChannel = 0;
  std::uint8_t operatingClass = 0;                  ///< 0 when the channel has none.
  std::vector<std::uint8_t> supportedCipherSuites;  ///< Their numbers on the air, 1 to 4.
  bool supportsDataTransfer = false;
  std::uint64_t supportedBands = 0;  ///< 0x04 is 2.4 GHz, 0x10 is 5 GHz.
  std::string discoveryInterfaceName;

  bool operator==(const WiFiAwareDeviceCapabilities&) const = default;
};
BOOST_DESCRIBE_STRUCT(WiFiAwareDeviceCapabilities, (),
                      (operatingChannel, operatingClass, supportedCipherSuites, supportsDataTransfer, supportedBands,
                       discoveryInterfaceName))

}  // namespace hopkit
