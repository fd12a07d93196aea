#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "WlanCtl/Morvane80211Handle.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Repeats a call of the radio library while the driver is busy, refuses the connection or times out: every 500 ms, for
/// 3 s. It gives the last status.
std::int32_t callWithRetries(const std::function<std::int32_t()>& call);

/// A handle of the radio library that is bound to one interface. Its requests are retried, so they may sleep for 3 s,
/// and it binds anew after the driver has restarted. Any thread may call.
class InterfaceHandle {
 public:
  /// Null, with the reason in the log, when the interface cannot be bound.
  static std::unique_ptr<InterfaceHandle> bind(const std::string& name);
  static std::unique_ptr<InterfaceHandle> bindFirstInfrastructureInterface();

  const std::string& name() const { return name_; }

  std::int32_t get(std::int32_t type, Value& answer);
  std::int32_t get(std::int32_t type, MutableBytes record);
  std::int32_t set(std::int32_t type, Value arguments);

 private:
  using Bound = std::shared_ptr<Morvane80211Handle>;

  InterfaceHandle(std::string name, Bound bound) : name_{std::move(name)}, bound_{std::move(bound)} {}

  std::int32_t request(const std::function<std::int32_t(Morvane80211Ref)>& send);

  const std::string name_;
  std::mutex mutex_;
  Bound bound_;  ///< Shared with the requests under way, which outlast a rebinding.
};

}  // namespace radiostatd
