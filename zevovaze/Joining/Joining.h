#pragma once

#include "frameworks/wavekit/UserAgent.h"
#include "zevovaze/Joining/Dialogs.h"
#include "zevovaze/Joining/JoinPaths.h"
#include "zevovaze/Joining/LimitedNetwork.h"
#include "zevovaze/Joining/NetworkList.h"
#include "zevovaze/Joining/PasswordSharing.h"
#include "zevovaze/Joining/PendingJoin.h"

namespace zevovaze {

class Health;

/// The front of all that has to do with joining: the one pending join, its dialogs, and the password sharing that runs
/// beside them. Every join is answered exactly once, and one that was cancelled never joins.
class Joining {
 public:
  /// A client's request, whose rights have been checked.
  struct Request {
    std::optional<RdDisplayedScanResult> scanResult;
    JoinConfiguration configuration;
    std::shared_ptr<const UIClient> client;
  };

  Joining(const Context& context, UIState& uiState, Scanning& scanning, Health& health,
          wavepanes::DialogWindow& window);

  // For UI clients. An answer counts only if it comes from the join's owner and names the join.
  void join(Request request, Reply<> reply);
  Outcome userDidJoin(const UIClient& client, const UUID& uuid, JoinConfiguration configuration);
  /// An answer that does not confirm it, such as a dismissed dialog, cancels the join.
  Outcome userDidConfirmJoin(const UIClient& client, const UUID& uuid, bool isConfirmed);
  /// The client has gone, or no longer monitors, so it shows no dialogs.
  void clientDidLeave(const UIClient& client);
  void createIBSSNetwork(SSID ssid, std::uint8_t channel, Reply<> reply);

  // For the radio daemon
  /// Answers `errors::busy` while a join is pending, whose dialog the user may be filling in.
  void joinWiFiNetworkWithUserAgent(RdNetwork network, double timestamp, Reply<> reply);
  /// The daemon has gone, and the next one asks by itself.
  void withdrawQuestionOfDaemon();
  void showAvailableWiFiNetworks() { list_.showAvailableWiFiNetworks(); }
  /// Does nothing while a join is pending.
  void showInfoUnlessJoining(std::string title, std::string description);

  // For notifications
  /// Joins with the password of the current network.
  void joinColocatedNetwork(const RdNetwork& network);
  void showWiFiRecommendationsUI(RecommendationItems items);

  // For events
  /// Answers the pending join with `errors::cancelled`.
  void cancel() { pendingJoin_.cancel(); }
  /// Also closes the agent's own dialog. This is for sleep and for a radio that is switched off.
  void cancelAndCloseDialog();
  void closeAskToJoinDialog();
  /// Offers the limited-network option, or reports the setup metric.
  void joinDidComplete(bool isAutoJoin);
  void removeNetworkNameFromLimitedNetworkFirstJoins(const SSID& ssid) { limitedNetwork_.forgetFirstJoin(ssid); }
  // Password sharing pauses while the display sleeps and during Fennel's real-time mode.
  void setDisplayAsleep(bool isAsleep) { sharing_.setDisplayAsleep(isAsleep); }
  void fennelRealTimeModeDidChange() { sharing_.pauseOrResume(); }

 private:
  /// Returns the pending join if it is this client's, and takes its dialog as answered. Otherwise the result is null.
  std::shared_ptr<Join> answeredJoin(const UIClient& client, const UUID& uuid);
  /// Returns the pending join if the radio daemon has asked for it, or null.
  std::shared_ptr<Join> questionOfDaemon();

  const Context& context_;
  Health& health_;
  PasswordSharing sharing_;
  Dialogs dialogs_;
  PendingJoin pendingJoin_;
  JoinPaths paths_;
  NetworkList list_;
  LimitedNetwork limitedNetwork_;
};

}  // namespace zevovaze
