#pragma once

#include <mutex>
#include <vector>

#include "platform/drvbus/Service.h"

namespace platform::drvbus {

/// Connects the current process to the machine's driver, once. `platform/radioport` defines it.
void startDrivers();

/// Selects services. A member that is left empty matches every service.
struct Matching {
  std::string_view className;
  std::string_view key;  ///< The service must have this property.
  std::string value;     ///< The property must be this text.

  bool matches(const Service& service) const;
};

/// The services that drivers have published in this process. Any thread may use it.
class Registry {
  struct Watcher;

 public:
  using Handler = std::function<void(const Service&)>;

  /// Once a watch is destroyed no further notification begins, but one that is under way may finish.
  using Watch = std::shared_ptr<const Watcher>;

  struct Watching {
    Watch watch;
    std::vector<Service> existing;  ///< What matched when the watch began; `onMatched` is not told of these.
  };

  /// Returns the registry of this process, after connecting to the driver if that has not happened yet.
  static Registry& current();

  /// Returns the services in the order of their publication.
  std::vector<Service> matchingServices(const Matching& matching) const;
  std::optional<Service> interfaceNamed(std::string_view name) const;
  /// Returns the published service with this `Service::id`.
  std::optional<Service> service(std::uint32_t id) const;

  /// The handlers run on the registry's own queue, in the order in which things happened and never inside the call
  /// that caused them. Either may be empty.
  Watching watch(Matching matching, Handler onMatched, Handler onTerminated);

  // These two are for drivers, which may call them with their own lock held.
  Service publish(Service::Description description);
  void terminate(const Service& service);

 private:
  struct Watcher {
    Matching matching;
    Handler onMatched;
    Handler onTerminated;
  };

  std::vector<Service> matchingServicesLocked(const Matching& matching) const;
  void notify(const Service& service, Handler Watcher::* handler);

  const SerialQueue queue_{"drvbus.registry"};
  mutable std::mutex mutex_;
  std::uint32_t lastID_ = 0;
  std::vector<Service> services_;
  std::vector<std::weak_ptr<const Watcher>> watchers_;
};

}  // namespace platform::drvbus
