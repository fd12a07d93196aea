#pragma once

#include "PeerFabric/Identifiers/IDPool.h"
#include "peerlinkdCore/NANDatapath/NANDatapathInstance.h"
#include "peerlinkdCore/NANService/ServiceTable.h"

namespace hopkit {
struct WiFiAwareDatapathMsgportDelegate;
}

namespace peerlink {

namespace NANDatapath {
class InitiatorInstance;
class ResponderInstance;
struct Configuration;
}  // namespace NANDatapath

/// The datapaths of the discovery engine. It creates the initiators, files the responders that the publishes create,
/// and passes each datapath event to the one that it concerns. Every filed datapath keeps NAN on.
class NANDatapathTable {
 public:
  using Client = ClientReference<hopkit::WiFiAwareDatapathMsgportDelegate>;

  /// Any neighbour can send requests, and a responder may outlive its place in the driver by some seconds.
  static constexpr std::size_t mostResponders = 256;

  class Owner {
   public:
    /// A datapath has been filed or removed.
    virtual void datapathCountDidChange() = 0;
    /// A datapath may have changed its state.
    virtual void datapathStateDidChange() = 0;

   protected:
    ~Owner() = default;
  };

  NANDatapathTable(NANLink& link, Owner& owner) : link_{link}, owner_{owner} {}

  /// Attaches the client to an established datapath that serves the request. Gives null when there is none.
  std::shared_ptr<NANDatapath::InitiatorInstance> join(const Client& client, const NANDatapath::Configuration& request);
  /// Gives the request an instance ID and starts it, or throws `WiFiError` and leaves nothing behind.
  std::shared_ptr<NANDatapath::InitiatorInstance> createInitiator(const Client& client,
                                                                  NANDatapath::Configuration request);
  /// Tells why no responder can be filed under this identifier, or gives none when one can.
  std::optional<std::string_view> obstacleToResponder(const NANPeerServiceIdentifier& identifier) const;
  void fileResponder(const std::shared_ptr<NANDatapath::ResponderInstance>& responder);
  /// A datapath that ends calls this to leave the table.
  void terminated(const NANDatapathInstance& datapath);
  /// Forgets all datapaths without telling them or the owner.
  void clear();

  void handle(const NANDatapathEvent& event);
  /// Datapaths with one peer negotiate in turn. This lets the next one start in a task of its own.
  void negotiationEnded();
  void unsatisfiablePolicy(const NANPeerServiceIdentifier& datapath, std::string_view reason);

  // What the driver holds of the datapaths. The first two throw what the driver throws.
  void requestAtDriver(const NANDatapath::Configuration& datapath);
  void terminateAtDriver(const NANPeerServiceIdentifier& datapath);
  /// The driver holds a datapath from the request, ours or the peer's, until it has reported the end.
  void driverHolds(const NANPeerServiceIdentifier& datapath) { atDriver_[datapath] = DriverState::held; }
  bool isHeldByDriver(const NANPeerServiceIdentifier& datapath) const { return atDriver_.contains(datapath); }
  /// Tells the driver to end the datapaths that only it still has. A chip that is busy or resetting refuses that, so
  /// it is repeated after a delay and after a reset. Until then, no new datapath gets such an instance ID.
  void terminateAbandonedDatapaths();
  /// Tells the driver to end a request that nobody will answer.
  void forceTerminateDatapathNegotiation(const NANPeerServiceIdentifier& datapath,
                                         const WiFiAddress& peerManagementAddress, std::string_view reason);

  NANLink& discoveryInterface() const { return link_; }
  std::shared_ptr<NANDatapathInstance> find(const NANPeerServiceIdentifier& identifier) const;
  std::shared_ptr<NANDatapath::ResponderInstance> findResponder(const NANPeerServiceIdentifier& identifier) const;
  /// The initiators come first. Walk this copy: a datapath may end while it is called.
  std::vector<std::shared_ptr<NANDatapathInstance>> snapshot() const;
  /// Tells whether a datapath with that peer is negotiating.
  bool isNegotiatingWith(const WiFiAddress& peerManagementAddress) const;
  /// Tells whether a datapath was requested in the name of the subscribe with that instance ID.
  bool isNamedInRequest(std::uint8_t subscribeID) const;
  std::size_t count(const std::function<bool(const NANDatapathInstance&)>& holds) const;
  /// Counts the datapaths that clients of the user have asked for.
  std::size_t countOfUser(std::uint32_t userID) const;
  std::size_t activeDatapathCount() const { return datapathInitiators_.size() + datapathResponders_.size(); }
  std::size_t establishedDatapathCount() const { return count(&NANDatapathInstance::isEstablished); }
  /// Counts the datapaths of the initiators, and those that only the driver still has.
  std::size_t instanceIDCount() const { return datapathInitiators_.size() + abandonedDatapaths().size(); }

 private:
  enum class DriverState {
    held,
    terminating,  ///< The driver has taken the request to end the datapath, and has yet to report the end.
  };

  IDPool<std::uint8_t> datapathInstanceIDPool(const WiFiAddress& initiatorDataAddress) const;
  std::vector<NANPeerServiceIdentifier> abandonedDatapaths() const;
  void terminateAbandonedDatapathsLater();

  NANLink& link_;
  Owner& owner_;
  ServiceTable<NANPeerServiceIdentifier, NANDatapath::InitiatorInstance> datapathInitiators_;
  ServiceTable<NANPeerServiceIdentifier, NANDatapath::ResponderInstance> datapathResponders_;
  std::map<NANPeerServiceIdentifier, DriverState> atDriver_;
  P2PTimer abandonedTimer_;
  P2PTimer turnTimer_;
};

}  // namespace peerlink
