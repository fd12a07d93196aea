#pragma once

#include <memory>
#include <mutex>

namespace peerlink {

class FennelControls;
class NANInterface;

/// Lets the components find the interfaces of the two links. The controller enters each on the queue that made it,
/// and any queue may ask.
class PeerCacheManager {
 public:
  /// A weak reference that any queue may read.
  template <class Interface>
  class Link {
   public:
    void set(const std::shared_ptr<Interface>& interface) {
      const std::lock_guard lock{mutex_};
      interface_ = interface;
    }

    std::shared_ptr<Interface> get() const {
      const std::lock_guard lock{mutex_};
      return interface_.lock();
    }

   private:
    mutable std::mutex mutex_;
    std::weak_ptr<Interface> interface_;
  };

  Link<NANInterface> nanInterface;
  Link<FennelControls> fennelInterface;
};

}  // namespace peerlink
