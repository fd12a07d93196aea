#pragma once

#include "peerlinkdCore/SonarOffload/SonarAdvertiser.h"
#include "peerlinkdCore/SonarOffload/SonarResolves.h"

namespace peerlink {

/// The registry of what one DNS-SD client has asked of one link. The same code serves NAN and Fennel; only the engine
/// differs. No operation fails: what cannot be done is logged. The registry belongs to the queue of its link.
class OffloadedServices : private SonarResolves::Owner {
 public:
  using Record = DNSRecords::DNSRecord;

  OffloadedServices(SonarOffloadDiscoveryEngine& engine, SonarClient delegate)
      : engine_{engine}, delegate_{std::move(delegate)} {}
  OffloadedServices(const OffloadedServices&) = delete;

  void startBrowse(const Record& question);
  void stopBrowse(const Record& question);
  void startAdvertise(const Record& record);
  void stopAdvertise(const Record& record);
  /// All datapaths end when the client has no browse and no advertise left.
  void startResolve(const Record& record);
  void stopResolve(const Record& record);

  bool hasDatapathToHost(std::string_view hostname) const { return resolves_.resolverOfHost(hostname) != nullptr; }

  /// Stops everything without an event for the client. It must be called before the registry is destroyed.
  void removeAllServices();

 private:
  using Handle = SonarOffloadDiscoveryEngine::Handle;

  /// The engine holds the adapter weakly, so an entry keeps it alive beside the handle.
  struct Running {
    std::shared_ptr<SonarBrowser> adapter;
    std::shared_ptr<Handle> handle;
  };

  /// While a service is renamed, the client offers both names, which may differ only in upper and lower case.
  struct BySpelling {
    bool operator()(const DNSRecords::PTR& left, const DNSRecords::PTR& right) const {
      return std::tie(left.instanceName.text, left.identifier) < std::tie(right.instanceName.text, right.identifier);
    }
  };

  SonarBrowser* browserOf(const DNSRecords::PTR& instance) const override;
  bool isOwnHostName(const DNSRecords::CaselessName& hostname) const override;

  bool isIdle() const { return browses_.empty() && advertises_.empty(); }
  void browse(const DNSRecords::Identifier& service);
  bool endBrowse(const DNSRecords::Identifier& service);
  void queryTXTRecord(const DNSRecords::PTR& instance) const;
  void queryAAAARecord(const std::string& hostname) const;

  /// Calls `change` with the advertiser of the record's service. Gives false for a kind that cannot be advertised.
  template <class Change>
  bool changeAdvertiser(const Record& record, const Change& change);

  void logRequest(std::string_view request, const Record& record) const;

  SonarOffloadDiscoveryEngine& engine_;
  const SonarClient delegate_;
  std::map<DNSRecords::Identifier, Running> browses_;
  std::map<DNSRecords::PTR, SonarAdvertiser, BySpelling> advertises_;                 // No advertiser in it is empty.
  std::map<std::pair<IPv6Address, std::string>, std::shared_ptr<Handle>> hostNames_;  // NAN gives no handles.
  SonarResolves resolves_{*this, engine_, delegate_};
  P2PTimer idleTimer_;
};

}  // namespace peerlink
