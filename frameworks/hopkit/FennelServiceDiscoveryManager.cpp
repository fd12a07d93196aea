#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"

#include "frameworks/hopkit/ResponderMsgport.h"

namespace hopkit {
namespace {

using RemotePolicy = FennelServiceDiscoveryManagerMsgport;
using PolicyDelegate = FennelServiceDiscoveryManagerMsgportDelegate;

class InvalidationRelay final : public PolicyDelegate {
 public:
  explicit InvalidationRelay(std::weak_ptr<const FennelServiceDiscoveryManager::Handlers> handlers)
      : handlers_{std::move(handlers)} {}

  void invalidatedActiveTrafficRegistration(const FennelTrafficRegistrationConfiguration& configuration) override {
    if (const auto handlers = handlers_.lock(); handlers && handlers->invalidated) handlers->invalidated(configuration);
  }

 private:
  const std::weak_ptr<const FennelServiceDiscoveryManager::Handlers> handlers_;
};

platform::ErrorObject errorObjectFor(const Error& error) {
  const auto* code = std::get_if<PeerlinkError>(&error.cause);
  return PeerlinkMsgportConnection::convertError(code != nullptr ? *code : PeerlinkError::invalidConnection);
}

ResultHandler<RemotePolicy::Outcome> completing(FennelServiceDiscoveryManager::Completion completion) {
  return [completion = std::move(completion)](const Result<RemotePolicy::Outcome>& outcome) {
    if (completion) completion(outcome ? *outcome : errorObjectFor(outcome.error()));
  };
}

}  // namespace

FennelServiceDiscoveryManager::FennelServiceDiscoveryManager(platform::SerialQueue queue, Handlers handlers)
    : handlers_{std::make_shared<const Handlers>(std::move(handlers))},
      responder_{
          PeerlinkMsgportResponderType::trafficPolicy, std::move(queue), handlers_->lost,
          platform::msgport::ExportedObject::as<PolicyDelegate>(std::make_shared<InvalidationRelay>(handlers_))} {}

void FennelServiceDiscoveryManager::setTrafficRegistration(Configuration configuration, Completion completion) {
  responder_.request<&RemotePolicy::trafficRegistration>(completing(std::move(completion)), std::move(configuration),
                                                         true);
}

void FennelServiceDiscoveryManager::clearTrafficRegistration(Configuration configuration, Completion completion) {
  responder_.request<&RemotePolicy::trafficRegistration>(completing(std::move(completion)), std::move(configuration),
                                                         false);
}

void FennelServiceDiscoveryManager::reserveTrafficRegistrations(Configuration configuration, Completion completion) {
  responder_.request<&RemotePolicy::reserveTrafficRegistrations>(completing(std::move(completion)),
                                                                 std::move(configuration), true);
}

void FennelServiceDiscoveryManager::unreserveTrafficRegistrations(Configuration configuration, Completion completion) {
  responder_.request<&RemotePolicy::reserveTrafficRegistrations>(completing(std::move(completion)),
                                                                 std::move(configuration), false);
}

void FennelServiceDiscoveryManager::suspendFennel(Completion completion) {
  responder_.request<&RemotePolicy::setFennelSuspendedState>(completing(std::move(completion)), true);
}

void FennelServiceDiscoveryManager::resumeFennel(Completion completion) {
  responder_.request<&RemotePolicy::setFennelSuspendedState>(completing(std::move(completion)), false);
}

}  // namespace hopkit
