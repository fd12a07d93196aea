#pragma once

#include <map>

#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/SonarOffload/AssistedDiscoveryOffloadDelegate.h"
#include "peerlinkdCore/SonarOffload/SonarClient.h"

namespace peerlink {

/// Turns the results of one browse into PTR and TXT records for the client, and remembers them for its resolves.
class SonarBrowser final : public hopkit::WiFiAwareSubscriberMsgportDelegate, public AssistedDiscoveryOffloadDelegate {
 public:
  SonarBrowser(DNSRecords::Identifier service, SonarClient client)
      : delegate{std::move(client)}, service_{std::move(service)} {}

  /// Sends the TXT record of an instance, unless it has been handed over already.
  void provideTXTRecord(const DNSRecords::PTR& instance);
  std::optional<hopkit::WiFiAwareDiscoveryResult> discoveryResult(const DNSRecords::PTR& instance) const;
  void removeAllInstances();

  void subscribeReceivedDiscoveryResult(const hopkit::WiFiAwareDiscoveryResult& result) override;
  void subscribeLostDiscoveryResult(std::uint8_t publishID, const hopkit::WiFiMACAddress& publisher) override;
  void subscribeTerminated(hopkit::WiFiAwareTerminationReason) override { removeAllInstances(); }

  void assistedDiscoveryStarted() override { delegate.assistedDiscoveryStarted(); }
  void receivedAssistedDiscoveryResult(const std::optional<hopkit::WiFiAwarePublishServiceSpecificInfo>& info,
                                       const NANPeerServiceIdentifier& publisher) override;

  SonarClient delegate;

 private:
  struct DiscoveredPeer {
    hopkit::WiFiAwareDiscoveryResult discoveryResult;  ///< It always has service-specific information.
    bool providedTXTRecord = false;                    ///< It is also set when there was no record to hand over.

    std::optional<ByteString>& txtRecordData() { return discoveryResult.serviceSpecificInfo->txtRecordData; }
  };

  void removeInstanceOf(NANPeerServiceIdentifier publisher);
  void removeTXTRecord(const DNSRecords::PTR& instance, DiscoveredPeer& peer) const;

  const DNSRecords::Identifier service_;
  std::map<DNSRecords::PTR, DiscoveredPeer> discoveredPeers_;
  // A loss names only the publisher, so this table holds the same instances by their publisher.
  std::map<NANPeerServiceIdentifier, DNSRecords::PTR> instanceOfPublisher_;
};

}  // namespace peerlink
