#pragma once

#include "platform/queue/SerialQueue.h"

namespace platform {

/// Calls a handler on a queue for as long as a descriptor of the host is ready; an error or a hang-up counts as ready.
/// The source watches a duplicate, so the owner keeps its descriptor and may have a source for each direction. Once the
/// source is destroyed on its queue, the handler is never called again. Only the host back ends of `platform/` use it.
class DescriptorSource {
 public:
  enum class Direction { read, write };

  DescriptorSource() = default;
  /// Throws `std::system_error` when the process has no descriptor left.
  DescriptorSource(int descriptor, Direction direction, const SerialQueue& queue, Task handler);

  DescriptorSource(DescriptorSource&&) = default;
  DescriptorSource& operator=(DescriptorSource&&) = default;

  explicit operator bool() const { return watch_ != nullptr; }

 private:
  struct Watch;
  std::shared_ptr<Watch> watch_;
};

}  // namespace platform
