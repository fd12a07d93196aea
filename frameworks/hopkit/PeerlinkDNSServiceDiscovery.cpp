#include "frameworks/hopkit/PeerlinkDNSServiceDiscovery.h"

#include "frameworks/hopkit/ClientSession.h"
#include "frameworks/hopkit/PeerlinkDNSServiceDiscoveryMsgport.h"

namespace hopkit {
namespace {

using RemoteOffload = PeerlinkDNSServiceDiscoveryMsgport;
using OffloadDelegate = PeerlinkDNSServiceDiscoveryMsgportDelegate;

class OffloadSession final : public ClientSession, public OffloadDelegate {
 public:
  explicit OffloadSession(PeerlinkDNSServiceDiscovery::Handlers handlers)
      : ClientSession{handlers.ended}, handlers_{std::move(handlers)} {}

  void handleEvent(DNSServiceDiscoveryEventType type, const platform::ByteString& key,
                   const std::optional<platform::ByteString>& value) override {
    tell(handlers_.event, PeerlinkDNSServiceDiscovery::Event{type, key, value});
  }

 private:
  const PeerlinkDNSServiceDiscovery::Handlers handlers_;
};

}  // namespace

PeerlinkDNSServiceDiscovery::PeerlinkDNSServiceDiscovery(Link link, const platform::SerialQueue& queue,
                                                         Handlers handlers)
    : session_{ClientSession::start<&PeerlinkMsgportProtocol::createMsgportResponder, OffloadDelegate>(
          std::make_shared<OffloadSession>(std::move(handlers)),
          link == Link::fennel ? PeerlinkEndpointType::fennel : PeerlinkEndpointType::nan, queue,
          link == Link::fennel ? PeerlinkMsgportResponderType::fennelSonarOffload
                               : PeerlinkMsgportResponderType::wiFiAwareSonarOffload)} {}

void PeerlinkDNSServiceDiscovery::start(FennelServiceDiscoveryConfiguration configuration,
                                        Completion completion) const {
  session_->request<&RemoteOffload::startServiceDiscovery>(std::move(completion), std::move(configuration));
}

void PeerlinkDNSServiceDiscovery::stop(FennelServiceDiscoveryConfiguration configuration, Completion completion) const {
  session_->request<&RemoteOffload::stopServiceDiscovery>(std::move(completion), std::move(configuration));
}

}  // namespace hopkit
