/*
 * Turns the requests of clients into calls on activities, which count their holders and switch the
 * links. A request's completion is first wrapped into the form that its kind of request takes. The
 * activity under the request's key is then found or added, and takes over the client and the
 * wrapped answer. Requests that fail a check are answered here and reach no link. Transitions in
 * the table come back through the callback set in the constructor, which works out whether Vidcast
 * streams over the infrastructure link.
 */
#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"

#include "peerlinkdCore/Activities/ActivityLog.h"
#include "peerlinkdCore/Activities/PlainActivities.h"
#include "peerlinkdCore/Activities/RegistrationActivity.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {
namespace {

using Kind = ActivityKey::Kind;

// Transactions take a bare code, so an outcome of none has to become `success`.
ActivityCompletion answeringWithCode(P2PActivityCoordinator::CodeCompletion completion) {
  return [completion = std::move(completion)](const ActivityOutcome& outcome) {
    completion(outcome ? outcome->code : PeerlinkError::success);
  };
}

ActivityCompletion answeringWithObject(P2PActivityCoordinator::Completion completion) {
  return [completion = std::move(completion)](const ActivityOutcome& outcome) {
    completion(outcome ? std::optional{outcome->object} : std::nullopt);
  };
}

}  // namespace

// The table's callback uses members that are built after the table. That works because it runs
// only on a transition, and the table starts empty.
P2PActivityCoordinator::P2PActivityCoordinator(ActivityLinks links, std::function<void(bool)> vidcastingChanged)
    : activities_{std::move(links), [this] { updateVidcastingOverInfrastructure(); }},
      vidcastingChanged_{std::move(vidcastingChanged)} {}

// When this gives null, the completion has already run, so callers just stop. It is taken by
// reference because the caller still needs it on success, to move it into the activation.
template <class Type>
std::shared_ptr<Type> P2PActivityCoordinator::findOrAdd(const ActivityKey& key, const ActivityClient& client,
                                                        const ActivityCompletion& completion) {
  // This comes before the table is asked, since an activity that is added must be activated at
  // once.
  if (!isServiceName(key.service)) {
    activityLogger.logError("Refusing an activity of a service whose name the driver cannot keep");
    completion(ActivityError{PeerlinkError::invalidRequest});
    return nullptr;
  }
  // The limit stops only new activities. A user for whom 64 are counted gets null for one more
  // key, but still finds an activity that is already in the table.
  auto activity = activities_.findOrAdd<Type>(key, client->userID());
  if (!activity) {
    activityLogger.logError("Refusing a new activity of {} because their user has too many", *client);
    completion(ActivityError{PeerlinkError::insufficientResources});
  }
  return activity;
}

// An activity that is off has left the table, so releasing it fails here. If it is there but the
// client does not hold it, the activity itself has to answer.
void P2PActivityCoordinator::release(const ActivityKey& key, ActivityRequest request) {
  if (const auto activity = activities_.find(key)) return activity->deactivate(std::move(request));
  request.completion(ActivityError{PeerlinkError::invalidRequest});
}

void P2PActivityCoordinator::beginTransaction(TransactionType type, const ActivityClient& client,
                                              CodeCompletion completion) {
  auto answer = answeringWithCode(std::move(completion));
  if (const auto activity =
          findOrAdd<TransactionActivity>({.kind = Kind::transaction, .transaction = type}, client, answer))
    activity->activate({client, std::move(answer)});
}

void P2PActivityCoordinator::endTransaction(TransactionType type, const ActivityClient& client,
                                            CodeCompletion completion) {
  release({.kind = Kind::transaction, .transaction = type}, {client, answeringWithCode(std::move(completion))});
}

void P2PActivityCoordinator::setFennelSuspendedState(bool isSuspended, const ActivityClient& client,
                                                     Completion completion) {
  auto answer = answeringWithObject(std::move(completion));
  // Resuming is a release of the client's hold, so it fails with `invalidRequest` if Fennel is not
  // suspended.
  if (!isSuspended) return release({Kind::suspension}, {client, std::move(answer)});
  if (const auto activity = findOrAdd<SuspensionActivity>({Kind::suspension}, client, answer))
    activity->activate({client, std::move(answer)});
}

