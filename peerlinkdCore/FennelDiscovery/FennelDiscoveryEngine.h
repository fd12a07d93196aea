#pragma once

#include <map>

#include "PeerFabric/Fennel/FennelPeer.h"
#include "peerlinkdCore/FennelDiscovery/FennelDriverRecords.h"
#include "peerlinkdCore/SonarOffload/SonarOffloadDiscoveryEngine.h"

namespace peerlink {

class FennelAdvertise;
class FennelBrowse;
class FennelDatapathInitiator;
class FennelHostName;
class FennelLink;

/// Carries DNS-SD over the Fennel link. Browses and advertises become service requests to the driver, and results come
/// from comparing each peer's new list of services with its former one. Any number of clients may browse for the same
/// type or connect to the same instance. The Fennel interface owns the engine, which belongs to the Fennel queue.
class FennelDiscoveryEngine final : public SonarOffloadDiscoveryEngine {
 public:
  explicit FennelDiscoveryEngine(FennelLink& link);
  FennelDiscoveryEngine(const FennelDiscoveryEngine&) = delete;

  /// The new browse reports the instances that are known already.
  std::shared_ptr<Handle> createBrowse(const DNSRecords::Identifier& service,
                                       const std::shared_ptr<SubscriberDelegate>& delegate) override;
  std::shared_ptr<AdvertiseHandle> createAdvertise(const DNSRecords::PTR& service,
                                                   const DNSRecords::TXT& advertisementInfo,
                                                   const DNSRecords::SRV& datapathInfo) override;
  /// Throws `invalidHandle` if the peer no longer advertises the instance.
  std::shared_ptr<Handle> createDatapath(const DNSRecords::PTR& service, const hopkit::WiFiAwareDiscoveryResult& result,
                                         const std::shared_ptr<DatapathDelegate>& delegate) override;
  std::shared_ptr<Handle> startAdvertisingARPA(const DNSRecords::ARPA& record) override;

  /// For a peer that has aged out, `peer` is an empty record with its address.
  void peerServicesUpdated(const FennelPeer& peer, const FennelPeer::Services& former);
  void stopDatapathsToPeer(const FennelPeer& peer);
  void notifyAssistedDiscoveryStarted();
  /// Gives all records to a re-created interface.
  void reregisterAllServices();
  void stopAllSessions();

  FennelLink& fennelInterface() const { return link_; }
  /// Counts browses, advertises and datapaths.
  std::size_t serviceCount() const { return browses_.size() + advertises_.size() + datapaths_.size(); }

 private:
  template <class Key, class Service>
  using Table = std::multimap<Key, std::shared_ptr<Service>>;
  /// Two peers may advertise instances of the same name, so a datapath is filed under its peer as well.
  using DatapathKey = std::pair<WiFiAddress, DNSRecords::PTR>;

  template <class Key, class Service>
  std::shared_ptr<Service> start(Table<Key, Service>& table, const std::type_identity_t<Key>& key,
                                 const std::shared_ptr<Service>& service);
  void forceIPV6IfOnlyService();
  bool leavesPeerToNAN(const FennelPeer& peer) const;

  FennelLink& link_;
  FennelDriverRecords driverRecords_;
  Table<DNSRecords::Identifier, FennelBrowse> browses_;
  Table<DNSRecords::PTR, FennelAdvertise> advertises_;
  Table<DatapathKey, FennelDatapathInitiator> datapaths_;
  Table<std::string, FennelHostName> hostNames_;
};

}  // namespace peerlink
