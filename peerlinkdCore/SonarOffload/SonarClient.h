#pragma once

#include "PeerFabric/DNSRecords/DNSRecords.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "frameworks/hopkit/PeerlinkDNSServiceDiscoveryMsgport.h"
#include "platform/msgport/Proxy.h"

namespace peerlink {

inline constexpr auto dnsLogger = loggerFor(LogCategory::dns);

/// Sends records to the DNS-SD service as events. An empty client sends nothing.
class SonarClient {
 public:
  using Delegate = hopkit::PeerlinkDNSServiceDiscoveryMsgportDelegate;
  using EventType = hopkit::DNSServiceDiscoveryEventType;

  SonarClient() = default;
  explicit SonarClient(platform::msgport::Proxy<Delegate> delegate) : delegate_{std::move(delegate)} {}

  /// Peers can send names that DNS cannot hold. Every name from a peer must pass this test before it is sent.
  static bool isLabel(std::string_view name);

  void send(EventType type, const DNSRecords::DNSRecord& record) const;
  void add(const DNSRecords::DNSRecord& record) const { send(EventType::add, record); }
  void remove(const DNSRecords::DNSRecord& record) const { send(EventType::remove, record); }
  void assistedDiscoveryStarted() const;

 private:
  platform::msgport::Proxy<Delegate> delegate_;
};

}  // namespace peerlink
