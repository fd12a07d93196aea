#pragma once

#include <memory>
#include <mutex>
#include <typeinfo>
#include <vector>

namespace platform {

/// What is one of a kind in a process, a machine or a world. It takes the place of mutable statics, which would be
/// shared by all the daemons of a simulation.
class Singletons {
 public:
  /// The one `T`, made on first use from `arguments`; later calls ignore theirs.
  template <class T, class... Argument>
  T& the(Argument&&... arguments) {
    const std::lock_guard lock{mutex_};
    if (auto* found = find(typeid(T))) return *static_cast<T*>(found);
    auto made = std::make_shared<T>(std::forward<Argument>(arguments)...);
    entries_.push_back({&typeid(T), made});
    return *made;
  }

 protected:
  ~Singletons() = default;

  /// Destroys them, the youngest first.
  void releaseSingletons();

 private:
  struct Entry {
    const std::type_info* type;
    std::shared_ptr<void> object;
  };

  void* find(const std::type_info& type) const;

  std::recursive_mutex mutex_;  // the constructor of one may ask for another
  std::vector<Entry> entries_;
};

}  // namespace platform
