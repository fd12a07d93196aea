/*
 * Translates DNS-SD records into NAN configurations and wraps each resulting service in a handle,
 * through which the caller stops it, updates it or asks whether it is outdated. Browses and
 * advertises go through a NANLastingService, which is given a lambda that makes the request and
 * can be run again when the service has to be renewed. A datapath is requested just once, and its
 * handle merely observes it. The lambdas and handles refer to the engine or its peer table without
 * owning them, so both must outlive them.
 */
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

// The handle owns the lasting service, which starts during construction, so a caller has nothing
// to start.
class SubscribeHandle final : public SonarOffloadDiscoveryEngine::Handle {
 public:
  explicit SubscribeHandle(NANLastingService::Request request)
      : subscribe_{std::make_shared<NANLastingService>(std::move(request))} {
    subscribe_->start();
  }

  void stop() override { subscribe_->stop(); }

 private:
  const std::shared_ptr<NANLastingService> subscribe_;
};

class PublishHandle final : public SonarOffloadDiscoveryEngine::AdvertiseHandle {
 public:
  // The members are initialised before this body runs, so the request that start leads to finds
  // the configuration complete.
  PublishHandle(NANDiscoveryEngine& engine, hopkit::WiFiAwarePublishConfiguration configuration, std::uint32_t userID)
      : engine_{engine}, configuration_{std::move(configuration)}, userID_{userID} {
    service_->start();
  }

  void stop() override { service_->stop(); }
  // The new record is stored before the service is started again, so it reaches the air either
  // way: request amends a publish that is active and otherwise creates one from the stored
  // configuration. The configuration must already have service info, which createAdvertise fills
  // in.
  void update(const DNSRecords::TXT& advertisementInfo) override {
    configuration_.serviceSpecificInfo->txtRecordData = advertisementInfo.userInfo;
    service_->start();
  }

 private:
  std::shared_ptr<NANPublish::Instance> request() {
    // The pointer is weak, so a publish that the engine has dropped is not kept alive here. One
    // that still exists but is no longer active is replaced as well.
    if (const auto publish = publish_.lock(); publish && publish->isActive()) {
      updateInfoOf(*publish);
      return publish;
    }
    // The DNS-SD service has no event for what becomes of an advertise.
    const std::shared_ptr<NANPublish::Instance::Delegate> nobody;
    const auto publish = engine_.createPublish(nobody, configuration_, userID_);
    publish_ = publish;
    return publish;
  }

  void updateInfoOf(NANPublish::Instance& publish) const {
    auto result = PeerlinkError::unavailable;  // There is no answer if the daemon is killed while the driver works.
    // The handler writes to a local variable that is read right after the call, so the answer has
    // to arrive before the call returns. Any outcome but success becomes an exception for the
    // service that asked for the publish.
    publish.updateServiceSpecificInfo(configuration_.serviceSpecificInfo, [&](const auto& answer) {
      if (const auto* code = std::get_if<PeerlinkError>(&answer)) result = *code;
    });
    if (result != PeerlinkError::success) throw WiFiError{result};
  }

  NANDiscoveryEngine& engine_;
  hopkit::WiFiAwarePublishConfiguration configuration_;
  const std::uint32_t userID_;
  std::weak_ptr<NANPublish::Instance> publish_;
  // The lambda uses the engine, the configuration and the weak publish through this, so the member
  // comes after them and the handle must not move.
  const std::shared_ptr<NANLastingService> service_ = std::make_shared<NANLastingService>([this] { return request(); });
};

// The handle holds the datapath weakly. Destroying the handle does not stop the datapath, and stop
// does nothing once the datapath is gone.
class DatapathHandle final : public SonarOffloadDiscoveryEngine::Handle {
 public:
  using Datapath = NANDatapath::InitiatorInstance;

  DatapathHandle(const NANPeerTable& peers, std::weak_ptr<Datapath> datapath)
      : peers_{peers}, datapath_{std::move(datapath)} {}

  void stop() override {
    if (const auto datapath = datapath_.lock()) datapath->stop();
  }

  // Compares the public key with which the datapath was made to the one the peer announces now. If
  // it was made with key A and the peer's service now shows key B, the datapath is outdated. If
  // the datapath, the peer, its service or the announced key is missing, there is nothing to
  // compare and the answer is false.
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

}  // namespace

auto WiFiAwareSonarOffload::createBrowse(const DNSRecords::Identifier& service,
                                         const std::shared_ptr<SubscriberDelegate>& delegate)
    -> std::shared_ptr<Handle> {
  // The user ID is copied instead of captured through this, so the request does not depend on the
  // offload object. The delegate is held strongly for as long as the lambda exists.
  return std::make_shared<SubscribeHandle>(
      [&engine = engine_, name = service.description(), delegate, userID = userID_] {
        return engine.createSubscribe(delegate, {.serviceName = name}, userID);
      });
}

auto WiFiAwareSonarOffload::createAdvertise(const DNSRecords::PTR& service, const DNSRecords::TXT& advertisementInfo,
                                            const DNSRecords::SRV& datapathInfo) -> std::shared_ptr<AdvertiseHandle> {
  hopkit::WiFiAwarePublishConfiguration request{.serviceName = service.identifier.description()};
  request.serviceSpecificInfo = hopkit::WiFiAwarePublishServiceSpecificInfo{
      .instanceName = service.instanceName.text, .txtRecordData = advertisementInfo.userInfo};
  // Protocol, port and host name come from the SRV record, whereas the network agent's publishes
  // are fixed to TCP and carry no host name.
  request.datapathConfiguration = hopkit::WiFiAwarePublishDatapathConfiguration{
      .serviceType = datapathServiceType(service.identifier),
      .serviceSpecificInfo = {{.protocolType = clientProtocolType(datapathInfo.name.identifier.protocolType),
                               .servicePort = datapathInfo.portNumber,
                               .hostname = datapathInfo.hostname}}};
  return std::make_shared<PublishHandle>(engine_, std::move(request), userID_);
}

auto WiFiAwareSonarOffload::createDatapath(const DNSRecords::PTR& service,
                                           const hopkit::WiFiAwareDiscoveryResult& result,
                                           const std::shared_ptr<DatapathDelegate>& delegate)
    -> std::shared_ptr<Handle> {
  // The service type is derived from the identifier just as in createAdvertise, so both ends of a
  // datapath arrive at the same one.
  const hopkit::WiFiAwareDatapathConfiguration request{.discoveryResult = result,
                                                       .serviceType = datapathServiceType(service.identifier)};
  // A delegate inside the daemon is first called before the new service is handed back, so it can
  // hear of the datapath before the caller has this handle.
  return std::make_shared<DatapathHandle>(engine_.discoveryInterface().peers(),
                                          engine_.createDatapath(delegate, request, userID_));
}

}  // namespace peerlink
