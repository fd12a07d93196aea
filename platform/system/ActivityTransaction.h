#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace platform {

/// Marks the current process as busy with something, for as long as it lives. Any thread may make and release one.
class ActivityTransaction {
 public:
  explicit ActivityTransaction(std::string name);

  ActivityTransaction(ActivityTransaction&&) = default;
  ActivityTransaction& operator=(ActivityTransaction&&) = default;

  /// How many of that name the current process holds.
  static std::size_t count(std::string_view name);

 private:
  std::shared_ptr<const std::string> name_;
};

}  // namespace platform
