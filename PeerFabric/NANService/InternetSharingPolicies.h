#pragma once

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Keys/NANPMK.h"
#include "PeerFabric/NANService/InternetSharingPolicyChannelState.h"

/// Two devices with a low-latency datapath between them (the parent) can share an internet connection over a second
/// datapath. The parent informs a policy on each side, and the policies open and close the second datapath by
/// themselves. Peers are named by their management addresses, and all calls are made on the NAN queue.
namespace peerlink {

/// Offers our internet to the responders of our datapaths.
class InternetSharingAutomaticProviderPolicy {
 public:
  virtual ~InternetSharingAutomaticProviderPolicy() = default;

  /// Gives whether the requester needs internet. `pmk` is the key of the parent.
  virtual bool addRequester(const WiFiAddress& requester, const std::optional<NANPMK>& pmk,
                            const NANPeerServiceIdentifier& parentDatapath) = 0;
  /// The requester is forgotten with its last parent. A parent that was never added changes nothing.
  virtual void removedRequester(const WiFiAddress& requester, const NANPeerServiceIdentifier& parentDatapath) = 0;

  /// Gives the key for the requester's internet datapath, or none for an unknown requester.
  virtual std::optional<NANPMK> pmkForRequester(const WiFiAddress& requester) const = 0;
  virtual InternetSharingPolicyChannelState policyFor(const WiFiAddress& requester) const = 0;
  virtual std::size_t satisfiedRequesterCount() const = 0;
};

/// Asks the initiators of datapaths to our publishes for their internet.
class InternetSharingAutomaticRequesterPolicy {
 public:
  virtual ~InternetSharingAutomaticRequesterPolicy() = default;

  /// `pmk` is the key of the parent.
  virtual void addProvider(const WiFiAddress& provider, const std::optional<NANPMK>& pmk,
                           const NANPeerServiceIdentifier& parentDatapath) = 0;
  /// The provider is forgotten with its last parent. A parent that was never added changes nothing.
  virtual void removedProvider(const WiFiAddress& provider, const NANPeerServiceIdentifier& parentDatapath) = 0;

  /// Decides again, from the channels in use, whether to ask for internet.
  virtual void reevaluatePolicy() = 0;
  virtual bool isInternetDatapathEstablished() const = 0;
};

}  // namespace peerlink
