#pragma once

#include "frameworks/wavekit/Credentials.h"
#include "platform/queue/Time.h"

namespace wavekit {

/// The stored 802.1X accounts that a network has rejected. Its server may lock an account that fails too often, but it
/// may also have rejected a good one by mistake. So a rejected account is sent again after an hour.
class RejectedAccounts {
 public:
  void add(const Credentials& account) {
    std::erase_if(rejections_, [&](const Rejection& one) { return one.account == account; });
    rejections_.push_back({account, platform::now()});
  }
  bool contains(const Credentials& account) const {
    return std::ranges::any_of(rejections_, [&](const Rejection& one) {
      return one.account == account && platform::now() - one.time < std::chrono::hours{1};
    });
  }
  /// Call this when an 802.1X network has been joined, whose server may have accepted any of them.
  void clear() { rejections_.clear(); }

 private:
  struct Rejection {
    Credentials account;
    platform::TimePoint time;
  };
  std::vector<Rejection> rejections_;
};

}  // namespace wavekit
