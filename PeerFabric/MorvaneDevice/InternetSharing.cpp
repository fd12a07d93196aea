#include "PeerFabric/MorvaneDevice/InternetSharing.h"

#include "PeerFabric/MorvaneDevice/InfrastructureLink.h"
#include "PeerFabric/MorvaneDevice/InternetSharingProviderSession.h"
#include "PeerFabric/MorvaneDevice/InternetSharingRequesterSession.h"

namespace peerlink {
namespace {

using Provider = InternetSharingProviderSession;
using Requester = InternetSharingRequesterSession;

void restoreInfrastructure(InfrastructureLink& infrastructure) {
  try {
    infrastructure.enableInfrastructure(InfrastructureDisableReason::infrastructureRelayEnabled);
  } catch (const WiFiError&) {
    // The infrastructure connection had not been disabled.
  }
}

}  // namespace

std::shared_ptr<InternetSharing> InternetSharing::make(const std::shared_ptr<InfrastructureLink>& infrastructure) {
  auto sharing = std::make_shared<InternetSharing>(infrastructure);
  infrastructure->setNetworkObserver([weak = std::weak_ptr{sharing}](const std::optional<WiFiNetwork>& network) {
    nanMain().async(std::bind_front(weakly(weak, &InternetSharing::networkChanged), network));
  });
  return sharing;
}

// A handler may stop the session that calls it, so every call into a session goes through a local `shared_ptr`.

void InternetSharing::startProvidingInternetSharing(const std::string& upstreamInterface,
                                                    const std::string& sharingInterface, FailureHandler onFailure,
                                                    StartedHandler onStarted) {
  if (provider_ || requester_) return onFailure(WiFiError{Morvane80211Status::insufficientMemory});
  const auto onChange = [=](const Provider& session) {
    if (session.state() == Provider::State::providing) {
      onStarted(session.statistics());
    } else if (session.state() == Provider::State::bridgingFailed) {
      onFailure(WiFiError{Morvane80211Status::genericError});
    }
  };
  const bool isBridged = upstreamInterface == infrastructure_->interfaceName();
  const auto session = provider_ = std::make_shared<Provider>(upstreamInterface, sharingInterface, isBridged,
                                                              infrastructure_->currentNetwork(), onChange);
  session->start();
}

void InternetSharing::startRequestingInternetSharing(const std::string& sharingInterface, FailureHandler onFailure,
                                                     std::function<void()> onSatisfied) {
  if (provider_ || requester_) return onFailure(WiFiError{Morvane80211Status::insufficientMemory});
  const auto onChange = [=, infrastructure = infrastructure_](Requester::State state) {
    if (state == Requester::State::satisfied) {
      infrastructure->disableInfrastructure(InfrastructureDisableReason::infrastructureRelayEnabled);
      onSatisfied();
    } else if (state == Requester::State::dhcpFailed) {
      onFailure(WiFiError{Morvane80211Status::genericError});
    } else if (state == Requester::State::terminated) {
      restoreInfrastructure(*infrastructure);
    }
  };
  const auto session = requester_ = std::make_shared<Requester>(sharingInterface, onChange);
  session->start();
}

void InternetSharing::stopProvidingInternetSharing() {
  if (const auto session = std::exchange(provider_, nullptr)) session->stop();
  if (const auto session = std::exchange(requester_, nullptr)) session->stop();
}

void InternetSharing::stopRequestingInternetSharing() {
  if (const auto session = std::exchange(provider_, nullptr)) session->abandon();
  if (const auto session = std::exchange(requester_, nullptr)) session->stop();
}

void InternetSharing::networkChanged(const std::optional<WiFiNetwork>& network) const {
  if (const auto session = provider_) session->networkChanged(network);
}

}  // namespace peerlink
