#pragma once

#include <map>

#include "peerlinkdCore/NANDatapath/NANDatapathResponderInstance.h"
#include "peerlinkdCore/NANDatapath/NANSharingSession.h"

namespace peerlink::NANPublish {

class Instance;

/// A client of a publish that provides internet implements this too if a provider policy stands behind it. The policy
/// then names the key of each requester.
struct InternetProviderClient {
  virtual ~InternetProviderClient() = default;
  virtual const InternetSharingAutomaticProviderPolicy& providerPolicy() const = 0;
};

/// The datapath half of a publish. It decides whether a request is accepted and with which key, and keeps the
/// responders. To the client, a responder is a data session. A publish that provides internet shares it for as long as
/// it has responders.
class DataSessions {
 public:
  DataSessions(Instance& publish, NANDatapathTable& datapaths);
  DataSessions(const DataSessions&) = delete;

  void handle(const NANDataRequestReceivedEvent& request);
  /// Tells whether the request repeats the one for which a responder of this publish was made.
  bool isRepetition(const NANDataRequestReceivedEvent& request) const;
  void stopAll();
  void remove(const NANPeerServiceIdentifier& responder);
  /// The publish has ended. Datapaths that have not been stopped run on without it.
  void forgetAll();
  /// Walk this copy: a responder may end while it is called.
  std::vector<std::shared_ptr<NANDatapath::ResponderInstance>> responders() const;

  /// Gives null for an unknown handle.
  std::shared_ptr<NANDatapath::ResponderInstance> find(const hopkit::WiFiAwarePublisherDataSessionHandle& handle) const;

 private:
  struct Verdict {
    NANDatapath::Status status;
    std::optional<NANDatapath::SecurityConfiguration> security;
  };

  Verdict judge(const WiFiAddress& initiator, const NANAttribute::Datapath& attribute) const;
  std::shared_ptr<NANDatapath::ResponderInstance> createDatapathResponder(NANDatapath::ResponseConfiguration answer);

  void startProvidingInternet();
  void stopProvidingInternet();

  Instance& publish_;
  NANDatapathTable& datapaths_;
  std::map<NANPeerServiceIdentifier, std::shared_ptr<NANDatapath::ResponderInstance>> datapathResponders_;
  NANSharingSession sharingSession_;
};

}  // namespace peerlink::NANPublish
