#pragma once

#include <unordered_map>

#include <boost/container_hash/hash.hpp>

#include "PeerFabric/Addresses/NANBloomFilter.h"
#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"

namespace peerlink {

class NANLink;

/// The publishers that one subscribe has heard, and their ageing. Those that are known go into a Bloom filter, the
/// service response filter (SRF), which tells them not to keep answering. Each is let through the filter once a minute,
/// because the announcement of a change may have been missed. One that falls silent is let through at once, and is lost
/// if it does not answer.
class NANKnownPublishers {
 public:
  using Service = NANPeer::Service;
  template <class Value>
  using ByPublisher = std::unordered_map<NANPeerServiceIdentifier, Value, boost::hash<NANPeerServiceIdentifier>>;

  /// The largest filter is made for about this many addresses. With many more it would silence publishers that were
  /// never heard, so the others are left to answer.
  static constexpr std::size_t mostFilteredAddresses = 102;

  class Owner {
   public:
    virtual bool isActive() const = 0;
    /// The filter that the driver has accepted last.
    virtual const std::optional<NANBloomFilter>& bloomFilter() const = 0;
    virtual void setBloomFilter(const std::optional<NANBloomFilter>& filter) = 0;
    /// The owner may end, and destroy this object, during the call.
    virtual void publishersWereLost(const std::vector<NANPeerServiceIdentifier>& publishers) = 0;

   protected:
    ~Owner() = default;
  };

  NANKnownPublishers(NANLink& link, const NANServiceName::Hash& serviceID, Owner& owner)
      : link_{link}, serviceID_{serviceID}, owner_{owner} {}
  NANKnownPublishers(const NANKnownPublishers&) = delete;

  /// Gives what the peer table holds of the publisher, or null.
  const Service* service(const NANPeerServiceIdentifier& publisher) const;
  /// Gives the key that pairing with the publisher has left, or none.
  std::optional<NANPMK> pmk(const NANPeerServiceIdentifier& publisher) const;

  /// A publisher is discovered from the time the client is told of it until it is lost.
  bool isDiscovered(const NANPeerServiceIdentifier& publisher) const { return discoveredPeers_.contains(publisher); }
  /// Tells whether the client has yet to learn of the publisher, or of this state of its service information.
  bool isNews(const NANPeerServiceIdentifier& publisher, const Service::InfoMarker& marker) const;
  /// Notes which information the client is told. Gives what it was told before, or none for a new publisher.
  std::optional<Service::InfoMarker> discover(const NANPeerServiceIdentifier& publisher, Service::InfoMarker marker);
  void undiscover(const NANPeerServiceIdentifier& publisher) { discoveredPeers_.erase(publisher); }
  /// Forgets the blacklisted publishers and takes them out of the filter, so that they answer and are tried again.
  void clearBlacklist();
  /// Takes the publisher out of the filter until it has answered.
  void letThroughFilter(const WiFiAddress& publisher);

  /// The subscribe calls this after each discovery result. The publisher starts to age. An answer puts it into the
  /// filter, but an announcement does not, because the device may have more to answer.
  void heard(const WiFiAddress& publisher, bool isAnswer);
  void stopAging() { agingDiscoveryResultTimer_ = {}; }
  void addNeededPeers(NANPeerNeeds& needs) const;

  /// The exchanges that the subscribe has begun with publishers. The ageing removes an entry when it expires, when its
  /// publisher is lost, or when a blacklisted publisher has left the peer table.
  ByPublisher<Service::AuthenticationStatus> publishersAuthenticationStatus;

 private:
  enum class Presence {
    fresh,  ///< The publisher may stay in the filter.
    stale,  ///< The publisher is left out of the filter, so that it answers.
    lost,   ///< The publisher did not answer.
  };

  struct Discovered {
    Service::InfoMarker marker;        ///< It marks the information that the client was told.
    bool wasLetThroughFilter = false;  ///< The publisher has been out of the filter since it fell silent.
  };

  bool mayFilter(const WiFiAddress& address) const;
  bool silencesByAccident(const NANBloomFilter& filter) const;
  void updateBloomFilter();
  void updateAgingTimer();
  void ageOutDiscoveryResults();
  Presence age(const NANPeerServiceIdentifier& publisher, Discovered& discovered) const;

  NANLink& link_;
  const NANServiceName::Hash serviceID_;
  Owner& owner_;
  ByPublisher<Discovered> discoveredPeers_;
  std::map<WiFiAddress, TimePoint> filteredSince_;
  P2PTimer agingDiscoveryResultTimer_;
};

}  // namespace peerlink
