#pragma once

#include <mutex>

#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Named dates and counters that outlive a restart, such as the time of the last chip reset. Any thread may call.
///
/// A date in the future counts as absent, or a clock that has been set back would block recoveries until then.
class StampBook {
 public:
  Dictionary entries() const;
  void restore(Dictionary entries);

  Value get(std::string_view key) const;
  void set(std::string_view key, std::int32_t number);
  /// Adds one to a counter, and gives its former value.
  std::int32_t bump(std::string_view key);
  /// Stores the present date.
  void stamp(std::string_view key);
  std::optional<double> secondsSince(std::string_view key) const;
  /// In whole minutes.
  std::optional<std::uint64_t> minutesSince(std::string_view key) const;

  /// Allows something at most once in `minutes`. When it does, it stamps `key`, whether or not the caller then acts.
  bool spend(std::string_view key, std::uint64_t minutes);
  /// Takes back the last `stamp` or `spend` of `key`, at most once a day: whatever seems to have failed each time may
  /// have happened each time. The date before it has forbidden nothing, so it is not kept.
  void refund(std::string_view key);

 private:
  mutable std::mutex mutex_;
  Dictionary entries_;
};

}  // namespace radiostatd
