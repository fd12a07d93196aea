/*
 * Carries out one join at a time, from the wish to the outcome. `begin` makes a run the current
 * one; its access point is found, its secret fetched and the association made, each step starting
 * the next when its answer comes. An 802.1X join may also pause until an agent brings an account
 * through `authenticate`. Success, failure, timeout and cancellation all leave through `end`,
 * which reports the outcome. The last success is kept in `standing_`, so that its client can still
 * take it back.
 */
#include "standins/radiantd/Joiner.h"

#include "WlanCtl/Morvane80211Status.h"
#include "platform/value/PropertyList.h"

namespace standins::radiantd {
namespace {

/// WPS takes up to two minutes, and an agent may take any time to answer.
constexpr auto longestJoin = 180s;
constexpr int wpa3KeyManagement = 8;  ///< The suite type of SAE.
// Also stands for a password that cannot be read and for an 802.1X account that neither the
// machine nor an agent can supply.
constexpr auto noSystemSecret = rawValue(CredentialStatus::itemNotFound);

}  // namespace

Joiner::Joiner(const SerialQueue& queue, DaemonMembers daemon, Handlers handlers)
    : queue_{queue}, daemon_{daemon}, handlers_{std::move(handlers)}, associator_{queue} {}

// Wraps the answer to an asynchronous step, so that it is dropped once the join has ended or
// another has replaced it. Wrap while the run is current. The closure shares ownership of the run,
// so a later run cannot have the same address and pass for it.
template <class Step>
auto Joiner::whileCurrent(Step step) {
  return [this, run = current_, step = std::move(step)](auto... result) mutable {
    if (run == current_) step(std::move(result)...);
  };
}

// A bad name is refused before the join under way is touched. A join with a phone skips this
// check, since its network is not known until the agent answers.
void Joiner::begin(Join join, Completion done) {
  if (!join.phone && !isValidSSID(join.request.network.ssidData)) return done(outcomeOf(kM11ParamErr));
  handlers_.willBegin(join);
  // The earlier client hears of the cancellation here, before the new run exists.
  if (current_) fail(errors::cancelled);
  // If an unfinished departure left this set, a later `leave` would cancel the new join but return
  // without leaving the network.
  isLeaving_ = false;

  current_ = std::make_shared<Run>(Run{std::move(join), std::move(done)});
  timeLimit_ = {longestJoin, queue_, [this] { fail(kM11TimeoutErr); }};
  daemon_.published.publish({.event = Event{EventType::joinDidStart}});
  // This comes after the start event, since `end` publishes a completion for every run and
  // listeners should see the two as a pair.
  if (!daemon_.monitor.link().isPowerOn) return fail(errors::poweredOff);
  current_->phone ? enableHotspot() : findAccessPoint();
}

// Has the user's agent switch on the phone's hotspot, then goes on as for any other network, with
// the name and password from the answer.
void Joiner::enableHotspot() {
  using Result = std::tuple<Outcome, std::optional<HotspotInfo>>;
  const auto enabled = [this](const msgport::Answer<Result>& answer) {
    if (!std::holds_alternative<Result>(answer)) return fail(errors::notConnected);
    const auto& [failure, hotspot] = std::get<Result>(answer);
    if (failure) return end(failure);
    // The name comes from outside and has not passed the check in `begin`.
    if (!hotspot || !isValidSSID(copyOf(asBytes(hotspot->name)))) return fail(kM11ParamErr);

    auto& request = current_->request;
    request.network = {.ssidData = copyOf(asBytes(hotspot->name))};
    if (!hotspot->password.empty()) {
      request.network.securities = {Security::wpa2Personal};
      request.authentication = authentication::Personal{hotspot->password};
    }
    // A network that others know must not count as a hotspot because a phone has its name.
    const auto* known = daemon_.known.find(request.network.ssidData);
    // Take a phone called Attic. If the administrator has joined a network Attic, a guest's pick
    // adds no hotspot, while the administrator's does. A name that is unknown, already a hotspot
    // or the user's own may be added by anyone.
    const bool isOfOthers = known != nullptr && !known->isPocketshare && known->userID != current_->userID;
    if (!isOfOthers || current_->isByAdministrator) {
      daemon_.known.addHotspot({request.network.ssidData, current_->phone->deviceIdentifier});
    }
    findAccessPoint();
  };
  const auto phone = *current_->phone;
  daemon_.agents.of(current_->userID).call<&UserAgent::enableTetherDevice>(phone, whileCurrent(enabled));
}

/// The radio gets the daemon's own record of the access point, never what a client says about it.
void Joiner::findAccessPoint() {
  auto& wanted = current_->request.network;
  auto* personal = std::get_if<authentication::Personal>(&current_->request.authentication);
  // Clients send the empty text field of a form also for an open network.
  if (personal != nullptr && personal->password && personal->password->empty()) personal->password.reset();
  // An open access point could otherwise pass for the network that a password belongs to.
  if (personal != nullptr && personal->password && familyOf(wanted.securityType()) != SecurityFamily::personal) {
    // If a client gives a name and a password but no security, any personal security will do from
    // here on, and an open namesake will not.
    wanted.securities = {Security::personal};
  }
  // A cached access point spares the scan. Otherwise the scan fills the cache, and the same search
  // is repeated there with the same demands on the security.
  if (const auto* cached = daemon_.scanner.cache().find(wanted)) return fetchSecret(*cached);
  const auto scanned = [this](const Outcome& failure, const auto&) {
    if (failure) return end(failure);
    const auto* found = daemon_.scanner.cache().find(current_->request.network);
    found != nullptr ? fetchSecret(*found) : fail(errors::networkUnreachable);
  };
  // The ticket lets `end` cancel this scan together with the join.
  daemon_.scanner.scan({.ssids = {wanted.ssidData}}, whileCurrent(scanned), current_->ticket);
}

// Holds its own reference to the run, because a branch below may end the join and clear `current_`
// while the visited request is still in use.
void Joiner::fetchSecret(const ScanCache::Entry& accessPoint) {
  const auto run = current_;
  const auto& network = accessPoint.network;
  auto& attempt = *run->attempt;
  attempt.record = accessPoint.record;
  // A namesake that offers WPA2 as well could otherwise get a proof of the password that lets it be guessed offline.
  const auto* known = daemon_.known.find(network.ssidData);
  // This applies to networks remembered as plain WPA3. One remembered as `wpa3Transition` may
  // still use WPA2.
  if (known != nullptr && known->security == Security::wpa3Personal &&
      network.matchesKnownNetworkSecurity(known->security)) {
    attempt.record.set("AUTH_SEL_OVERRIDE", wpa3KeyManagement);
  }
  std::visit(Overloaded{[&](const authentication::Personal& personal) {
                          attempt.password = personal.password;
                          associate();
                        },
                        [&](const authentication::WPS& wps) {
                          attempt.wps = wps;
                          associate();
                        },
                        [&](const authentication::Enterprise& enterprise) { use8021X(network, enterprise.account); },
                        [&](const authentication::Passpoint& passpoint) {
                          // The domain's account may be missing. `use8021X` then decides whether
                          // an agent can supply one.
                          if (!network.isPasspoint) return fail(kM11ParamErr);
                          use8021X(network, daemon_.settings.credentialsForDomain(passpoint.domainName));
                        },
                        [&](authentication::System) { useSystemSecret(network); }},
             run->request.authentication);
}

/// The machine's secrets never go to an access point that is weaker than the known one, which could be a trap for them.
void Joiner::useSystemSecret(const RdNetwork& network) {
  const auto* profile = daemon_.known.find(network.ssidData);
  // For a network known with WPA2, an open namesake ends here with the same status as a missing
  // password.
  if (profile == nullptr || !network.matchesKnownNetworkSecurity(profile->security)) return fail(noSystemSecret);
  if (familyOf(profile->security) == SecurityFamily::open) return associate();
  if (familyOf(profile->security) == SecurityFamily::enterprise) {
    return use8021X(network, daemon_.settings.credentialsForNetwork(network.ssidData));
  }
  // The answer comes later, so by then the join may have been cancelled, and the password must not
  // reach the attempt of another run.
  daemon_.known.findPassword(network.ssidData, whileCurrent([this](wifiCredstore::Found<Password> found) {
                               // A password that cannot be read is missing too, and the user can give it again.
                               if (!found.secret) return fail(noSystemSecret);
                               current_->attempt->password = std::move(found.secret);
                               associate();
                             }));
}

void Joiner::use8021X(const RdNetwork& network, std::optional<Credentials> account) {
  if (!network.matchesKnownNetworkSecurity(Security::enterprise)) return fail(kM11ParamErr);
  // Without an account the association is still worth starting if the join has a profile and its
  // user an agent, as `askForAccount` can then get one.
  if (!account && !(current_->profile && daemon_.agents.of(current_->userID))) return fail(noSystemSecret);
  // A user's own join may send a rejected account again.
  if (current_->isAutomatic && account && rejectedAccounts_.contains(*account)) return fail(errors::accessDenied);
  // Tells `succeed` that the success has proved an account and not a password.
  current_->attempt->uses8021X = true;
  current_->attempt->account = std::move(account);
  associate();
}

void Joiner::associate() {
  associator_.associate(current_->attempt, whileCurrent([this](std::int32_t status) { associated(status); }));
}

/// A client must see the link as the join has left it before it hears the outcome.
void Joiner::associated(std::int32_t status) {
  // Runs after the association and once more after an account has been accepted, so it judges the
  // link afresh each time.
  daemon_.monitor.refresh(whileCurrent([this, status] {
    const auto& link = daemon_.monitor.link();
    const auto& account = current_->attempt->account;
    // The next automatic join with this account is refused in `use8021X` before it reaches the
    // network.
    if (status == errors::accessDenied && account && current_->isAutomatic) rejectedAccounts_.add(*account);
    if (status != 0) return fail(status);
    const auto& wanted = current_->request.network.ssidData;
    // A status of 0 is not enough, as the link may have gone or moved to another network before it
    // was read.
    if (!link.network || link.network->ssidData != wanted) return fail(errors::notConnected);
    // A link that has its network but is not joined yet still lacks the 802.1X account.
    link.isJoined() ? succeed() : askForAccount();
  }));
}

// Asks the agent of the join's user for an account and leaves the run current. The account arrives
// through `authenticate`, and the time limit still applies.
void Joiner::askForAccount() {
  const auto run = current_;
  if (!run->profile) return fail(kM11UnspecifiedFailureErr);
  // From now on `authenticate` accepts an account, `linkChanged` ends the join if the network
  // goes, and `end` calls the agent off.
  run->awaitsAccount = true;
  const auto& profile = *run->profile;
  const auto association = run->ticket.association;
  const auto& interfaceName = daemon_.monitor.link().interfaceName;
  const auto agent = daemon_.agents.of(run->userID);
  // Only a failure ends the join. A good answer leaves it waiting for the account itself.
  Reply<> reply = whileCurrent([this](const msgport::Answer<Outcome>& answer) {
    if (const auto failure = outcomeOf(answer)) end(failure);
  });
  const bool mayAskUser = !run->usesStoredAccountOnly;
  if (profile.isPasspoint && mayAskUser) {
    agent.call<&UserAgent::startUserMode8021XWithPasspointDomainName>(association, profile.domainName, interfaceName,
                                                                      std::move(reply));
  } else if (profile.payloadIdentifier && mayAskUser) {
    const auto text = propertyListText(Dictionary{{eapolProfileAccountKey, *profile.payloadIdentifier}}).value_or("");
    agent.call<&UserAgent::startUserMode8021XWithProfile>(association, copyOf(asBytes(text)), interfaceName,
                                                          std::move(reply));
  } else {
    // If the user may not be asked, Passpoint and payload profiles come here as well, and their
    // domain or identifier takes the place of the SSID. With the identifier "P1" the request
    // carries "P1"; with none it carries the network's name.
    const auto account = profile.isPasspoint ? profile.domainName : profile.payloadIdentifier.value_or("");
    agent.call<&UserAgent::startUserMode8021XWithSSID>(
        association,
        UserMode8021XRequest{.interfaceName = interfaceName,
                             .ssid = account.empty() ? profile.ssidData : copyOf(asBytes(account)),
                             .disableUserInteraction = !mayAskUser,
                             .remember = true},
        std::move(reply));
  }
}

// Takes the account that `askForAccount` has asked for. The ticket has the default client, so it
// fits only a join of the daemon itself, and the user must be the one whose agent was asked.
void Joiner::authenticate(std::uint32_t userID, AssociationID association, Credentials account, Completion done) {
  const bool isAwaited = current_ && current_->awaitsAccount && current_->ticket == JoinTicket{{}, association};
  if (!isAwaited || current_->userID != userID) return done(outcomeOf(errors::notConnected));
  // The run is compared by hand, because `whileCurrent` would drop the answer and the agent must
  // get one even if the join has ended. A rejected account does not end the join, so the agent may
  // send another.
  associator_.authenticate(current_->attempt, std::move(account),
                           [this, run = current_, done = std::move(done)](std::int32_t status) {
                             if (status == 0 && run == current_) associated(status);
                             done(outcomeOf(status));
                           });
}

void Joiner::succeed() {
  auto& run = *current_;
  // One accepted account clears all rejections, so that the others may be tried automatically
  // again.
  if (run.attempt->uses8021X) rejectedAccounts_.clear();
  const auto& password = run.attempt->password;
  // Must come before `end`, since `revoke` later needs to know whether this join added the
  // network.
  run.hasAddedProfile = daemon_.recorder.record(run, daemon_.monitor.link(), password);
  // With WPS the user has not typed the password, so their own credential store gets it from here.
  if (run.attempt->wps && password && run.request.remember) {
    daemon_.agents.of(run.userID)
        .call<&UserAgent::setWiFiPasswordForUserCredstore>(*password, run.request.network.ssidData, Reply<>{});
  }
  // `end` clears `current_`, so the run is kept for `revoke` first.
  standing_ = current_;
  associator_.keepLink();
  end(std::nullopt);
}

// Needs a current run. When the machine's own secret was to be used, the status is turned into an
// error about that secret, except that a cancellation stays one.
void Joiner::fail(std::int32_t status) {
  const bool isSystem = std::holds_alternative<authentication::System>(current_->request.authentication);
  end(isSystem && status != errors::cancelled ? systemCredentialError(status) : outcomeOf(status));
}

void Joiner::end(const Outcome& outcome) {
  // Cleared first, so that late answers are dropped and the handlers and the client below may
  // begin another join.
  const auto run = std::exchange(current_, nullptr);
  timeLimit_ = {};
  daemon_.scanner.cancelIf([&](const JoinTicket& ticket) { return ticket == run->ticket; });
  // A failed attempt may have left an association behind. A successful one stands until `revoke`,
  // `leave` or another join.
  if (outcome) associator_.withdraw(run->attempt, departure());
  if (outcome && run->awaitsAccount) daemon_.agents.of(run->userID).call<&UserAgent::stopUserMode8021X>();
  logger.log("The join of '{}' has ended: {}", displayName(run->request.network.ssidData),
             outcome ? outcome->description : "success");
  daemon_.published.publish({.event = Event{EventType::joinDidComplete, run->isAutomatic}});
  handlers_.ended(*run, outcome);
  // Emptied before the call, so it runs once. After a success `standing_` still holds the run,
  // which would otherwise keep alive what the completion has captured.
  std::exchange(run->done, {})(outcome);
}

// Wraps the end of a step that gives up or changes the link. `then` hears the status only after
// the link has been read again, and idleness is checked after it, as it may have begun new work.
// `departures_` is a count because several departures can overlap.
Associator::Done Joiner::departure(Associator::Done then) {
  ++departures_;
  return [this, then = std::move(then)](std::int32_t status) mutable {
    daemon_.monitor.refresh([this, status, then = std::move(then)] {
      --departures_;
      then(status);
      if (!isBusy()) handlers_.becameIdle();
    });
  };
}

void Joiner::cancelIf(const std::function<bool(const Join&)>& isMeant) {
  if (current_ && isMeant(*current_)) fail(errors::cancelled);
}

// A client may cancel before or after the join has ended. The first case is a plain cancellation;
// the second takes down the link that still stands.
void Joiner::revoke(JoinTicket ticket) {
  cancelIf([&](const Join& join) { return join.ticket == ticket; });
  if (!standing_ || standing_->ticket != ticket) return;
  const auto run = std::exchange(standing_, nullptr);
  associator_.withdraw(run->attempt, departure());
  // A network that was known before the join stays known, even if the join has changed its record.
  if (run->hasAddedProfile) daemon_.known.forget(run->request.network.ssidData);
  handlers_.revoked();
}

void Joiner::leave() {
  if (current_) fail(errors::cancelled);
  // After this a late `revoke` finds nothing to undo and cannot disturb a later link.
  standing_.reset();
  // A second call during the departure adds nothing. `begin` and `startIBSS` clear the flag, so a
  // `leave` after them acts again.
  if (std::exchange(isLeaving_, true)) return;
  associator_.leave(departure([this](std::int32_t) { isLeaving_ = false; }));
}

// Makes no run, so neither the time limit nor `cancelIf` reaches it. The handlers get an empty
// `Join` in its place, and the client hears the status after the link has been read.
void Joiner::startIBSS(SSID ssid, std::uint8_t channel, Completion done) {
  handlers_.willBegin(Join{});
  if (current_) fail(errors::cancelled);
  isLeaving_ = false;
  associator_.startIBSS(std::move(ssid), channel, departure([this, done = std::move(done)](std::int32_t status) {
                          handlers_.ended(Join{}, outcomeOf(status));
                          done(outcomeOf(status));
                        }));
}

void Joiner::linkChanged() {
  const auto& link = daemon_.monitor.link();
  // Once the machine is on another network, `revoke` must no longer take the link down for the old
  // join.
  if (standing_ && !link.isJoinedTo(standing_->request.network.ssidData)) standing_.reset();
  if (current_ && !link.isPowerOn) fail(errors::poweredOff);
  // Before the association a missing network is normal, so it counts as a loss only while an
  // account is awaited. `current_` is tested again because the line above may have ended the run.
  if (current_ && current_->awaitsAccount && !link.network) fail(errors::notConnected);
}

}  // namespace standins::radiantd
