#pragma once

#include "zevovaze/Base/Base.h"

namespace zevovaze {

class Join;

/// The ways to get onto a join's network, each with one source of credentials. An attempt whose source has none ends
/// with `CredentialStatus::itemNotFound`. `done` runs only if the join still wants the outcome, and may run at once.
class JoinAttempts {
 public:
  explicit JoinAttempts(const Context& context) : context_{context} {}

  void withoutPassword(Join& join, Completion done);
  /// Leaves a device that nobody has set up to the program that does so, if there is one.
  void withSetupUtility(Join& join, Completion done);
  /// If the join is to be remembered, a password that has worked goes into the user's store.
  void withGivenPassword(Join& join, Completion done);
  void withUserPassword(Join& join, Completion done);
  /// Uses the machine's password or account.
  void withSystemCredentials(Join& join, Completion done);

  // An account that the user has given is remembered like a password.
  void withGivenAccount(Join& join, Completion done);
  void withUserAccount(Join& join, Completion done);
  void withPasspointProfile(Join& join, Completion done);

  /// Uses the push button or, if the access point wants one, the PIN that the user has been shown.
  void withWPS(Join& join, Completion done);
  void withTetherDevice(Join& join, Completion done);

 private:
  void withAccount(Join& join, const Credentials& account, Completion done);
  /// Asks the network for its operator, if that may be known and the cache does not tell.
  void learnOperator(Join& join, Task next);
  /// Returns none unless the cached ANQP elements of the network match a known profile.
  std::optional<std::string> passpointDomain(const RdNetwork& network) const;
  /// Returns the names under which the user's account is stored. The radio daemon asks for some accounts by their
  /// configuration profile, whose name comes first because it has the newest, or by their Passpoint domain.
  std::vector<ByteString> accountNamesOf(const RdNetwork& network) const;

  const Context& context_;
};

/// Tells whether an attempt has failed because it had nothing to try.
bool lacksCredentials(const ErrorObject& error);

}  // namespace zevovaze
