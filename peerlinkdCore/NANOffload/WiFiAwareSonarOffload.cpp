#include "peerlinkdCore/NANOffload/WiFiAwareSonarOffload.h"

#include "PeerFabric/ClientBridging/ServiceClassification.h"
#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "peerlinkdCore/NANDatapath/NANDatapathInitiatorInstance.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANDiscovery/NANLastingService.h"
#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"
#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"

namespace peerlink {
namespace {

class SubscribeHandle final : public NANLastingService, public SonarOffloadDiscoveryEngine::Handle {
 public:
  using Delegate = NANSubscribe::Instance::Delegate;

  SubscribeHandle(NANDiscoveryEngine& engine, std::string serviceName, std::shared_ptr<Delegate> delegate)
      : engine_{engine}, serviceName_{std::move(serviceName)}, delegate_{std::move(delegate)} {}

  void stop() override { NANLastingService::stop(); }

 private:
  void request() override { keepRunning(engine_.createSubscribe(delegate_, {.serviceName = serviceName_})); }

  NANDiscoveryEngine& engine_;
  const std::string serviceName_;
  const std::shared_ptr<Delegate> delegate_;
};

class PublishHandle final : public NANLastingService, public SonarOffloadDiscoveryEngine::AdvertiseHandle {
 public:
  PublishHandle(NANDiscoveryEngine& engine, hopkit::WiFiAwarePublishConfiguration configuration)
      : engine_{engine}, configuration_{std::move(configuration)} {}

  void stop() override { NANLastingService::stop(); }
  void update(const DNSRecords::TXT& advertisementInfo) override {
    configuration_.serviceSpecificInfo->txtRecordData = advertisementInfo.userInfo;
    start();
  }

 private:
  void request() override {
    if (const auto publish = publish_.lock(); publish && publish->isActive()) return updateInfoOf(*publish);
    // The DNS-SD service has no event for what becomes of an advertise.
    const std::shared_ptr<NANPublish::Instance::Delegate> nobody;
    const auto publish = engine_.createPublish(nobody, configuration_);
    publish_ = publish;
    keepRunning(publish);
  }

  void updateInfoOf(NANPublish::Instance& publish) const {
    auto result = PeerlinkError::unavailable;  // There is no answer if the daemon is killed while the driver works.
    publish.updateServiceSpecificInfo(configuration_.serviceSpecificInfo, [&](const auto& answer) {
      if (const auto* code = std::get_if<PeerlinkError>(&answer)) result = *code;
    });
    if (result != PeerlinkError::success) throw WiFiError{result};
  }

  NANDiscoveryEngine& engine_;
  hopkit::WiFiAwarePublishConfiguration configuration_;
  std::weak_ptr<NANPublish::Instance> publish_;
};

class DatapathHandle final : public SonarOffloadDiscoveryEngine::Handle {
 public:
  using Datapath = NANDatapath::InitiatorInstance;

  DatapathHandle(const NANPeerTable& peers, std::weak_ptr<Datapath> datapath)
      : peers_{peers}, datapath_{std::move(datapath)} {}

  void stop() override {
    if (const auto datapath = datapath_.lock()) datapath->stop();
  }

  bool isOutdated() const override {
    const auto datapath = datapath_.lock();
    if (!datapath) return false;
    const auto& made = datapath->configuration();
    const auto* peer = peers_.find(made.responderManagementAddress);
    const auto* publish = peer ? peer->service(made.responderPublishID, made.serviceName.serviceID()) : nullptr;
    const auto publicKey = publish ? publish->infoMarker().publicKey() : std::nullopt;
    return publicKey && publicKey != made.responderPublicKey;
  }

 private:
  const NANPeerTable& peers_;
  const std::weak_ptr<Datapath> datapath_;
};

template <class Handle>
std::shared_ptr<Handle> started(std::shared_ptr<Handle> handle) {
  handle->start();
  return handle;
}

}  // namespace

auto WiFiAwareSonarOffload::createBrowse(const DNSRecords::Identifier& service,
                                         const std::shared_ptr<SubscriberDelegate>& delegate)
    -> std::shared_ptr<Handle> {
  return started(std::make_shared<SubscribeHandle>(engine_, service.description(), delegate));
}

auto WiFiAwareSonarOffload::createAdvertise(const DNSRecords::PTR& service, const DNSRecords::TXT& advertisementInfo,
                                            const DNSRecords::SRV& datapathInfo) -> std::shared_ptr<AdvertiseHandle> {
  hopkit::WiFiAwarePublishConfiguration request{.serviceName = service.identifier.description()};
  request.serviceSpecificInfo = hopkit::WiFiAwarePublishServiceSpecificInfo{
      .instanceName = service.instanceName.text, .txtRecordData = advertisementInfo.userInfo};
  request.datapathConfiguration = hopkit::WiFiAwarePublishDatapathConfiguration{
      .serviceType = datapathServiceType(service.identifier),
      .serviceSpecificInfo = {{.protocolType = clientProtocolType(datapathInfo.name.identifier.protocolType),
                               .servicePort = datapathInfo.portNumber,
                               .hostname = datapathInfo.hostname}}};
  return started(std::make_shared<PublishHandle>(engine_, std::move(request)));
}

auto WiFiAwareSonarOffload::createDatapath(const DNSRecords::PTR& service,
                                           const hopkit::WiFiAwareDiscoveryResult& result,
                                           const std::shared_ptr<DatapathDelegate>& delegate)
    -> std::shared_ptr<Handle> {
  const hopkit::WiFiAwareDatapathConfiguration request{.discoveryResult = result,
                                                       .serviceType = datapathServiceType(service.identifier)};
  return std::make_shared<DatapathHandle>(engine_.discoveryInterface().peers(),
                                          engine_.createDatapath(delegate, request, userID_));
}

}  // namespace peerlink
