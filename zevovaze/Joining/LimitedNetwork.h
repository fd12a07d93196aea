#pragma once

#include "zevovaze/Base/Base.h"

namespace zevovaze {

class Dialogs;
class PendingJoin;
class JoinPaths;

/// A limited network has its name on 6 GHz alone, where many devices cannot see it. After the user's first join to one,
/// this offers the networks that its access point runs on the other bands.
class LimitedNetwork {
 public:
  LimitedNetwork(const Context& context, Dialogs& dialogs, PendingJoin& pendingJoin, JoinPaths& paths);

  void joinDidComplete(bool isAutoJoin);
  /// The next join to this network counts as the first again.
  void forgetFirstJoin(const SSID& ssid);

 private:
  bool currentNetworkIsStandalone() const;
  /// Returns true if this is the first join to the network.
  bool recordJoin(const std::optional<std::string>& name);
  void offerOption(const RdNetwork& joined);
  /// Tries the candidates one after another, with the password of `joined`, until one is joined or the user cancels.
  void joinCandidates(const SSID& joined, DisplayedScanResults candidates);

  const Context& context_;
  Dialogs& dialogs_;
  PendingJoin& pendingJoin_;
  JoinPaths& paths_;
};

}  // namespace zevovaze
