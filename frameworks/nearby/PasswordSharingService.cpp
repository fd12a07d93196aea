#include "frameworks/nearby/PasswordSharingService.h"

#include "frameworks/nearby/Script.h"

namespace nearby {
namespace {

/// The time that the other device's owner takes to agree.
constexpr std::chrono::seconds consentTime{1};

}  // namespace

bool PasswordSharingService::isAvailable() { return Script::read().isPasswordSharingAvailable; }

PasswordSharingService::PasswordSharingService(std::string networkName, const platform::SerialQueue& queue,
                                               Handler receivedPassword)
    : networkName_{std::move(networkName)},
      receivedPassword_{std::move(receivedPassword)},
      firstAnswer_{consentTime, queue, [this, queue] {
                     scriptWatch_ = Script::watch(queue, [this] { deliverNewPassword(); });
                     deliverNewPassword();
                   }} {}

void PasswordSharingService::deliverNewPassword() {
  const auto script = Script::read();
  const auto shared = script.sharedPasswords.find(networkName_);
  if (!script.isPasswordSharingAvailable || shared == script.sharedPasswords.end()) return;
  if (std::exchange(delivered_, shared->second) == shared->second) return;
  // The handler may destroy the service, and with it the member.
  const auto handler = receivedPassword_;
  handler(shared->second);
}

}  // namespace nearby
