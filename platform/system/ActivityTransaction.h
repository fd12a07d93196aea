#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace platform {

/// Marks the current process as busy for as long as this object exists. Any thread may make and destroy one.
class ActivityTransaction {
 public:
  explicit ActivityTransaction(std::string name);

  ActivityTransaction(ActivityTransaction&&) = default;
  ActivityTransaction& operator=(ActivityTransaction&&) = default;

  /// Counts the transactions of that name that the current process holds.
  static std::size_t count(std::string_view name);

 private:
  std::shared_ptr<const std::string> name_;
};

}  // namespace platform
