#pragma once

#include <memory>
#include <mutex>
#include <typeinfo>
#include <vector>

namespace platform {

/// Holds the objects of which a process, a machine or a world has exactly one. It takes the place of mutable statics,
/// which all the daemons of a simulation would share.
class Singletons {
 public:
  /// Returns the one `T`, which the first call makes from `arguments`. Later calls ignore their arguments.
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

  /// Destroys the singletons in the reverse order of their creation.
  void releaseSingletons();

 private:
  struct Entry {
    const std::type_info* type;
    std::shared_ptr<void> object;
  };

  void* find(const std::type_info& type) const;

  std::recursive_mutex mutex_;  // The constructor of one singleton may ask for another.
  std::vector<Entry> entries_;
};

}  // namespace platform
