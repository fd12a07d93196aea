#pragma once

#include "peerlinkdCore/NANDatapath/NANDatapathInstance.h"
#include "peerlinkdCore/NANService/ServiceTable.h"

namespace peerlink {

class NANLink;

/// The datapaths of the discovery engine. It passes each datapath event to the initiator or responder that it concerns.
class NANDatapathTable {
 public:
  enum class Side { initiator, responder };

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

  /// A filed datapath gets its events and keeps NAN on. Gives false when that side already has its identifier.
  bool file(Side side, std::shared_ptr<NANDatapathInstance> datapath);
  /// A datapath that ends calls this to leave the table.
  void terminated(const NANDatapathInstance& datapath);
  /// Forgets all datapaths without telling them or the owner.
  void clear();

  void handle(const NANDatapathEvent& event);
  /// Tells the driver to end a request that nobody will answer.
  void forceTerminateDatapathNegotiation(const NANPeerServiceIdentifier& datapath,
                                         const WiFiAddress& peerManagementAddress, std::string_view reason);
  void unsatisfiablePolicy(const NANPeerServiceIdentifier& datapath, std::string_view reason);

  /// The initiators come first. Walk this copy: a datapath may end while it is called.
  std::vector<std::shared_ptr<NANDatapathInstance>> snapshot() const;
  bool hasResponder(const NANPeerServiceIdentifier& identifier) const;
  /// Tells whether a datapath with that peer is negotiating.
  bool hasDatapath(const WiFiAddress& peerManagementAddress) const;
  std::size_t activeDatapathCount() const { return datapathInitiators_.size() + datapathResponders_.size(); }
  std::size_t establishedDatapathCount() const { return count(&NANDatapathInstance::isEstablished); }
  std::size_t count(auto holds) const { return datapathInitiators_.count(holds) + datapathResponders_.count(holds); }

 private:
  std::shared_ptr<NANDatapathInstance> find(const NANPeerServiceIdentifier& identifier) const;

  NANLink& link_;
  Owner& owner_;
  ServiceTable<NANPeerServiceIdentifier, NANDatapathInstance> datapathInitiators_;
  ServiceTable<NANPeerServiceIdentifier, NANDatapathInstance> datapathResponders_;
};

}  // namespace peerlink
