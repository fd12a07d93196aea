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
    found->endsAt = platform::now() + found->nextPause;
    found->nextPause = std::min<platform::TimeInterval>(found->nextPause + found->nextPause, std::chrono::hours{1});
  }
  bool contains(const Credentials& account) const {
    const auto found = std::ranges::find(rejections_, account, &Rejection::account);
    return found != rejections_.end() && platform::now() < found->endsAt;
  }
  /// Call this when an 802.1X network has been joined, whose server may have accepted any of them.
  void clear() { rejections_.clear(); }

 private:
  struct Rejection {
    Credentials account;
    platform::TimeInterval nextPause = std::chrono::minutes{5};
    platform::TimePoint endsAt;
  };
  std::vector<Rejection> rejections_;
};

}  // namespace wavekit
