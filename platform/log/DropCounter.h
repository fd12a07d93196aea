#pragma once

#include <cstdint>
#include <string>

namespace platform {

/// Counts what a bounded queue has had to drop. It logs the running total at the first drop and whenever the total has
/// doubled, so a flood of any length costs only a few lines. Its owner keeps other threads away from it.
class DropCounter {
 public:
  /// `subject` says what is dropped, as in "events of nan0".
  explicit DropCounter(std::string subject) : subject_{std::move(subject)} {}

  void countDrop();

 private:
  std::string subject_;
  std::uint64_t total_ = 0;
};

}  // namespace platform
