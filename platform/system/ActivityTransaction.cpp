/*
 * Counts the living transactions through weak pointers in a list of the process. The object holds
 * the only lasting shared pointer to its name, so destroying it ends the transaction without a
 * visit to the list, and moving it does not count twice.
 */
#include "platform/system/ActivityTransaction.h"

#include "platform/queue/Process.h"

namespace platform {
namespace {

struct Transactions {
  std::mutex mutex;
  std::vector<std::weak_ptr<const std::string>> names;
};

}  // namespace

ActivityTransaction::ActivityTransaction(std::string name)
    : name_{std::make_shared<const std::string>(std::move(name))} {
  auto& all = Process::current().the<Transactions>();
  const std::lock_guard lock{all.mutex};
  // Expired entries are dropped only here, which keeps the list from growing with every
  // transaction ever made.
  std::erase_if(all.names, [](const auto& known) { return known.expired(); });
  all.names.push_back(name_);
}

std::size_t ActivityTransaction::count(std::string_view name) {
  auto& all = Process::current().the<Transactions>();
  const std::lock_guard lock{all.mutex};
  return std::ranges::count_if(all.names, [&](const auto& known) {
    // Keeps the name alive during the comparison, as another thread may destroy its transaction
    // meanwhile.
    const auto held = known.lock();
    return held && *held == name;
  });
}

}  // namespace platform
