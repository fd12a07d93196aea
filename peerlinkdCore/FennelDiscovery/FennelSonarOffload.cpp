#include "peerlinkdCore/FennelDiscovery/FennelSonarOffload.h"

#include "peerlinkdCore/FennelDiscovery/FennelDiscoveryEngine.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"
#include "platform/value/UUID.h"

namespace peerlink {
namespace {

/// The client needs only the address, so a peer without a usable host name gets one that matches no real host.
void reportLostPeer(const SonarClient& client, const FennelPeer& peer) {
  const bool hasName = peer.arpa && SonarClient::isLabel(peer.arpa->hostname);
  const auto hostname = hasName ? peer.arpa->hostname : platform::UUID::random().description();
  client.send(SonarClient::EventType::lostPeer, DNSRecords::AAAA::forPeer(hostname, peer.macAddress));
}

}  // namespace

FennelSonarOffload::FennelSonarOffload(const std::shared_ptr<MsgportSession>& session, FennelDiscoveryEngine& engine)
    : SonarOffload{session, engine},
      peers_{engine.fennelInterface().peers()},
      peerLossRegistration_{
          peers_.addPeerLossHandler([client = delegate_](const FennelPeer& peer) { reportLostPeer(client, peer); })} {}

void FennelSonarOffload::didStartBrowse(const DNSRecords::DNSRecord& question) {
  const auto* host = std::get_if<DNSRecords::BrowseHost>(&question);
  if (host == nullptr || host->type != DNSRecords::RecordType::AAAA) return;
  // A datapath of this client has answered already. That of another client tells this one nothing.
  if (offloadedServices_.hasDatapathToHost(host->hostname)) return;
  for (const auto& [macAddress, peer] : peers_.all()) {
    if (!peer.arpa || peer.arpa->hostname != host->hostname) continue;
    const auto address = macAddress.ipv6LinkLocalAddress();
    dnsLogger.log("Recovered by providing ad-hoc AAAA record to {} for {}", address, host->hostname);
    return delegate_.add(DNSRecords::AAAA{host->hostname, address, host->version});
  }
}

void FennelSonarOffload::clientHasGone() {
  peers_.removePeerLossHandler(peerLossRegistration_);
  SonarOffload::clientHasGone();
}

}  // namespace peerlink
