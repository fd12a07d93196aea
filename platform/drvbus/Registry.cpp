#include "platform/drvbus/Registry.h"

#include "platform/queue/Process.h"

namespace platform::drvbus {

bool Matching::matches(const Service& service) const {
  if (!className.empty() && service.className() != className) return false;
  return key.empty() || (value.empty() ? service.hasProperty(key) : service.stringProperty(key) == value);
}

Registry& Registry::current() {
  startDrivers();
  return Process::current().the<Registry>();
}

std::vector<Service> Registry::matchingServices(const Matching& matching) const {
  const std::lock_guard lock{mutex_};
  return matchingServicesLocked(matching);
}

std::vector<Service> Registry::matchingServicesLocked(const Matching& matching) const {
  std::vector<Service> found;
  std::ranges::copy_if(services_, std::back_inserter(found), [&](const auto& one) { return matching.matches(one); });
  return found;
}

std::optional<Service> Registry::interfaceNamed(std::string_view name) const {
  const std::lock_guard lock{mutex_};
  const auto found =
      std::ranges::find_if(services_, [&](const auto& one) { return one.stringProperty(keys::interfaceName) == name; });
  return found != services_.end() ? std::optional{*found} : std::nullopt;
}

std::optional<Service> Registry::service(std::uint32_t id) const {
  const std::lock_guard lock{mutex_};
  const auto found = std::ranges::find(services_, id, &Service::id);
  return found != services_.end() ? std::optional{*found} : std::nullopt;
}

Registry::Watching Registry::watch(Matching matching, Handler onMatched, Handler onTerminated) {
  const auto watcher =
      std::make_shared<const Watcher>(Watcher{std::move(matching), std::move(onMatched), std::move(onTerminated)});
  const std::lock_guard lock{mutex_};
  std::erase_if(watchers_, [](const auto& known) { return known.expired(); });
  watchers_.push_back(watcher);
  return {watcher, matchingServicesLocked(watcher->matching)};
}

Service Registry::publish(Service::Description description) {
  const std::lock_guard lock{mutex_};
  Service service{++lastID_, std::make_shared<const Service::Description>(std::move(description))};
  services_.push_back(service);
  notify(service, &Watcher::onMatched);
  return service;
}

void Registry::terminate(const Service& service) {
  const std::lock_guard lock{mutex_};
  if (std::erase(services_, service) > 0) notify(service, &Watcher::onTerminated);
}

void Registry::notify(const Service& service, Handler Watcher::* handler) {
  for (const auto& watcher : watchers_) {
    queue_.async(weakly(watcher, [service, handler](const Watcher& watching) {
      if (watching.*handler && watching.matching.matches(service)) (watching.*handler)(service);
    }));
  }
}

}  // namespace platform::drvbus
