/*
 * Reports the scripted phones and answers requests for their hotspots. Browsing begins with a
 * timer, whose task sets up the file watch and makes the first report; later file changes lead
 * back to reportChanges. The browsing methods share reported_ without a lock and so belong on the
 * session's queue, while enableRemoteHotspot uses no state that changes.
 */
#include "frameworks/nearby/RemoteHotspotSession.h"

#include "frameworks/nearby/Script.h"
#include "platform/errors/ErrorNumber.h"

namespace nearby {
namespace {

constexpr std::chrono::milliseconds discoveryTime{100};
constexpr std::chrono::milliseconds enablingTime{500};

platform::ErrorObject sharingError(std::int32_t number) {
  return {.domain = "morvanesys.nearby", .code = number, .description = platform::errorText(number)};
}

}  // namespace

RemoteHotspotSession::RemoteHotspotSession(platform::SerialQueue queue, DevicesHandler updatedFoundDevices)
    : queue_{std::move(queue)}, updatedFoundDevices_{std::move(updatedFoundDevices)} {}

void RemoteHotspotSession::startBrowsing() {
  stopBrowsing();
  firstReport_ = platform::Timer{discoveryTime, queue_, [this] {
                                   // The watch comes before the first read, so a change between
                                   // the two is not missed.
                                   scriptWatch_ = Script::watch(queue_, [this] { reportChanges(); });
                                   reportChanges();
                                 }};
}

void RemoteHotspotSession::stopBrowsing() {
  firstReport_ = {};
  scriptWatch_ = nullptr;
  // An unset list differs even from an empty one, so the next browsing makes its first report with
  // no phones near.
  reported_.reset();
}

void RemoteHotspotSession::enableRemoteHotspot(const std::string& deviceIdentifier,
                                               std::function<void(EnableResult)> completion) const {
  // This answer stands if no phone has the identifier.
  EnableResult result{sharingError(platform::errors::hostUnreachable), std::nullopt};
  for (const auto& phone : Script::read().phones) {
    if (phone.device.deviceIdentifier != deviceIdentifier) continue;
    if (phone.isSilent) return;
    result = {phone.hotspot ? std::nullopt : wavekit::Outcome{sharingError(platform::errors::connectionRefused)},
              phone.hotspot};
    break;
  }
  // The task owns the completion and the result and does not refer to the session, which may be
  // gone by then.
  platform::Timer::scheduleOneShot(enablingTime, queue_, std::bind_front(std::move(completion), std::move(result)));
}

void RemoteHotspotSession::reportChanges() {
  std::vector<wavekit::RdTetherDevice> devices;
  for (auto& phone : Script::read().phones) devices.push_back(std::move(phone.device));
  // Stores the new list and compares the old one with it in one step.
  if (std::exchange(reported_, devices) == devices) return;
  // The handler may destroy the session, and with it the member.
  const auto handler = updatedFoundDevices_;
  handler(std::move(devices));
}

}  // namespace nearby
