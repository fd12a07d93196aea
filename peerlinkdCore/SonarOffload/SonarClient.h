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

  /// Each table of what a client has asked for holds at most this many entries.
  static constexpr std::size_t mostEntries = 1024;

  SonarClient() = default;
  explicit SonarClient(platform::msgport::Proxy<Delegate> delegate) : delegate_{std::move(delegate)} {}

  /// Peers can send names that DNS cannot hold. Every name from a peer must pass this test before it is sent.
  static bool isLabel(std::string_view name);
  /// Gives the host name by which the client knows a machine whose own one it has for another machine.
  static std::string hostNameFor(const IPv6Address& address) { return hexString(address.address); }
  /// Tells whether a table may take another entry for this key. If not, the request is to be ignored.
  static bool hasRoom(const auto& table, const auto& key) {
    if (table.size() < mostEntries || table.contains(key)) return true;
    dnsLogger.logError("Ignoring a request because its client already has {} of that kind", table.size());
    return false;
  }

  void send(EventType type, const DNSRecords::DNSRecord& record) const;
  void add(const DNSRecords::DNSRecord& record) const { send(EventType::add, record); }
  void remove(const DNSRecords::DNSRecord& record) const { send(EventType::remove, record); }
  void assistedDiscoveryStarted() const;

 private:
  platform::msgport::Proxy<Delegate> delegate_;
};

}  // namespace peerlink
