#include "frameworks/nearby/PasswordSharingService.h"

#include "frameworks/nearby/Script.h"

namespace nearby {
namespace {

/// The time that the other device's owner takes to agree.
constexpr std::chrono::seconds consentTime{1};

}  // namespace

bool PasswordSharingService::isAvailable() { return Script::read().isPasswordSharingAvailable; }

PasswordSharingService::PasswordSharingService(std::string networkName, const platform::SerialQueue& queue,
                                               Handler receivedNetworkInfo)
    : networkName_{std::move(networkName)},
      receivedNetworkInfo_{std::move(receivedNetworkInfo)},
      firstAnswer_{consentTime, queue, [this, queue] {
                     scriptWatch_ = Script::watch(queue, [this] { deliverNewPassword(); });
                     deliverNewPassword();
                   }} {}

void PasswordSharingService::deliverNewPassword() {
  const auto script = Script::read();
  const auto shared = std::ranges::find(script.sharedPasswords, networkName_, &SharedNetworkInfo::networkName);
  if (!script.isPasswordSharingAvailable || shared == script.sharedPasswords.end()) return;
  if (std::exchange(delivered_, shared->password) == shared->password) return;
  // The handler may destroy the service, and with it the member.
  const auto handler = receivedNetworkInfo_;
  handler(*shared);
}

}  // namespace nearby