void P2PActivityCoordinator::reserveTrafficRegistrations(const Registration& reservation, const ActivityClient& client,
                                                         Completion completion) {
  auto answer = customizedCompletion(reservation, client, std::move(completion));
  if (const auto activity =
          findOrAdd<ReservationActivity>(ActivityKey::of(Kind::reservation, reservation), client, answer)) {
    // The key leaves out the options, so the whole reservation is stored as well. This has to come
    // before `activate`, which may ask for the link operation at once.
    activity->configuration = reservation;
    activity->activate({client, std::move(answer)});
  }
}

void P2PActivityCoordinator::unreserveTrafficRegistrations(const Registration& reservation,
                                                           const ActivityClient& client, Completion completion) {
  release(ActivityKey::of(Kind::reservation, reservation), {client, answeringWithObject(std::move(completion))});
}

// Both channels must fit into 16 bits: 65535 passes, while 65536 is refused before an activity is
// added. The answer is wrapped before the checks, so the user is also notified of these refusals
// if the options ask for that.
void P2PActivityCoordinator::updateTrafficRegistration(const Registration& registration, const ActivityClient& client,
                                                       Completion completion) {
  const auto key = ActivityKey::of(Kind::registration, registration);
  auto answer = customizedCompletion(registration, client, std::move(completion));
  // Deskspan without a peer is reported as a success, but no activity is made and the client holds
  // nothing.
  if (key.service == hopkit::services::deskspan && !key.namesPeer()) return answer(std::nullopt);
  // A parked registration is changed without the driver, which could then neither set nor withdraw it.
  if (!std::in_range<std::uint16_t>(std::max(registration.preferredChannel, registration.secondaryPreferredChannel)))
    return answer(ActivityError{PeerlinkError::invalidRequest});
  if (const auto activity = findOrAdd<RegistrationActivity>(key, client, answer))
    activity->activate({client, std::move(answer), registration});
}

// Joining must not change a registration that others hold. If there is one, its own configuration
// is asked for again and the caller's is ignored; otherwise the caller's starts a new one.
void P2PActivityCoordinator::joinTrafficRegistration(const Registration& registration, const ActivityClient& client,
                                                     Completion completion) {
  const auto known = activities_.find(ActivityKey::of(Kind::registration, registration));
  updateTrafficRegistration(known ? known->state().configuration() : registration, client, std::move(completion));
}

void P2PActivityCoordinator::clearTrafficRegistration(const Registration& registration, const ActivityClient& client,
                                                      Completion completion) {
  const auto key = ActivityKey::of(Kind::registration, registration);
  auto answer = answeringWithObject(std::move(completion));
  // An activity under the exact key is preferred, even if the key names no peer. Only without one
  // does the missing peer get a special meaning below.
  if (const auto activity = activities_.find(key)) return activity->deactivate({client, std::move(answer)});

  if (key.namesPeer()) {
    activityLogger.logError("{} failed to clear traffic registration for {} to {} because invalid peer address",
                            *client, key.service, key.peer);
    return answer(ActivityError{PeerlinkError::invalidRequest});
  }
  if (key.service == hopkit::services::assistedDiscovery) {
    revokeAllRegistrations(key.service, *client);
  } else {
    activityLogger.logError(
        "{} failed to clear traffic registration for {} because the peer address was empty; return success to maintain "
        "compatibility",
        *client, key.service);
  }
  answer(std::nullopt);
}

// This ends the registrations whoever holds them; the client is only named in the log. `all` gives
// a copy, so the loop can go on while revoked activities leave the table.
void P2PActivityCoordinator::revokeAllRegistrations(std::string_view service, const MsgportSession& client) {
  auto registrations = activities_.all<RegistrationActivity>(Kind::registration);
  std::erase_if(registrations, [&](const auto& activity) { return activity->key().service != service; });
  if (registrations.empty()) {
    return activityLogger.logInfo(
        "Ignoring request to clear all traffic registrations for {} from {} because none were previously registered",
        service, client);
  }
  activityLogger.log("Clearing all ({} total) traffic registrations for {} because {} cleared with empty peer address",
                     registrations.size(), service, client);
  for (const auto& activity : registrations) activity->revoke();
}

