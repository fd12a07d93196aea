#pragma once

#include <map>
#include <set>

#include "PeerFabric/Queues/MainQueues.h"
#include "peerlinkdCore/SonarOffload/SonarAdvertiser.h"
#include "peerlinkdCore/SonarOffload/SonarClient.h"

namespace peerlink {

class SonarBrowser;
class SonarResolver;

/// The registry of what one DNS-SD client has asked of one link. The same code serves NAN and Fennel; only the engine
/// differs. No operation fails: what cannot be done is logged. The registry belongs to the queue of its link.
class OffloadedServices {
 public:
  using Record = DNSRecords::DNSRecord;

  /// Each of the tables holds at most this many entries. A request for a further one is ignored.
  static constexpr std::size_t mostEntries = 1024;

  OffloadedServices(SonarOffloadDiscoveryEngine& engine, SonarClient delegate)
      : engine_{engine}, delegate_{std::move(delegate)} {}
  OffloadedServices(const OffloadedServices&) = delete;

  void startBrowse(const Record& question);
  void stopBrowse(const Record& question);
  void startAdvertise(const Record& record);
  void stopAdvertise(const Record& record);
  /// The question stands until its stop, and is answered as soon as the instance is found. Once the client has the SRV
  /// record, the datapath outlasts a stop: the client is about to use it. It ends when the client has no browse and no
  /// advertise left.
  void startResolve(const Record& record);
  void stopResolve(const Record& record);

  bool hasDatapathToHost(std::string_view hostname) const { return resolverOfHost(hostname) != nullptr; }

  /// Stops everything without an event for the client. It must be called before the registry is destroyed.
  void removeAllServices();

 private:
  using Handle = SonarOffloadDiscoveryEngine::Handle;

  /// The engine holds its delegates weakly, so an entry keeps the adapter alive beside the handle.
  template <class Adapter>
  struct Running {
    std::shared_ptr<Adapter> adapter;
    std::shared_ptr<Handle> handle;
  };

  /// While a service is renamed, the client offers both names, which may differ only in upper and lower case.
  struct BySpelling {
    bool operator()(const DNSRecords::PTR& left, const DNSRecords::PTR& right) const {
      return std::tie(left.instanceName.text, left.identifier) < std::tie(right.instanceName.text, right.identifier);
    }
  };

  /// The two ways to ask for an SRV record. The client may ask in both, for different programs.
  enum class Way { question, resolve };

  struct Resolve : Running<SonarResolver> {
    std::shared_ptr<const hopkit::WiFiAwareDiscoveryResult> discoveryResult;  ///< The datapath was made from it.
    std::weak_ptr<const SonarBrowser> browser;                                ///< It gave the discovery result.
    TimePoint createdAt = now();
  };

  bool isIdle() const { return browses_.empty() && advertises_.empty(); }
  void browse(const DNSRecords::Identifier& service);
  bool endBrowse(const DNSRecords::Identifier& service);
  SonarBrowser* browserOf(const DNSRecords::PTR& instance) const;
  void queryTXTRecord(const DNSRecords::PTR& instance) const;
  const SonarResolver* resolverOfHost(std::string_view hostname) const;
  void queryAAAARecord(const std::string& hostname) const;

  /// Calls `change` with the advertiser of the record's service. Gives false for a kind that cannot be advertised.
  template <class Change>
  bool changeAdvertiser(const Record& record, const Change& change);

  /// Both give the resolver that the instance had already, or null if a new one has been made or none can be.
  SonarResolver* ask(const DNSRecords::PTR& instance, Way way);
  SonarResolver* resolve(const DNSRecords::PTR& instance);
  void createResolver(const DNSRecords::PTR& instance,
                      const std::shared_ptr<const hopkit::WiFiAwareDiscoveryResult>& result);
  void endResolver(std::map<DNSRecords::PTR, Resolve>::iterator entry);
  bool makeRoom(const hopkit::WiFiMACAddress* publisher);
  void answerQuestion(const DNSRecords::PTR& instance);
  void resolverHasEnded(const DNSRecords::PTR& instance, bool isLinkFull);
  bool endUnansweredResolve(const DNSRecords::PTR& instance, Way way);
  void stopAllDatapaths();

  void logRequest(std::string_view request, const Record& record) const;

  SonarOffloadDiscoveryEngine& engine_;
  const SonarClient delegate_;
  std::map<DNSRecords::Identifier, Running<SonarBrowser>> browses_;
  std::map<DNSRecords::PTR, SonarAdvertiser, BySpelling> advertises_;  // No advertiser in it is empty.
  std::map<DNSRecords::PTR, std::set<Way>> questions_;  // The client waits for the SRV records of these instances.
  std::map<DNSRecords::PTR, Resolve> resolvers_;
  P2PTimer retryTimer_;
  P2PTimer idleTimer_;
  std::map<std::pair<IPv6Address, std::string>, std::shared_ptr<Handle>> hostNames_;  // NAN gives no handles.
};

}  // namespace peerlink
