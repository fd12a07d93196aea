#pragma once

#include "frameworks/wavekit/Credentials.h"
#include "platform/queue/Time.h"

namespace wavekit {

/// The stored 802.1X accounts that a network has rejected. Its server may lock an account that fails too often, but a
/// false access point rejects good ones too. So a rejected account is sent again after a pause, which grows from five
/// minutes to an hour.
class RejectedAccounts {
 public:
  void add(const Credentials& account) {
    auto found = std::ranges::find(rejections_, account, &Rejection::account);
    if (found == rejections_.end()) found = rejections_.insert(found, {account});
    found->rejectedAt = platform::wallClock();
    found->pause = std::clamp(2 * found->pause, std::chrono::minutes{5}, std::chrono::minutes{60});
  }
  bool contains(const Credentials& account) const {
    const auto found = std::ranges::find(rejections_, account, &Rejection::account);
    return found != rejections_.end() && std::chrono::abs(platform::wallClock() - found->rejectedAt) < found->pause;
  }
  /// Call this when an 802.1X network has been joined, whose server may have accepted any of them.
  void clear() { rejections_.clear(); }

 private:
  struct Rejection {
    Credentials account;
    std::chrono::system_clock::time_point rejectedAt;  ///< By the wall clock, which goes on during a sleep.
    std::chrono::minutes pause{};
  };
  std::vector<Rejection> rejections_;
};

}  // namespace wavekit
