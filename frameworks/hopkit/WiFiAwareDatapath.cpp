/*
 * Turns calls on a datapath object into calls to the daemon, and the daemon's calls back into the
 * client's handlers. The constructor starts one session, which receives the delegate calls and
 * through which the public methods reach the remote datapath. A failed start and a termination
 * both go to `end`, with the code or the reason as the error. After a move the old object's
 * session pointer is null, so its methods must not be called.
 */
#include "frameworks/hopkit/WiFiAwareDatapath.h"

#include "frameworks/hopkit/ClientSession.h"

namespace hopkit {
namespace {

using RemoteDatapath = WiFiAwareDatapathMsgport;
using DatapathDelegate = WiFiAwareDatapathMsgportDelegate;

class DatapathSession final : public ClientSession, public DatapathDelegate {
 public:
  // The base is initialized before the member, so it is given `ended` while `handlers` is still
  // whole; the move comes after.
  explicit DatapathSession(WiFiAwareDatapath::Handlers handlers)
      : ClientSession{handlers.ended}, handlers_{std::move(handlers)} {}

  void datapathStarted(std::uint8_t instanceID, const WiFiMACAddress& ownAddress,
                       std::uint32_t interfaceIndex) override {
    // Handlers go through `tell` because a client may leave one out, and calling an empty
    // `std::function` directly would throw.
    tell(handlers_.started, instanceID, ownAddress, interfaceIndex);
  }
  void datapathFailedToStart(PeerlinkError code) override { end({code}); }
  void datapathTerminated(WiFiAwareTerminationReason reason) override { end({reason}); }
  void datapathReceivedControlDataAddress(const WiFiMACAddress& address, const WiFiAwareDatapath::ServiceInfo& info,
                                          std::uint32_t interfaceIndex) override {
    tell(handlers_.receivedControlDataAddress, address, info, interfaceIndex);
  }
  void datapathConfirmed(const WiFiMACAddress& peer, const WiFiAwareDatapath::ServiceInfo& info) override {
    tell(handlers_.confirmed, peer, info);
  }
  void datapathUpdatedPeerRSSI(std::int32_t dBm) override { tell(handlers_.updatedPeerRSSI, dBm); }
  void datapathUpdatedInternetSharingPolicy(PeerlinkInternetSharingPolicy policy) override {
    tell(handlers_.updatedInternetSharingPolicy, policy);
  }

 private:
  const WiFiAwareDatapath::Handlers handlers_;
};

}  // namespace

WiFiAwareDatapath::WiFiAwareDatapath(WiFiAwareDatapathConfiguration configuration, const platform::SerialQueue& queue,
                                     Handlers handlers)
    : session_{ClientSession::start<&PeerlinkMsgportProtocol::createDatapath, DatapathDelegate>(
          std::make_shared<DatapathSession>(std::move(handlers)), PeerlinkEndpointType::nan, queue,
          std::move(configuration))} {}

void WiFiAwareDatapath::setWantsPeerRSSIUpdates(bool wantsUpdates, Completion completion) const {
  // The reply here is a bare code, so `request` takes a completion. `notify` serves the methods
  // that have no reply, and `query` those that answer with a code and a value.
  session_->request<&RemoteDatapath::setWantsPeerRSSIUpdates>(std::move(completion), wantsUpdates);
}

void WiFiAwareDatapath::reportIssue(const WiFiAwareDataSessionIssueReport& report) const {
  session_->notify<&RemoteDatapath::reportIssue>(report);
}

void WiFiAwareDatapath::updateLinkStatus(WiFiAwareDataSessionLinkStatus status) const {
  session_->notify<&RemoteDatapath::updateLinkStatus>(status);
}

void WiFiAwareDatapath::generateStatisticsReport(ResultHandler<WiFiAwareDataSessionStatisticsReport> handler) const {
  session_->query<&RemoteDatapath::generateStatisticsReport>(std::move(handler));
}

void WiFiAwareDatapath::generateCurrentNetworkRecord(ResultHandler<platform::Dictionary> handler) const {
  session_->query<&RemoteDatapath::generateCurrentNetworkRecord>(std::move(handler));
}

// The session pointer is kept, so the termination can still come in and reach `ended`.
void WiFiAwareDatapath::cancel() const { session_->cancel<&RemoteDatapath::cancel>(); }

}  // namespace hopkit
