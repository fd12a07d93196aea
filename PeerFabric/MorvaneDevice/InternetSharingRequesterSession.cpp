#include "PeerFabric/MorvaneDevice/InternetSharingRequesterSession.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/MorvaneDevice/NetworkServices.h"

namespace peerlink {
namespace {

constexpr int mostRetries = 5;
constexpr TimeInterval pathTimeout = 15s;

/// Indexed by `State`.
constexpr std::string_view requesterStateTexts[] = {"Configuring", "Unsatisfied Requester", "Satisfied Requester",
                                                    "DHCP Failed", "Terminated"};

}  // namespace

void InternetSharingRequesterSession::start() {
  if (state_ != State::configuring) {
    return sharingLogger.logError("Unable to start internet sharing requester because in {}",
                                  requesterStateTexts[rawValue(state_)]);
  }
  if (const auto failure = startDHCP()) return setState(State::dhcpFailed, *failure);
  setState(State::unsatisfied);
  pathTimer_ = {pathTimeout, nanMain(), weakly(weak_from_this(), &InternetSharingRequesterSession::pathTimedOut)};
  monitor_->startMonitoring(interfaceName_,
                            weakly(weak_from_this(), &InternetSharingRequesterSession::pathStatusChanged));
}

void InternetSharingRequesterSession::stop() {
  if (state_ != State::unsatisfied && state_ != State::satisfied) return;
  monitor_->stopMonitoring();
  sharingLogger.log("Restarting infrastructure WiFi connectivity");
  stopDHCP();
  setState(State::terminated);
}

std::optional<std::string> InternetSharingRequesterSession::startDHCP() const {
  auto failure = configureInterfaceNetworkService(interfaceName_, true);
  for (int retry = 1; failure && retry <= mostRetries; ++retry) {
    sharingLogger.logError("Failed to start DHCP on {}, retry {}", interfaceName_, retry);
    failure = configureInterfaceNetworkService(interfaceName_, true);
  }
  return failure;
}

/// A failure is ignored, because the session ends in any case.
void InternetSharingRequesterSession::stopDHCP() const {
  std::ignore = configureInterfaceNetworkService(interfaceName_, false);
}

void InternetSharingRequesterSession::pathStatusChanged(bool isSatisfied) {
  if (isSatisfied && state_ == State::unsatisfied) {
    setState(State::satisfied);
    sharingLogger.log("Triggering infrastructure WiFi disconnect");
  } else if (!isSatisfied && state_ == State::satisfied) {
    stop();
    setState(State::dhcpFailed, "network path unsatisfied");
  }
}

void InternetSharingRequesterSession::pathTimedOut() {
  if (state_ == State::unsatisfied) setState(State::dhcpFailed, "Timed out waiting for network path to satisfy");
}

void InternetSharingRequesterSession::setState(State state, const std::string& error) {
  sharingLogger.log("Requester state changed: {} -> {}", requesterStateTexts[rawValue(state_)],
                    requesterStateTexts[rawValue(state)]);
  state_ = state;
  if (state == State::dhcpFailed) {
    sharingLogger.logError("Requester DHCP failed on {} because {}", interfaceName_, error);
    stopDHCP();
  }
  stateUpdatedHandler_(state);
}

}  // namespace peerlink
