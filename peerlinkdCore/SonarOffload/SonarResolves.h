#pragma once

#include <map>
#include <set>

#include "PeerFabric/Queues/MainQueues.h"
#include "peerlinkdCore/SonarOffload/SonarClient.h"
#include "peerlinkdCore/SonarOffload/SonarOffloadDiscoveryEngine.h"

namespace peerlink {

class SonarBrowser;
class SonarResolver;

/// Reaches the service instances whose SRV records a DNS-SD client wants, each over a datapath of its own. A question
/// stands until the client takes it back, and is answered as soon as the instance is found. Once the client has the
/// record, the datapath outlasts the question: the client is about to use it.
class SonarResolves {
 public:
  using PTR = DNSRecords::PTR;

  class Owner {
   public:
    /// Gives null if the client does not browse for the instance's service.
    virtual SonarBrowser* browserOf(const PTR& instance) const = 0;
    virtual bool isOwnHostName(const DNSRecords::CaselessName& hostname) const = 0;

   protected:
    ~Owner() = default;
  };

  /// The two ways to ask for an SRV record. The client may ask in both, for different programs.
  enum class Way { question, resolve };

  SonarResolves(const Owner& owner, SonarOffloadDiscoveryEngine& engine, const SonarClient& client)
      : owner_{owner}, engine_{engine}, client_{client} {}

  /// Gives the resolver that the instance had already, or null if a new one has been made or none can be.
  const SonarResolver* ask(const PTR& instance, Way way);
  /// Tells whether this has ended a datapath that was still to give the record.
  bool takeBack(const PTR& instance, Way way);
  /// A browse has found or lost a publish of the instance.
  void instanceChanged(const PTR& instance, const hopkit::WiFiMACAddress& machine);
  /// Gives the machine to which the instance's datapath leads, or null.
  const hopkit::WiFiMACAddress* machineOf(const PTR& instance) const;
  const SonarResolver* resolverOfHost(std::string_view hostname) const;

  bool empty() const { return resolvers_.empty(); }
  /// Ends all datapaths and takes their records back from the client.
  void withdrawAll();
  /// Ends all datapaths without an event for the client.
  void stopAll();
  void forgetQuestions();

 private:
  /// The engine holds the adapter weakly, so an entry keeps it alive beside the handle.
  struct Resolve {
    std::shared_ptr<SonarResolver> adapter;
    std::shared_ptr<const hopkit::WiFiAwareDiscoveryResult> discoveryResult;  ///< The datapath was made from it.
    std::shared_ptr<SonarOffloadDiscoveryEngine::Handle> handle;
    TimePoint createdAt = platform::now();

    bool leadsTo(const hopkit::WiFiAwareDiscoveryResult& publish) const;
  };
  using Table = std::map<PTR, Resolve>;

  const SonarResolver* resolve(const PTR& instance);
  void create(const PTR& instance, const std::shared_ptr<const hopkit::WiFiAwareDiscoveryResult>& result);
  void end(Table::iterator entry);
  void hasEnded(const PTR& instance, bool isLinkFull);
  void resolveLater(TimeInterval delay);
  bool makeRoom();

  const Owner& owner_;
  SonarOffloadDiscoveryEngine& engine_;
  const SonarClient& client_;
  std::map<PTR, std::set<Way>> questions_;  // The client waits for the SRV records of these instances.
  Table resolvers_;
  P2PTimer retryTimer_;
};

}  // namespace peerlink
