#pragma once

#include "frameworks/wavekit/UserAgent.h"
#include "platform/value/UUID.h"
#include "zevovaze/Base/Base.h"

namespace wavepanes {
class DialogWindow;
}

namespace zevovaze {

class Health;
class Join;
class Scanning;
class UIClients;
class UIState;

/// The front of all that has to do with joining: the one pending join, its dialogs, and the password sharing that runs
/// beside them. Every join is answered exactly once, and one that was cancelled never joins.
class Joining {
 public:
  /// A client's request, whose rights have been checked.
  struct Request {
    std::optional<RdDisplayedScanResult> scanResult;
    JoinConfiguration configuration;
    std::optional<UUID> uuid;  ///< It is there if the client shows the dialogs.
    std::string processName;
  };

  Joining(const Context& context, const UIClients& clients, UIState& uiState, Scanning& scanning, Health& health,
          wavepanes::DialogWindow& window);
  ~Joining();

  // For UI clients. The caller checks that an answer comes from the client that owns the UUID.
  void join(Request request, Reply<> reply);
  Outcome userDidJoin(JoinConfiguration configuration, const UUID& uuid);
  Outcome userDidConfirmJoin(bool isConfirmed, const UUID& uuid);
  Outcome userDidDismissJoinUI(const UUID& uuid);
  /// The client that showed this join's dialogs has gone, or no longer monitors.
  void ownerDidLeave(const UUID& uuid);
  void createIBSSNetwork(SSID ssid, std::uint8_t channel, Reply<> reply);

  // For the radio daemon
  /// Answers `errors::busy` while a join is pending, whose dialog the user may be filling in.
  void joinWiFiNetworkWithUserAgent(RdNetwork network, double timestamp, Reply<> reply);
  void showAvailableWiFiNetworks();
  /// Does nothing while a join is pending.
  void showInfoUnlessJoining(std::string title, std::string description);

  // For notifications
  /// Joins with the password of the current network.
  void joinColocatedNetwork(const RdNetwork& network);
  void showWiFiRecommendationsUI(RecommendationItems items);

  // For events
  /// Answers the pending join with `errors::cancelled`.
  void cancel();
  /// Also closes the agent's own dialog. This is for sleep and for a radio that is switched off.
  void cancelAndCloseDialog();
  void closeAskToJoinDialog();
  /// Offers the limited-network option, or reports the setup metric.
  void joinDidComplete(bool isAutoJoin);
  void removeNetworkNameFromLimitedNetworkFirstJoins(const SSID& ssid);
  // Password sharing pauses while either of these holds.
  void setDisplayAsleep(bool isAsleep);
  void setFennelRealTimeMode(bool isInProgress);

 private:
  struct Members;  ///< The classes of this folder, which those who include this header need not see.

  /// Returns the pending join if it has this UUID, and takes its dialog as answered. Otherwise the result is null.
  std::shared_ptr<Join> answeredJoin(const UUID& uuid);

  const Context& context_;
  Health& health_;
  const std::unique_ptr<Members> members_;
};

}  // namespace zevovaze
