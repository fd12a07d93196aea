#pragma once

#include <string>

#include "frameworks/hopkit/WiFiAwareTerminationReason.h"

namespace peerlink {

/// A running publish, subscribe or end of a datapath, as the engine sees it. Its table entry and its clients'
/// connections own it. An instance that ends by itself tells the engine, which drops it during that call.
class NANServiceInstance {
 public:
  virtual ~NANServiceInstance() = default;

  /// Asks for the end, which may come later.
  virtual void stop() = 0;
  /// Ends the instance at once, at the driver and for its client. The engine has already dropped it.
  virtual void release(hopkit::WiFiAwareTerminationReason reason) = 0;
  /// The chip is back from a reset, in which it has lost its publishes, subscribes and secure datapaths.
  virtual void watchdogResetCompleted() = 0;

  /// An instance that shares internet needs the link of the data interface to be up.
  virtual bool needsDataLink() const { return false; }
  virtual std::string description() const = 0;
};

}  // namespace peerlink
