#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"

#include "frameworks/hopkit/ResponderMsgport.h"

namespace hopkit {
namespace {

using RemoteDiscovery = FennelServiceDiscoveryManagerMsgport;

platform::ErrorObject errorObjectFor(const Error& error) {
  const auto* code = std::get_if<PeerlinkError>(&error.cause);
  return PeerlinkMsgportConnection::convertError(code != nullptr ? *code : PeerlinkError::invalidConnection);
}

ResultHandler<RemoteDiscovery::Outcome> completing(FennelServiceDiscoveryManager::Handler handler) {
  return [handler = std::move(handler)](const Result<RemoteDiscovery::Outcome>& outcome) {
    if (handler) handler(outcome ? *outcome : errorObjectFor(outcome.error()));
  };
}

}  // namespace

void FennelServiceDiscoveryManager::setTrafficRegistration(FennelTrafficRegistrationConfiguration configuration,
                                                           Handler handler) {
  responder_.request<&RemoteDiscovery::trafficRegistration>(completing(std::move(handler)), std::move(configuration),
                                                            true);
}

void FennelServiceDiscoveryManager::clearTrafficRegistration(FennelTrafficRegistrationConfiguration configuration,
                                                             Handler handler) {
  responder_.request<&RemoteDiscovery::trafficRegistration>(completing(std::move(handler)), std::move(configuration),
                                                            false);
}

}  // namespace hopkit
