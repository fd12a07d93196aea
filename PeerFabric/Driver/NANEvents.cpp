#include "PeerFabric/Driver/NANEvents.h"

namespace peerlink {
namespace {

const NANServiceInfo* serviceInfoAmong(const NANAttribute::List& attributes) {
  if (const auto* extension = NANAttribute::first<NANAttribute::ServiceDescriptorExtension>(attributes)) {
    return extension->serviceInfo ? &*extension->serviceInfo : nullptr;
  }
  const auto* descriptor = NANAttribute::first<NANAttribute::ServiceDescriptor>(attributes);
  return descriptor != nullptr && descriptor->serviceInfo ? &*descriptor->serviceInfo : nullptr;
}

WiFiAddress senderOf(const NANDiscoveryResultEvent& event) { return event.publisherAddress; }
WiFiAddress senderOf(const NANPublishRepliedEvent& event) { return event.subscriberAddress; }
WiFiAddress senderOf(const NANDataRequestReceivedEvent& event) { return event.initiatorManagementAddress; }
WiFiAddress senderOf(const NANDataResponseReceivedEvent& event) { return event.responderManagementAddress; }
WiFiAddress senderOf(const NANDataConfirmReceivedEvent& event) { return event.initiatorManagementAddress; }
WiFiAddress senderOf(const NANFollowUpReceivedEvent& event) { return event.peerAddress; }

}  // namespace

std::optional<NANGenericServiceProtocol> NANFollowUpReceivedEvent::genericServiceProtocol() const {
  const auto* info = serviceInfoAmong(attributes);
  return info != nullptr ? NANGenericServiceProtocol::fromTLVData(info->data) : std::nullopt;
}

std::string NANBeaconEvent::description() const { return fmt::format("{}({} {})", name, beacon, metadata); }

std::string NANPreferredChannelsEvent::description() const { return textOf(channels); }

std::optional<NANPeerAttributes> peerAttributes(const NANEvent& event) {
  return std::visit(
      [](const auto& record) -> std::optional<NANPeerAttributes> {
        if constexpr (requires { record.attributes; }) {
          return NANPeerAttributes{senderOf(record), record.attributes};
        } else {
          return std::nullopt;
        }
      },
      event);
}

}  // namespace peerlink
