#pragma once

#include "platform/base/Bytes.h"
#include "platform/base/Enumeration.h"
#include "platform/base/Record.h"

namespace hopkit {

/// The service-specific information (SSI) that a publisher gives everybody who finds it. Its members have room for
/// 2035 bytes together, or for 1782 with pairing.
struct WiFiAwarePublishServiceSpecificInfo {
  std::optional<std::string> instanceName;
  std::optional<platform::ByteString> txtRecordData;
  std::optional<platform::ByteString> blob;

  bool operator==(const WiFiAwarePublishServiceSpecificInfo&) const = default;
};
BOOST_DESCRIBE_STRUCT(WiFiAwarePublishServiceSpecificInfo, (), (instanceName, txtRecordData, blob))

/// Any other number counts as `udp`.
enum class WiFiAwareProtocolType : std::int64_t { tcp = 0, udp = 1 };
BOOST_DESCRIBE_ENUM(WiFiAwareProtocolType, tcp, udp)

/// Says where the service is reached once a datapath is up. Either end may send it to the other.
struct WiFiAwarePublishDatapathServiceSpecificInfo {
  WiFiAwareProtocolType protocolType = WiFiAwareProtocolType::tcp;
  std::uint16_t servicePort = 0;
  std::optional<std::string> hostname;  ///< Up to 254 bytes. A longer one is not sent.

  bool operator==(const WiFiAwarePublishDatapathServiceSpecificInfo&) const = default;
};
BOOST_DESCRIBE_STRUCT(WiFiAwarePublishDatapathServiceSpecificInfo, (), (protocolType, servicePort, hostname))

}  // namespace hopkit
