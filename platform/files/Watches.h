#pragma once

#include <mutex>

#include "platform/files/Files.h"

namespace platform {

/// The list of watched files and their handlers, for both kinds of `Files`. Any thread may call.
class Watches {
 public:
  Files::Token add(const Path& path, const SerialQueue& queue, Task handler);
  /// Without a path, all handlers are called, because any file may have changed.
  void announceChange(const std::optional<Path>& path);

 private:
  struct Watch {
    Path path;
    SerialQueue queue;
    std::weak_ptr<Task> handler;  ///< The token owns it.
  };

  std::mutex mutex_;
  std::vector<Watch> watches_;
};

}  // namespace platform
