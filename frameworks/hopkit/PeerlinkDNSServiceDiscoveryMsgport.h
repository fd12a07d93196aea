#pragma once

#include "frameworks/hopkit/FennelServiceDiscoveryConfiguration.h"
#include "frameworks/hopkit/PeerlinkError.h"
#include "platform/msgport/Reply.h"

/// The calls between the system's DNS-SD service and the responder to which it offloads its work on one link.
namespace hopkit {

struct PeerlinkDNSServiceDiscoveryMsgport {
  static constexpr std::string_view protocolName = "PeerlinkDNSServiceDiscoveryMsgport";
  virtual ~PeerlinkDNSServiceDiscoveryMsgport() = default;

  /// Both answer `success` whatever becomes of the request. Only the daemon's log tells of a failure.
  virtual void startServiceDiscovery(const FennelServiceDiscoveryConfiguration& configuration,
                                     platform::msgport::Reply<PeerlinkError> reply) = 0;
  virtual void stopServiceDiscovery(const FennelServiceDiscoveryConfiguration& configuration,
                                    platform::msgport::Reply<PeerlinkError> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(PeerlinkDNSServiceDiscoveryMsgport, (), (startServiceDiscovery, stopServiceDiscovery))

struct PeerlinkDNSServiceDiscoveryMsgportDelegate {
  static constexpr std::string_view protocolName = "PeerlinkDNSServiceDiscoveryMsgportDelegate";
  virtual ~PeerlinkDNSServiceDiscoveryMsgportDelegate() = default;

  virtual void handleEvent(DNSServiceDiscoveryEventType type, const platform::ByteString& key,
                           const std::optional<platform::ByteString>& value) = 0;
};
BOOST_DESCRIBE_STRUCT(PeerlinkDNSServiceDiscoveryMsgportDelegate, (), (handleEvent))

}  // namespace hopkit
