#include "platform/queue/Singletons.h"

namespace platform {

void* Singletons::find(const std::type_info& type) const {
  for (const auto& entry : entries_) {
    if (*entry.type == type) return entry.object.get();
  }
  return nullptr;
}

void Singletons::releaseSingletons() {
  const std::lock_guard lock{mutex_};
  while (!entries_.empty()) {
    const auto youngest = std::move(entries_.back());  // Its destructor may ask for other singletons.
    entries_.pop_back();
  }
}

}  // namespace platform
