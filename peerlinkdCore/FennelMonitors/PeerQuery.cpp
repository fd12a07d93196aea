/*
 * Sends a client one dictionary per heard peer and waits for its answer before it sends the next.
 * `deliverPeerInformation` packs the addresses, the client's proxy and the final reply into a
 * shared query, and `deliverNextPeer` works through it until the list ends or a call fails.
 */
#include "peerlinkdCore/FennelMonitors/PeerQuery.h"

#include "frameworks/hopkit/FennelMsgportDelegates.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {
namespace {

using QueryDelegate = hopkit::PeerlinkFennelPeerQueryMsgportDelegate;

// Optional facts get a key only if the peer has sent them, so a client must expect each of those
// keys to be missing.
platform::Dictionary informationAbout(const FennelPeer& peer) {
  platform::Array records;
  for (const auto& service : peer.advertisedServices) {
    const auto name = service.service.description();
    records.emplace_back(name + ":PTR");
    // A service with advertisement information yields three strings, for PTR, TXT and SRV. One
    // without it yields two.
    if (service.advertisementInfo) records.emplace_back(name + ":TXT");
    records.emplace_back(name + ":SRV");
  }
  platform::Dictionary information{{"STATION_MAC", peer.macAddress.address}, {"STATION_FENNEL_SERVICES", records}};
  if (const auto rssi = peer.averageRSSI()) information.set("STATION_RSSI", *rssi);
  if (peer.arpa) information.set("STATION_HOSTNAME", peer.arpa->hostname);
  if (const auto& election = peer.electionParameter) {
    information.set("STATION_FENNEL_ELECTION_METRIC", election->selfMetric.rawValue());
    information.set("STATION_FENNEL_TOP_MASTER", election->rootNode.address);
    information.set("STATION_FENNEL_FENNEL_MASTER", election->parentNode.address);
    information.set("STATION_FENNEL_DISTANCE_TOP", election->hopCount);
  } else if (const auto& deprecated = peer.deprecatedElectionParameter) {
    // The older parameter counts only when the newer one is absent, and supplies the metric alone.
    information.set("STATION_FENNEL_ELECTION_METRIC", deprecated->selfElectionMetric.rawValue());
  }
  if (peer.version) {
    information.set("STATION_FENNEL_PLATFORM", peer.version->platformType);
    information.set("STATION_FENNEL_VERSION", peer.version->version.rawValue);
  }
  return information;
}

/// The call in flight owns the query. If the client goes, that call fails, which ends the query.
struct PeerQuery {
  // The reference is weak so that a client slow to answer does not keep the link alive.
  std::weak_ptr<const FennelLink> link;
  std::vector<WiFiAddress> peers;
  Proxy<QueryDelegate> delegate;
  Reply<PeerlinkError> reply;
  std::size_t next = 0;
};

// Each answer starts the next step, so one message at most is in flight. If the link is gone, the
// loop does not run and the query ends with `success`, as it does after the last peer.
void deliverNextPeer(const std::shared_ptr<PeerQuery>& query) {
  fennelMain().assertCurrent();
  const auto link = query->link.lock();
  while (link && query->next < query->peers.size()) {
    // Peers can be lost between two answers, so each record is looked up only when its turn comes.
    // The index moves on before the check, so that an unheard peer is passed over once and not
    // tried again.
    const auto* peer = link->peers().find(query->peers[query->next++]);
    if (peer == nullptr) continue;
    return query->delegate.call<&QueryDelegate::addedPeer>(
        informationAbout(*peer), [query](const platform::msgport::Answer<std::monostate>& answer) {
          if (std::holds_alternative<std::monostate>(answer)) return deliverNextPeer(query);
          query->reply(PeerlinkError::invalidConnection);
        });
  }
  query->reply(PeerlinkError::success);
}

}  // namespace

void deliverPeerInformation(std::weak_ptr<const FennelLink> link, std::vector<WiFiAddress> peers,
                            const MsgportSession& session, Reply<PeerlinkError> reply) {
  const auto delegate = session.remoteObjectProxy<QueryDelegate>();
  if (!delegate) return reply(PeerlinkError::invalidRequest);
  deliverNextPeer(
      std::make_shared<PeerQuery>(PeerQuery{std::move(link), std::move(peers), delegate, std::move(reply)}));
}

}  // namespace peerlink
