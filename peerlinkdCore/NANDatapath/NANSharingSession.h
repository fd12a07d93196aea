#pragma once

#include <functional>
#include <memory>

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Traffic/InternetSharingActivity.h"

namespace peerlink {

class InternetSharingDriver;
class NANLink;

/// One datapath's or one publish's use of the device's internet sharing, over the NAN data interface. The device runs
/// one session at a time and refuses a second, so `stop` undoes only what this object's own start has done. Power save
/// is restricted while the session runs.
///
/// The handlers run later on the NAN queue, and never after `stop`. A session that has failed is stopped before its
/// handler runs.
class NANSharingSession {
 public:
  using FailureHandler = std::function<void(const WiFiError&)>;

  explicit NANSharingSession(NANLink& link) : link_{link} {}
  NANSharingSession(const NANSharingSession&) = delete;

  void startProviding(const std::string& upstreamInterface, FailureHandler onFailure);
  /// `onSatisfied` runs when the data interface has been given an address.
  void startRequesting(FailureHandler onFailure, std::function<void()> onSatisfied);
  void stop();

  bool isStarted() const { return attempt_ != nullptr; }
  const std::string& sharingInterfaceName() const;

 private:
  /// The driver's handlers hold this weakly.
  struct Attempt {
    InternetSharingActivity::Role role;
    bool isRefused = false;  ///< The device's session is somebody else's, or the driver has none.
  };

  using Start = std::function<void(InternetSharingDriver&, FailureHandler)>;

  void start(InternetSharingActivity::Role role, FailureHandler onFailure, const Start& startAtDriver);
  /// Gives a handler for the driver, which may call it during the start, that runs `work` in a later task.
  template <class Work>
  auto deferring(Work work) const;
  InternetSharingDriver* sharingDriver() const;

  NANLink& link_;
  std::shared_ptr<Attempt> attempt_;
};

}  // namespace peerlink
