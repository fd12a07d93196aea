#include "peerlinkdCore/SonarOffload/SonarAdvertiser.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {
namespace {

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

void SonarAdvertiser::retry() {
  if (needsRoom()) isRunning() ? updateText() : startIfComplete();
}

void SonarAdvertiser::updateText() {
  isTextRefused_ = false;
  try {
    handle_->update(*running_.txtInfo);
  } catch (const WiFiError& error) {
    isTextRefused_ = isOutOfRoom(error);
  }
}

/// No TXT record waits beside a running advertise, so this never starts a second one.
void SonarAdvertiser::startIfComplete() {
  if (!isComplete()) return;
  try {
    handle_ = engine_.createAdvertise(*waiting_.service, *waiting_.txtInfo, *waiting_.srvInfo);
    running_ = std::exchange(waiting_, {});
    isTextRefused_ = false;
  } catch (const WiFiError& error) {
    if (!isOutOfRoom(error)) waiting_ = {};  // The engine has logged the cause, and the client is never told of it.
  }
}

void SonarAdvertiser::restartWithWaitingRecords() {
  std::exchange(handle_, nullptr)->stop();
  auto remaining = std::exchange(running_, {});
  if (!waiting_.service) waiting_.service = std::move(remaining.service);
  if (!waiting_.srvInfo) waiting_.srvInfo = std::move(remaining.srvInfo);
  waiting_.txtInfo = std::move(remaining.txtInfo);
  startIfComplete();
}

}  // namespace peerlink
