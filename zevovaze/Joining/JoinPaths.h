#pragma once

#include "zevovaze/Joining/JoinAttempts.h"
#include "zevovaze/Joining/NetworkFinder.h"

namespace wavepanes {
class DialogWindow;
}

namespace zevovaze {

class Dialogs;
class PasswordSharing;
struct JoinDetails;

/// Takes a join from a scan result to its end. The network's kind selects a path: a list of attempts, which are tried
/// in order, and what the user is shown if they all fail.
class JoinPaths {
 public:
  JoinPaths(const Context& context, Dialogs& dialogs, wavepanes::DialogWindow& window, const PasswordSharing& sharing);

  /// Finds the network that the user has chosen or named, and asks before joining a known one whose security has
  /// changed.
  void joinChosenNetwork(Join& join, SecurityMatch match);
  /// Abandons what the join was doing, finds its network again and joins it. This is for the user's answer to a dialog.
  void joinAgain(Join& join);
  /// Joins the scan result's network or phone as it stands.
  void joinFoundNetwork(Join& join);
  /// Gives the join the stored password of another network of the same access point, and goes on with `next`.
  void borrowPassword(Join& join, const SSID& colocated, void (JoinPaths::*next)(Join&));

 private:
  using Attempt = void (JoinAttempts::*)(Join&, Completion);
  struct Path {
    std::vector<Attempt> attempts;
    void (JoinPaths::*failureUI)(Join&, const ErrorObject&);
    std::optional<bool> remember;  ///< Without it, the join says whether the network is to be remembered.
  };
  static const Path openPath, unconfiguredPath, passwordPath, wpsPath, givenAccountPath, askedAccountPath,
      enterprisePath, passpointPath, tetherPath;

  /// Returns a handler that gives the join its network and goes on with `next`, or ends the join if there is none.
  NetworkHandler onceFound(Join& join, void (JoinPaths::*next)(Join&));
  void confirmSecurity(Join& join);
  const Path& pathFor(const JoinDetails& details) const;
  void tryAttempts(Join& join, const Path& path, std::size_t index, Outcome error);

  void failWithErrorDialog(Join& join, const ErrorObject& error);
  void failWithTetherDialog(Join& join, const ErrorObject& error);
  void askForPassword(Join& join, const ErrorObject& error);
  void askForAccount(Join& join, const ErrorObject& error);
  void showWPSPin(Join& join, const ErrorObject& error);
  void announceJoinUI(const Join& join) const;

  const Context& context_;
  Dialogs& dialogs_;
  wavepanes::DialogWindow& window_;
  const PasswordSharing& sharing_;
  JoinAttempts attempts_;
};

}  // namespace zevovaze
