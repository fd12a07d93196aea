#pragma once

#include "frameworks/hopkit/WiFiAwareServiceSpecificInfo.h"
#include "frameworks/hopkit/WiFiMACAddress.h"

namespace hopkit {

/// How a publisher wants to be asked for more than its announcement holds.
enum class WiFiAwareFurtherServiceDiscovery : std::uint8_t { none = 0, followUp = 1, gas = 2 };
BOOST_DESCRIBE_ENUM(WiFiAwareFurtherServiceDiscovery, none, followUp, gas)

/// A publisher that a subscriber has found. `publisherAddress` and `publishID` name it in messages and in its loss.
struct WiFiAwareDiscoveryResult {
  std::string serviceName;
  std::optional<WiFiAwarePublishServiceSpecificInfo> serviceSpecificInfo;
  std::uint8_t publishID = 0;
  std::uint8_t subscribeID = 0;
  WiFiMACAddress publisherAddress;
  bool datapathSupported = false;
  std::uint8_t datapathCipherSuite = 0;  ///< 1 when a datapath must be secured, else 0.
  WiFiAwareFurtherServiceDiscovery fsdFunction = WiFiAwareFurtherServiceDiscovery::none;
  std::int32_t rssi = 0;  ///< dBm

  bool operator==(const WiFiAwareDiscoveryResult&) const = default;
};
BOOST_DESCRIBE_STRUCT(WiFiAwareDiscoveryResult, (),
                      (serviceName, serviceSpecificInfo, publishID, subscribeID, publisherAddress, datapathSupported,
                       datapathCipherSuite, fsdFunction, rssi))

}  // namespace hopkit
