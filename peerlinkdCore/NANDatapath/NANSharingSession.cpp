/*
 * Runs a sharing session as provider or requester through the driver. Each start makes a new
 * `Attempt`, which the handlers hold weakly, so dropping it in `stop` silences them, even those
 * already queued. The attempt also remembers whether it was refused, and `stop` then leaves the
 * driver and the settings alone.
 */
#include "peerlinkdCore/NANDatapath/NANSharingSession.h"

#include "PeerFabric/Driver/InternetSharingDriver.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "peerlinkdCore/NANLink/NANLink.h"

namespace peerlink {

template <class Work>
auto NANSharingSession::deferring(Work work) const {
  return [attempt = std::weak_ptr{attempt_}, work](const auto&... arguments) {
    nanMain().async([attempt, work, arguments...] {
      // The check belongs in the task, because `stop` may run between the driver's call and this
      // moment.
      if (!attempt.expired()) work(arguments...);
    });
  };
}

void NANSharingSession::startProviding(const std::string& upstreamInterface, FailureHandler onFailure) {
  const auto beginStatistics = [this](const NANInternetSharingStatistics::Provider& provider) {
    link_.internetSharingStatistics = NANInternetSharingStatistics{.provider = provider};
  };
  start(InternetSharingActivity::Role::provider, std::move(onFailure), [&](auto& driver, auto failed) {
    driver.startProvidingInternetSharing(upstreamInterface, sharingInterfaceName(), failed, deferring(beginStatistics));
  });
}

void NANSharingSession::startRequesting(FailureHandler onFailure, std::function<void()> onSatisfied) {
  start(InternetSharingActivity::Role::requester, std::move(onFailure), [&](auto& driver, auto failed) {
    driver.startRequestingInternetSharing(sharingInterfaceName(), failed, deferring(onSatisfied));
  });
}

void NANSharingSession::start(InternetSharingActivity::Role role, FailureHandler onFailure,
                              const Start& startAtDriver) {
  auto* driver = sharingDriver();
  // Must precede the calls of `deferring`, which bind their handlers to the attempt that is
  // current at that time.
  attempt_ = std::make_shared<Attempt>(Attempt{.role = role, .isRefused = driver == nullptr});
  const auto fail = deferring([this, onFailure](const WiFiError& error) {
    // Stopping first means that `isStarted` is already false when the handler runs.
    stop();
    onFailure(error);
  });
  if (driver == nullptr) return fail(WiFiError{PeerlinkError::unavailable});
  // This wrapper marks a refusal at once and defers only the rest. The check after the start
  // therefore sees it, and power save stays unrestricted.
  startAtDriver(*driver, weakly(std::weak_ptr{attempt_}, [fail](Attempt& attempt, const WiFiError& error) {
    // The driver gives this status, during the start, when another session is current.
    if (error.is(Morvane80211Status::insufficientMemory)) attempt.isRefused = true;
    fail(error);
  }));
  if (!attempt_->isRefused) link_.settings().powerSaveRestriction.set(true);
}

void NANSharingSession::stop() {
  // Taking the attempt out first makes a second `stop` do nothing.
  const auto attempt = std::exchange(attempt_, nullptr);
  if (!attempt || attempt->isRefused) return;
  if (attempt->role == InternetSharingActivity::Role::provider) {
    // The driver cannot be null here, because a start without one is marked as refused.
    sharingDriver()->stopProvidingInternetSharing();
  } else {
    sharingDriver()->stopRequestingInternetSharing();
  }
  link_.settings().powerSaveRestriction.set(false);
  link_.internetSharingStatistics.reset();
  link_.settings().infraRelayStatus.set({.role = attempt->role, .status = false});
}

const std::string& NANSharingSession::sharingInterfaceName() const {
  return link_.secondaryInterfaces().ndi(NDIKind::sharing).interfaceName;
}

InternetSharingDriver* NANSharingSession::sharingDriver() const {
  // Gives null when the driver does not support internet sharing.
  return dynamic_cast<InternetSharingDriver*>(&link_.driver());
}

}  // namespace peerlink
