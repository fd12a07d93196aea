#pragma once

#include <functional>

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/NANService/NANInternetSharingStatistics.h"

namespace peerlink {

/// Shares an internet connection over a NAN datapath, or uses a peer's. The device runs one session at a time. No call
/// throws: every failure goes to the handler, including the refusal of a second session.
class InternetSharingDriver {
 public:
  using FailureHandler = std::function<void(const WiFiError&)>;
  using StartedHandler = std::function<void(const NANInternetSharingStatistics::Provider&)>;

  virtual ~InternetSharingDriver() = default;

  virtual void startProvidingInternetSharing(const std::string& upstreamInterface, const std::string& sharingInterface,
                                             FailureHandler onFailure, StartedHandler onStarted) = 0;
  virtual void stopProvidingInternetSharing() = 0;
  virtual void startRequestingInternetSharing(const std::string& sharingInterface, FailureHandler onFailure,
                                              std::function<void()> onSatisfied) = 0;
  virtual void stopRequestingInternetSharing() = 0;
};

}  // namespace peerlink
