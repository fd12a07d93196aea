#include "standins/credsync/CredentialSync.h"

namespace credsync {

using platform::CredentialStatus;

CredentialStatus synchronize(std::span<platform::Process* const> devices) {
  std::vector<platform::CredentialItem> items;
  for (auto* device : devices) {
    const auto found = device->run([] { return platform::credstore::copyMatching({.isSynchronizable = true}); });
    if (found.status != CredentialStatus::success && found.status != CredentialStatus::itemNotFound)
      return found.status;
    items.insert(items.end(), found.items.begin(), found.items.end());
  }
  for (auto* device : devices) {
    for (const auto& item : items) {
      const auto status = device->run([&] { return platform::credstore::add(item); });
      if (status != CredentialStatus::success && status != CredentialStatus::duplicateItem) return status;
    }
  }
  return CredentialStatus::success;
}

}  // namespace credsync
