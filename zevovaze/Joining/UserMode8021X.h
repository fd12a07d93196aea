#pragma once

#include "frameworks/wavekit/UserAgent.h"
#include "zevovaze/Base/Base.h"

namespace wavepanes {
class DialogWindow;
}

namespace zevovaze {

/// Authenticates an association of the radio daemon with an 802.1X account that only the user has: one from the
/// request, from the user's store, or from the user. A newer request cancels one that still looks for its account.
class UserMode8021X {
 public:
  UserMode8021X(const Context& context, wavepanes::DialogWindow& window);

  void startWithSSID(UserMode8021XRequest request, Reply<> reply);
  void startWithPasspointDomainName(const std::string& domainName, const std::string& interfaceName, Reply<> reply);
  void startWithProfile(ByteView profile, const std::string& interfaceName, Reply<> reply);
  /// Stops looking for an account. Call it when the association has ended, lest the account go to another network.
  void cancel();

 private:
  /// A request that has no account yet. Its `ssid` is the name under which the account is stored.
  struct Search {
    UserMode8021XRequest request;
    Reply<> reply;
    std::shared_ptr<void> question;
  };

  void didReadStore(std::optional<Credentials> stored);
  /// Ends the search. A new account that works is stored if the request says so.
  void startEAPOL(Credentials account, bool isNew);

  const Context& context_;
  wavepanes::DialogWindow& window_;
  std::shared_ptr<Search> search_;
};

}  // namespace zevovaze
