#pragma once

#include "peerlinkdCore/Activities/ActivityTable.h"
#include "peerlinkdCore/Activities/UserNotifier.h"
#include "peerlinkdCore/Components/ActivityCoordinatorControls.h"

namespace peerlink {

/// Keeps what clients hold on the links: transactions, Fennel traffic registrations, their reservations and the
/// suspension of Fennel. Many clients may hold the same activity, while a link sees one request for each change.
///
/// The coordinator belongs to the peer-to-peer queue. A completion runs there once, possibly before the call returns,
/// unless its client has gone. Releasing what the client does not hold fails with `invalidRequest`.
class P2PActivityCoordinator final : public ActivityCoordinatorControls {
 public:
  using TransactionType = hopkit::PeerlinkSPITransactionType;
  using CodeCompletion = platform::UniqueFunction<void(PeerlinkError)>;

  /// `vidcastingChanged` is told when Vidcast begins or ends to stream over the infrastructure link.
  P2PActivityCoordinator(ActivityLinks links, std::function<void(bool)> vidcastingChanged);

  void beginTransaction(TransactionType type, const ActivityClient& client, CodeCompletion completion);
  void endTransaction(TransactionType type, const ActivityClient& client, CodeCompletion completion);
  void setFennelSuspendedState(bool isSuspended, const ActivityClient& client, Completion completion);
  void reserveTrafficRegistrations(const Registration& reservation, const ActivityClient& client,
                                   Completion completion);
  void unreserveTrafficRegistrations(const Registration& reservation, const ActivityClient& client,
                                     Completion completion);
  void updateTrafficRegistration(const Registration& registration, const ActivityClient& client, Completion completion);
  void joinTrafficRegistration(const Registration& registration, const ActivityClient& client,
                               Completion completion) override;
  /// Clearing AssistedDiscovery without a peer ends all registrations of that service, those of other clients too.
  void clearTrafficRegistration(const Registration& registration, const ActivityClient& client,
                                Completion completion) override;
  void endActivity(const Registration& registration) override;

  /// Gives back everything that a client held when it went.
  void releaseAll(const ActivityClient& client);
  /// Switches everything off. The work is on the links' queues when this returns, except where a link has yet to answer
  /// an earlier request.
  void deactivateAllActivities();

  std::vector<Registration> activeTrafficRegistrations() const;
  /// Gives the settings that the client has asked for last, or none if it does not hold the registration.
  std::optional<Registration::Settings> settingsHeldBy(const ActivityClient& client,
                                                       const Registration& registration) const;
  /// Counts the activities that are on or being switched.
  std::size_t activityCount() const { return activities_.size(); }

  UserNotifier& userNotifier() { return userNotifier_; }
  void showInfrastructureDisconnectOnRetroMode(const hopkit::FennelTrafficRegistrationService& service) override {
    userNotifier_.showInfrastructureDisconnectOnRetroMode(service);
  }

 private:
  /// Fails the request and gives null if the driver cannot keep the service's name, or if the client's user has too
  /// many activities.
  template <class Type>
  std::shared_ptr<Type> findOrAdd(const ActivityKey& key, const ActivityClient& client,
                                  const ActivityCompletion& completion);
  void release(const ActivityKey& key, ActivityRequest request);
  void revokeAllRegistrations(std::string_view service, const MsgportSession& client);
  ActivityCompletion customizedCompletion(const Registration& registration, const ActivityClient& client,
                                          Completion completion);
  void updateVidcastingOverInfrastructure();

  ActivityTable activities_;
  UserNotifier userNotifier_;
  const std::function<void(bool)> vidcastingChanged_;
  bool isVidcastingOverInfrastructure_ = false;
};

}  // namespace peerlink
