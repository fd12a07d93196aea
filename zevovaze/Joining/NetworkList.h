#pragma once

#include "zevovaze/Base/Base.h"

namespace wavepanes {
struct Action;
}

namespace zevovaze {

class Dialogs;
class Join;
class PendingJoin;
class JoinPaths;
class Scanning;

/// The agent's own list of networks, in which the user picks one or names a hidden one.
class NetworkList {
 public:
  NetworkList(const Context& context, const Scanning& scanning, Dialogs& dialogs, PendingJoin& pendingJoin,
              JoinPaths& paths);

  /// Asks for the network of a join that names none. From then on the agent shows that join's dialogs itself.
  void showJoinOtherDialog(Join& join);
  /// Offers the networks in range to a user who has not asked for them, unless the machine is on one or joining one.
  void showAvailableWiFiNetworks();

 private:
  void joinChoice(Join& join, const wavepanes::Action& choice);

  const Context& context_;
  const Scanning& scanning_;
  Dialogs& dialogs_;
  PendingJoin& pendingJoin_;
  JoinPaths& paths_;
};

}  // namespace zevovaze
