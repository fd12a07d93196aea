#pragma once

#include "platform/base/Enumeration.h"
#include "platform/net/Stack.h"

namespace platform::net {

BOOST_DEFINE_ENUM_CLASS(PathStatus, invalid, satisfied, unsatisfied, satisfiable)

/// Tells whether traffic could leave through an interface, which is so while the interface is up. The caller must check
/// by itself whether the interface has an address to send from.
class PathEvaluator {
 public:
  /// `onUpdate` runs on `queue` whenever the status or the addresses may have changed, until the evaluator goes.
  PathEvaluator(std::string interfaceName, SerialQueue queue, std::function<void()> onUpdate)
      : interfaceName_{std::move(interfaceName)}, watch_{stack_.watch(std::move(queue), std::move(onUpdate))} {}

  PathStatus status() const {
    if (stack_.indexForName(interfaceName_) == 0) return PathStatus::invalid;
    return stack_.isUp(interfaceName_) ? PathStatus::satisfied : PathStatus::unsatisfied;
  }

 private:
  Stack& stack_ = Stack::current();
  std::string interfaceName_;
  Stack::Watch watch_;
};

}  // namespace platform::net
