#include "peerlinkdCore/NANOffload/WiFiAwareSonarOffload.h"

#include "PeerFabric/ClientBridging/ServiceClassification.h"
#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "peerlinkdCore/NANDatapath/NANDatapathInitiatorInstance.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"
#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"

namespace peerlink {
namespace {

/// A handle holds the instance and not its ID, which the engine gives to another service once the instance has ended.
class InstanceHandle : public virtual SonarOffloadDiscoveryEngine::Handle {
 public:
  explicit InstanceHandle(std::weak_ptr<NANServiceInstance> instance) : instance_{std::move(instance)} {}

  void stop() override {
    if (const auto instance = instance_.lock()) instance->stop();
  }

 private:
  const std::weak_ptr<NANServiceInstance> instance_;
};

class PublishHandle final : public InstanceHandle, public SonarOffloadDiscoveryEngine::AdvertiseHandle {
 public:
  explicit PublishHandle(const std::shared_ptr<NANPublish::Instance>& publish)
      : InstanceHandle{publish}, publish_{publish} {}

  void update(const DNSRecords::TXT& advertisementInfo) override {
    const auto publish = publish_.lock();
    if (!publish) return;
    const auto& name = publish->configuration().serviceSpecificInfo().instanceName;
    publish->updateServiceSpecificInfo({{.instanceName = name, .txtRecordData = advertisementInfo.userInfo}}, {});
  }

 private:
  const std::weak_ptr<NANPublish::Instance> publish_;
};

}  // namespace

auto WiFiAwareSonarOffload::createBrowse(const DNSRecords::Identifier& service,
                                         const std::shared_ptr<SubscriberDelegate>& delegate)
    -> std::shared_ptr<Handle> {
  return std::make_shared<InstanceHandle>(engine_.createSubscribe(delegate, {.serviceName = service.description()}));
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
  // The DNS-SD service has no event for what becomes of an advertise.
  const std::shared_ptr<NANPublish::Instance::Delegate> nobody;
  return std::make_shared<PublishHandle>(engine_.createPublish(nobody, request));
}

auto WiFiAwareSonarOffload::createDatapath(const DNSRecords::PTR& service,
                                           const hopkit::WiFiAwareDiscoveryResult& result,
                                           const std::shared_ptr<DatapathDelegate>& delegate)
    -> std::shared_ptr<Handle> {
  return std::make_shared<InstanceHandle>(engine_.createDatapath(
      delegate, {.discoveryResult = result, .serviceType = datapathServiceType(service.identifier)}));
}

}  // namespace peerlink
