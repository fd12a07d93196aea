#include "peerlinkdCore/SonarOffload/SonarAdvertiser.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {
namespace {

/// A full link is asked again after this long.
constexpr TimeInterval roomRetryDelay = 10s;

/// Tells whether the link may take the same request once something else has ended.
bool isOutOfRoom(const WiFiError& error) { return error.is(Morvane80211Status{platform::errors::noSpace}); }

}  // namespace

void SonarAdvertiser::add(const DNSRecords::PTR& service) {
  waiting_.service = service;
  startIfComplete();
}

void SonarAdvertiser::add(const DNSRecords::SRV& srvInfo) {
  waiting_.srvInfo = srvInfo;
  startIfComplete();
}

void SonarAdvertiser::add(const DNSRecords::TXT& txtInfo) {
  if (isRunning()) {
    running_.txtInfo = txtInfo;
    return updateText();
  }
  waiting_.txtInfo = txtInfo;
  startIfComplete();
}

void SonarAdvertiser::remove(const DNSRecords::PTR& service) {
  isRunning() ? remove(&Records::service, service) : removeAll();
}

void SonarAdvertiser::removeAll() {
  waiting_ = running_ = {};
  if (const auto handle = std::exchange(handle_, nullptr)) handle->stop();
}

void SonarAdvertiser::updateText() {
  retryTimer_ = {};
  try {
    handle_->update(*running_.txtInfo);
  } catch (const WiFiError& error) {
    if (isOutOfRoom(error)) retryLater();
  }
}

/// No TXT record waits beside a running advertise, so this never starts a second one.
void SonarAdvertiser::startIfComplete() {
  if (!waiting_.service || !waiting_.txtInfo || !waiting_.srvInfo) return;
  retryTimer_ = {};
  try {
    handle_ = engine_.createAdvertise(*waiting_.service, *waiting_.txtInfo, *waiting_.srvInfo);
    handle_->refusedHandler = [this] { wasRefused(); };
    running_ = std::exchange(waiting_, {});
  } catch (const WiFiError& error) {
    // The engine has logged the cause, and the client is never told of it.
    isOutOfRoom(error) ? retryLater() : removeAll();
  }
}

void SonarAdvertiser::wasRefused() {
  handle_.reset();
  takeBackRecords();
  retryLater();
}

void SonarAdvertiser::takeBackRecords() {
  auto remaining = std::exchange(running_, {});
  if (!waiting_.service) waiting_.service = std::move(remaining.service);
  if (!waiting_.srvInfo) waiting_.srvInfo = std::move(remaining.srvInfo);
  waiting_.txtInfo = std::move(remaining.txtInfo);
}

void SonarAdvertiser::retryLater() {
  retryTimer_ = {roomRetryDelay, currentMainQueue(), [this] { isRunning() ? updateText() : startIfComplete(); }};
}

void SonarAdvertiser::restartWithWaitingRecords() {
  std::exchange(handle_, nullptr)->stop();
  takeBackRecords();
  startIfComplete();
}

}  // namespace peerlink
