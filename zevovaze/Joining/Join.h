#pragma once

#include "platform/value/UUID.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

struct UIClient;

/// What a join is for. The user's answers in its dialogs change it.
struct JoinDetails {
  /// Once the network has been found, `scanResult.network` is what the scan has heard.
  RdDisplayedScanResult scanResult;
  Credentials credentials;
  std::vector<Password> failedPasswords;
  std::optional<std::string> wpsPin;  ///< The user has been asked to enter it at the access point.
  bool remember = false;
  bool isPossiblyHidden = false;
  bool allowsUI = true;
  bool mayUseStoredSecrets = true;
  bool isAskedByDaemon = false;           ///< The radio daemon has asked the user for this network.
  std::shared_ptr<const UIClient> owner;  ///< The client that shows the dialogs. Without it the agent shows them.
  UUID uuid;                              ///< It names the join to its owner.
  double timestamp = 0;                   ///< When the join was asked for, in seconds since 2001-01-01 UTC.
};

/// One join, from its request to its one answer. Whatever it waits for continues through `then`, so nothing that it has
/// begun goes on after its end.
class Join : public std::enable_shared_from_this<Join> {
 public:
  Join(RdWiFiClient& wifi, JoinDetails details, Completion onEnd);

  JoinDetails details;
  /// The network must have been found.
  const RdNetwork& network() const { return details.scanResult.network.value(); }

  /// Returns a handler that calls `next` unless the join has ended or has abandoned its work since. The join stays
  /// alive while `next` runs.
  auto then(auto next) {
    return weakly(weak_from_this(), [round = round_, next = std::move(next)](Join& join, auto&&... results) mutable {
      if (!join.hasEnded() && join.round_ == round) next(std::forward<decltype(results)>(results)...);
    });
  }

  // Like a handler from `then`, `done` runs only if the join still wants the outcome.
  void associate(AssociationRequest request, Completion done);
  void connectToTetherDevice(Completion done);
  bool isAssociating() const { return association_.has_value(); }
  /// Keeps a question to the user open until the join abandons its work.
  void hold(std::shared_ptr<void> question) { question_ = std::move(question); }

  /// Stops the association that is under way, withdraws the question, and voids all handlers from `then`.
  void abandonWork();
  /// Only the first call of these three counts. It may destroy the join.
  void finish(Outcome outcome);
  void cancel();     ///< The user has cancelled it.
  void interrupt();  ///< Something else has, such as a newer join.

 private:
  bool hasEnded() const { return !onEnd_; }
  Completion afterAssociation(Completion done);

  RdWiFiClient& wifi_;
  Completion onEnd_;
  std::uint32_t round_ = 0;  ///< Counts the calls of `abandonWork`.
  std::optional<AssociationID> association_;
  std::shared_ptr<void> question_;
};

bool isCancellation(const Outcome& outcome);

}  // namespace zevovaze
