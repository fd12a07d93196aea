#pragma once

#include "platform/net/Stack.h"
#include "platform/radioport/JoinedNetwork.h"
#include "standins/radiantd/RadioHandle.h"
#include "standins/radiantd/Worker.h"

namespace standins::radiantd {

/// What the radio says about itself and its link at one moment. The default value stands for an absent radio.
struct Link {
  std::string interfaceName;
  bool isPowerOn = false;
  /// Grows whenever the radio is switched or comes back, which two readings in a row may not show otherwise.
  std::uint64_t powerChangeCount = 0;
  std::vector<Capability> capabilities;
  bool isHeld = false;  ///< Another program needs the radio away from access points, and rejoins by itself afterwards.
  bool isRealTimeMode = false;

  std::optional<RdNetwork> network;
  radioport::JoinedNetwork details;
  double transmitRate = 0;
  bool wasLostInvoluntarily = false;
  bool wasLeftToJoin = false;  ///< The last join has ended the former link and has made none, or not yet.

  bool isJoined() const { return network && details.isAuthenticated; }
  bool isJoinedTo(const SSID& ssid) const { return isJoined() && network->ssidData == ssid; }
  Security security() const;
};

/// Reads the link again after each event of the radio. It has a thread of its own, so no scan or join delays that.
class LinkMonitor {
 public:
  struct Handlers {
    std::function<void(const Link& before)> changed;
    std::function<void()> micFailed;  ///< A frame has failed its message integrity check (MIC).
  };

  LinkMonitor(const SerialQueue& queue, Handlers handlers);

  const Link& link() const { return link_; }
  /// Calls `done` once `link` shows all that has happened before this call.
  void refresh(Task done = [] {});

 private:
  void refreshForAll();

  // These run on the worker.
  void handleEvent(drvbus::Event event);
  void refreshSoon() {
    queue_.async([this] { refresh(); });
  }
  /// Asks until the radio has answered everything, or is gone.
  Link read();
  std::optional<Link> readIfAnswered();
  void followInterfaces();
  bool readNetwork(Link& link) const;

  const SerialQueue queue_;
  const Handlers handlers_;
  Link link_;
  std::vector<Task> awaitingReading_;
  bool isRefreshing_ = false;
  Worker worker_;

  // These belong to the worker.
  RadioHandle station_;
  RadioHandle fennel_{radioport::Role::fennel};
  net::Stack::Watch interfaceWatch_;
  std::uint64_t powerChangeCount_ = 0;
  bool isRealTimeMode_ = false;
};

}  // namespace standins::radiantd