void P2PActivityCoordinator::endActivity(const Registration& registration) {
  p2pMain().assertCurrent();
  const auto activity = activities_.find<RegistrationActivity>(ActivityKey::of(Kind::registration, registration));
  if (!activity) return;
  // A completion that registers again must get a new activity, or it would be given the link's answers to the old one.
  activities_.remove(activity->key());
  // The local pointer keeps the activity alive here, although the table has let go of it.
  // Transitions from now on find no such key, so an ended Vidcast stream counts as off.
  activity->endedByLink();
}

void P2PActivityCoordinator::releaseAll(const ActivityClient& client) {
  // Registrations go before the suspension, whose end would otherwise switch the link on for them once more.
  for (const auto kind : {Kind::registration, Kind::suspension, Kind::reservation, Kind::transaction}) {
    for (const auto& activity : activities_.all(kind)) activity->deactivateAll(client);
  }
}

// Unlike `releaseAll`, this does not ask who holds an activity, and it takes the suspension first.
void P2PActivityCoordinator::deactivateAllActivities() {
  for (const auto kind : {Kind::suspension, Kind::reservation, Kind::registration, Kind::transaction}) {
    for (const auto& activity : activities_.all(kind)) activity->forceDeactivate();
  }
}

auto P2PActivityCoordinator::activeTrafficRegistrations() const -> std::vector<Registration> {
  p2pMain().assertCurrent();
  std::vector<Registration> active;
  for (const auto& activity : activities_.all(Kind::registration)) {
    // The table also has activities that are still being switched, so each one is asked whether it
    // is on.
    if (activity->state().isOn()) active.push_back(activity->state().configuration());
  }
  return active;
}

// Only the service and the peer's address of `registration` matter, as they make up the key. The
// holder is found inside the activity, so its settings are copied out while `activity` keeps it
// alive.
auto P2PActivityCoordinator::settingsHeldBy(const ActivityClient& client, const Registration& registration) const
    -> std::optional<Registration::Settings> {
  const auto activity = activities_.find(ActivityKey::of(Kind::registration, registration));
  const auto* holder = activity ? activity->state().findHolder(client) : nullptr;
  return holder != nullptr ? std::optional{holder->settings} : std::nullopt;
}

/// Adds the notification of the user that the options may ask for.
ActivityCompletion P2PActivityCoordinator::customizedCompletion(const Registration& registration,
                                                                const ActivityClient& client, Completion completion) {
  auto answer = answeringWithObject(std::move(completion));
  if ((registration.options & hopkit::FennelTrafficRegistrationOption::notifyOnFailure) == 0) return answer;
  // The answer captures the user's ID rather than the client, so waiting for the link does not
  // keep the client alive. It does capture the coordinator, which must outlive it.
  return [this, userID = client->userID(), answer = std::move(answer)](const ActivityOutcome& outcome) {
    if (outcome) userNotifier_.showFailure(outcome->object, userID);
    answer(outcome);
  };
}

/// The Vidcast registration without a peer stands for a stream over the infrastructure link. That link counts each
/// report as a hold on its recovery, so it is told only of changes.
void P2PActivityCoordinator::updateVidcastingOverInfrastructure() {
  const auto stream = activities_.find({Kind::registration, hopkit::services::vidcast});
  // While a switch is under way the last report stands. A start that the link refuses thus goes
  // from off to off and is never reported.
  if (stream && stream->state().isInProgress()) return;
  const bool isVidcasting = stream && stream->state().isOn();
  // The new value is stored before the callback runs, so a call that comes back here from the
  // callback sees no change and does not report twice.
  if (std::exchange(isVidcastingOverInfrastructure_, isVidcasting) != isVidcasting) vidcastingChanged_(isVidcasting);
}

}  // namespace peerlink
