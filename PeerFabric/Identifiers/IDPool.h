#pragma once

#include <concepts>
#include <limits>
#include <set>

#include "PeerFabric/Base.h"

namespace peerlink {

/// Hands out the lowest identifier that is neither reserved nor in use.
template <std::unsigned_integral ID>
class IDPool {
 public:
  IDPool() = default;
  explicit IDPool(std::set<ID> ignoredIDs) : ignoredIDs_{std::move(ignoredIDs)} {}

  std::optional<ID> allocate() {
    for (ID id = 0;; ++id) {
      if (!ignoredIDs_.contains(id) && usedIDs_.insert(id).second) return id;
      if (id == largest) return std::nullopt;
    }
  }

  void release(ID id) { usedIDs_.erase(id); }
  void releaseAll() { usedIDs_.clear(); }

  const std::set<ID>& usedIDs() const { return usedIDs_; }

  std::string description() const {
    constexpr std::uint64_t capacity = sizeof(ID) < 8 ? std::uint64_t{largest} + 1 : largest;
    return fmt::format("{} available IDs", capacity - usedIDs_.size() - ignoredIDs_.size());
  }

 private:
  static constexpr ID largest = std::numeric_limits<ID>::max();

  std::set<ID> usedIDs_;
  std::set<ID> ignoredIDs_;
};

}  // namespace peerlink
