#include "peerlinkdCore/SonarOffload/SonarAdvertiser.h"

namespace peerlink {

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
    return handle_->update(txtInfo);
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

/// No TXT record waits beside a running advertise, so this never starts a second one.
void SonarAdvertiser::startIfComplete() {
  if (!waiting_.service || !waiting_.txtInfo || !waiting_.srvInfo) return;
  handle_ = engine_.createAdvertise(*waiting_.service, *waiting_.txtInfo, *waiting_.srvInfo);
  running_ = std::exchange(waiting_, {});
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
