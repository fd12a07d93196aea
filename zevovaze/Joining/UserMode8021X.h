#pragma once

#include "frameworks/wavekit/RejectedAccounts.h"
#include "frameworks/wavekit/UserAgent.h"
#include "zevovaze/Base/Base.h"

namespace wavepanes {
class DialogWindow;
}

namespace zevovaze {

class UIState;

/// Authenticates an association of the radio daemon with an 802.1X account that only the user has: one from the
/// request, from the user's store, or from the user, who is asked again when the network rejects it. A newer request
/// replaces the one before.
class UserMode8021X {
 public:
  UserMode8021X(const Context& context, const UIState& uiState, wavepanes::DialogWindow& window);

  void startWithSSID(AssociationID association, UserMode8021XRequest request, Reply<> reply);
  void startWithPasspointDomainName(AssociationID association, const std::string& domainName,
                                    const std::string& interfaceName, Reply<> reply);
  void startWithProfile(AssociationID association, ByteView profile, const std::string& interfaceName, Reply<> reply);
  /// The association has ended, so its request goes unanswered.
  void stop() { search_.reset(); }
  /// Call this when a join has ended. A link with 802.1X may have proved a rejected account right.
  void joinDidComplete();

 private:
  /// The request under way. Its `ssid` is the name under which the account is stored.
  struct Search {
    AssociationID association;
    UserMode8021XRequest request;
    Reply<> reply;
    std::shared_ptr<void> question;
  };

  void end(const Outcome& outcome);
  void didReadStore(std::optional<Credentials> stored);
  /// Ends the request with `reason` if the user may not be asked.
  void askForAccount(const ErrorObject& reason);
  /// A new account that works is stored if the request says so.
  void startEAPOL(Credentials account, bool isNew);

  const Context& context_;
  const UIState& uiState_;
  wavepanes::DialogWindow& window_;
  std::shared_ptr<Search> search_;
  RejectedAccounts rejectedAccounts_;
};

}  // namespace zevovaze
