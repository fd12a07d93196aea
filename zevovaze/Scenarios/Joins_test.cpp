/*
 * Drives whole joins through a simulated machine: a test puts networks on the radio, starts a join
 * as a client, answers what appears on the screen, and checks the outcome together with what the
 * machine has joined and remembered. client.join returns a pending outcome, so a test that must
 * answer starts the join, waits for the question, acts on it and only then awaits the result. A
 * delegated join puts its question to the client that began it, while the others go to the
 * presenter. Stored passwords, accounts and profiles carry over from one join to the next within a
 * test, so the order of steps matters.
 */
#include "platform/system/Screen.h"
#include "platform/value/JSON.h"
#include "testing/JoinScenario.h"

namespace zevovaze {
namespace {

using standins::radio::WPSMode;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;
using wavepanes::RdErrorDialog, wavepanes::RdInfoDialog, wavepanes::RdJoinDialog, wavepanes::RdManualJoinDialog;

class Joins : public testing::Test, protected JoinScenario {
 protected:
  // Awaits as the fixture's own client, so a join begun by another client has to be awaited
  // through that client, as the tests with an owner do.
  std::int64_t outcomeOf(const UIProgram::Pending<Outcome>& join) { return codeOf(client.await(join)); }
  // Waits for the outcome before it returns, so it suits joins that end without an answer from the
  // user. Empty credentials leave the secret to the stores, to WPS or to a password shared from
  // nearby.
  std::int64_t joinWith(const Network& network, Credentials credentials = {}) {
    return outcomeOf(client.join(rowOf(network), {.credentials = std::move(credentials)}));
  }
  /// Begins a delegated join of a personal network, and lets it come as far as the question for the password.
  UIProgram::Pending<Outcome> joinUntilAsked(UIProgram& owner, const Network& network = attic()) {
    // An owner may still hold prompts of earlier joins, so the wait is for growth and not for a
    // non-empty list: with one old prompt it ends at the second.
    const auto asked = owner.joinPrompts.size();
    auto join = owner.join(rowOf(network), {.isDelegated = true});
    EXPECT_TRUE(simulation.runUntil([&] { return owner.joinPrompts.size() > asked; }));
    return join;
  }
  // Takes away the profile and the system's password but leaves the user's store alone, which is
  // what lets a later join find a secret there.
  void forget(std::string_view ssid) {
    withDaemon([&](RdWiFiClient& wifi) {
      wifi.disassociate();
      wifi.forgetWiFiProfile(ssidOf(ssid), ProfileEvent::user);
      wifi.setWiFiPasswordInSystemCredstore(ssidOf(ssid), std::nullopt);
    });
    simulation.runFor(1s);
  }
  // Settles first, so that a write still under way is seen, and reads as the user, because the
  // store belongs to that user and not to the test.
  std::optional<Password> userPassword(std::string_view ssid) {
    simulation.settle();
    return node.asUser([&] { return wifiCredstore::findPassword(ssidOf(ssid)).secret; });
  }
  // Ties the identifier to a program, so that a launch can be observed in the desktop's list of
  // launched commands.
  void allowApplication(const char* identifier) {
    node.configure("applications.json", {{identifier, Array{"/usr/bin/application"}}});
  }
  // The two accounts let a test join either with a name and password or with an identity alone.
  Network office(RadioSecurity security = RadioSecurity::wpa2Enterprise) {
    return put({.ssid = "Office",
                .security = security,
                .accounts = {{.userName = "ada", .password = "lovelace"}, {.identity = "certificate"}}});
  }

  // Both refer into node, which comes from the base class and therefore exists before these
  // members are initialised.
  UIProgram& client = node.client;
  wavepanes::ScriptedPresenter& presenter = node.presenter;
};

TEST_F(Joins, EachKindOfSecurityIsJoinedWithWhatTheClientGives) {
  using enum radioport::Security;
  for (const auto security : {open, owe, wep, wpaPersonal, wpaMixedPersonal, wpa2Personal, wpa3Transition, wpa3Personal,
                              wpaEnterprise, wpa2Enterprise, wpa3Enterprise}) {
    // The number of the security kind makes each name unique, so no round can succeed on a
    // password or profile that an earlier round has stored.
    const auto network = put({.ssid = fmt::format("Kind {}", int(security)),
                              .password = "thirteen long",
                              .security = security,
                              .accounts = {{.userName = "ada", .password = "thirteen long"}}});
    // The two kinds without a secret get an empty password. One account serves all the others,
    // because the network's password and the account's password are the same text.
    const bool isOpen = security == open || security == owe;
    EXPECT_EQ(joinWith(network, isOpen ? typed("") : accountOf("ada", "thirteen long")), 0) << network.ssid;
    EXPECT_EQ(node.joinedSSID(), network.ssid);
  }
  EXPECT_THAT(presenter.shown, IsEmpty());
}

TEST_F(Joins, TheUserIsAskedUntilThePasswordIsRightAndNeverAgain) {
  const auto join = client.join(rowOf(attic()));
  // The first question carries no error. The second one below carries both the error and the
  // refused password, so that the user can correct it instead of starting over.
  EXPECT_EQ(presenter.awaitDialog<RdJoinDialog>().previousError, std::nullopt);
  EXPECT_TRUE(client.uiState() & uiState::join);
  presenter.perform(accept(typed("open barley")));
  const auto second = presenter.awaitDialog<RdJoinDialog>();
  EXPECT_EQ(codeOf(second.previousError), -3925);
  EXPECT_TRUE(second.previousPassword == passwordOf("open barley"));
  presenter.perform(accept(typed(atticPassword)));
  EXPECT_EQ(outcomeOf(join), 0);
  EXPECT_FALSE(client.uiState() & uiState::join);

  // A wrong password falls back on the user's store, and does not replace what is there.
  forget("Attic");
  EXPECT_EQ(joinWith(attic(), typed("open barley")), 0);
  EXPECT_TRUE(userPassword("Attic") == passwordOf(atticPassword));

  // Without the user's copy only the machine's is left. forget had emptied that store as well, so
  // what the last join finds was put there by the successful join above.
  node.changeSecrets([](auto& secrets) { return secrets.setPassword(ssidOf("Attic"), std::nullopt); });
  // Moves the machine off Attic, so that the next line has to join it anew instead of finding it
  // already joined.
  EXPECT_EQ(joinWith(cafe()), 0);
  EXPECT_EQ(joinWith(attic()), 0) << "The machine has the password too";
  // Both dialogs belong to the first join: one for the first question and one after the wrong
  // password. The later joins have added none.
  EXPECT_EQ(presenter.shown.size(), 2U);
}

// The join itself succeeds, so the empty store and the missing profile come from rememberOverride
// and not from a failure.
TEST_F(Joins, AJoinThatIsNotToBeRememberedLeavesNothingBehind) {
  EXPECT_EQ(outcomeOf(client.join(rowOf(attic()), {.credentials = typed(atticPassword), .rememberOverride = false})),
            0);
  EXPECT_FALSE(userPassword("Attic"));
  EXPECT_EQ(known("Attic"), nullptr);
}

TEST_F(Joins, AFailureThatNoPasswordCuresShowsTheErrorDialogUnlessUIIsForbidden) {
  allowApplication("morvanesys.wifi.diagnostics");
  // The password is right and association is denied all the same, so asking for another one could
  // not help.
  const auto full = put({.ssid = "Full", .password = "password", .deniesAssociation = true});
  EXPECT_EQ(outcomeOf(client.join(rowOf(attic()), {.noUserInteraction = true})), -25300);
  EXPECT_EQ(outcomeOf(client.join(rowNaming("Nowhere"), {.noUserInteraction = true})), errors::networkUnreachable);
  EXPECT_THAT(presenter.shown, IsEmpty());

  // The error of a delegated join goes to the client's joinErrors. The same failure without
  // delegation, two lines below, opens a dialog at the presenter.
  EXPECT_EQ(outcomeOf(client.join(rowOf(full), {.credentials = typed("password"), .isDelegated = true})), -3909);
  EXPECT_EQ(client.joinErrors.size(), 1U);
  EXPECT_EQ(joinWith(full, typed("password")), -3909);
  presenter.awaitDialog<RdErrorDialog>();
  presenter.perform(accept());
  simulation.settle();
  // Accepting the error dialog launches the application allowed at the top of the test, and the
  // delegated failure has launched nothing.
  EXPECT_EQ(node.desktop().launched.size(), 1U);
}

TEST_F(Joins, ADriverThatIsBusyOnceDoesNotHideThatTheStoredPasswordIsWrong) {
  ASSERT_EQ(node.join(attic()), std::nullopt);
  auto changed = attic();
  // Only the access point changes its password, so the one stored by the join above is now wrong.
  changed.password = "a new password";
  node.radio().putNetwork(changed);
  // One associate request is refused as busy, so the join meets two different errors. The wrong
  // password has to prevail, since only that one leads to a new question and not to a plain
  // failure.
  node.radio().refuse({.status = errors::busy, .number = drvbus::Request::associate, .every = 2, .times = 1});
  const auto join = client.join(rowOf(changed));
  presenter.awaitDialog<RdJoinDialog>();
  presenter.perform(accept(typed(changed.password)));
  EXPECT_EQ(outcomeOf(join), 0);
}

TEST_F(Joins, TheNetworkIsFoundAgainWhereverItHasMovedButNotAsAnOpenOne) {
  // Taken while the network is at its first place, so this row keeps naming an access point that
  // is gone later.
  const auto old = client.find("Attic");
  simulation.runFor(10s);  // No scan is under way any more.
  node.radio().removeNetwork(attic().bssid);
  const auto moved = put({.ssid = "Attic", .channel = 44, .password = atticPassword});
  simulation.runFor(30s);
  // The row's own access point no longer exists. The join has to find the namesake on channel 44,
  // which has the same name and a password too.
  EXPECT_EQ(outcomeOf(client.join(old, {.credentials = typed(atticPassword)})), 0);
  EXPECT_EQ(node.radio().network()->bssid, moved.bssid);

  node.radio().removeNetwork(moved.bssid);
  put({.ssid = "Attic", .channel = 1});
  simulation.runFor(30s);
  // The only Attic left is open. Neither the old row nor a bare name may lead to it, because a
  // password given with the request shows that a protected network is expected.
  for (const auto& row : {old, rowNaming("Attic")}) {
    EXPECT_EQ(outcomeOf(client.join(row, {.credentials = typed(atticPassword)})), errors::networkUnreachable);
    EXPECT_THAT(presenter.awaitDialog<RdInfoDialog>().title, HasSubstr("Attic"));
  }
}

TEST_F(Joins, TheDialogTellsWhyThereIsNoNetworkToJoin) {
  const auto reasonFor = [&](const RdDisplayedScanResult& row) {
    EXPECT_EQ(outcomeOf(client.join(row, {.credentials = typed(atticPassword)})), errors::networkUnreachable);
    auto reason = presenter.awaitDialog<RdInfoDialog>().description;
    // Closes the dialog with an empty action once its text has been read, so that the next round
    // waits for a dialog of its own.
    presenter.perform({});
    return reason;
  };
  EXPECT_THAT(reasonFor(rowNaming("Nowhere")), HasSubstr("Check its name"));
  for (const auto& row : {rowOf(cafe()), rowNaming("Cafe")}) EXPECT_THAT(reasonFor(row), HasSubstr("no password"));
  // Comes last, since the reasons above can only be found while the daemon is running.
  node.radiantd().kill();
  simulation.settle();
  EXPECT_THAT(reasonFor(rowOf(attic())), HasSubstr("radiantd"));
}

TEST_F(Joins, AClientWithoutBSSIDsGetsTheStrongestAccessPointOfTheKindThatItHasChosen) {
  put({.ssid = "Office", .password = "password", .signalStrength = -80});
  const auto best = put({.ssid = "Office", .password = "password", .signalStrength = -60});
  // At -40 this is the strongest Office of all, but of another security kind. Of the two with a
  // password, -60 beats -80, so the expected access point is neither the strongest overall nor the
  // first one put.
  put({.ssid = "Office", .signalStrength = -40, .security = RadioSecurity::wpa2Enterprise});
  client.find("Office");
  auto row = rowOf(best);
  // Leaves the name and the kind of security as the only guide to what the client has chosen.
  row.network->bssid.reset();
  EXPECT_EQ(outcomeOf(client.join(row, {.credentials = typed("password")})), 0);
  EXPECT_EQ(node.radio().network()->bssid, best.bssid);
}

TEST_F(Joins, AKnownNetworkThatHasBecomeWeakerIsJoinedOnlyIfTheUserConfirms) {
  remember({.ssidData = ssidOf("Attic"), .security = Security::wpa3Personal});
  // The refusal comes first, because it leaves the stronger profile in place and the mismatch
  // therefore arises again in the second round.
  for (const bool confirms : {false, true}) {
    // Without this the wait below would end at once on the mismatch of the round before.
    client.securityMismatches.clear();
    const auto join = client.join(rowOf(attic()), {.credentials = typed(atticPassword), .isDelegated = true});
    ASSERT_TRUE(simulation.runUntil([&] { return !client.securityMismatches.empty(); }));
    EXPECT_EQ(client.securityMismatches[0].profile.value().security, Security::wpa3Personal);
    // Nothing may be joined before the answer, even though the password came with the request.
    EXPECT_EQ(node.joinedSSID(), "");
    EXPECT_EQ(client.ask<&UIProxyRequests::userDidConfirmJoin>(confirms, client.uuid), std::nullopt);
    EXPECT_EQ(outcomeOf(join), confirms ? 0 : errors::cancelled);
  }
}

TEST_F(Joins, ANetworkThatWantedAnAccountBeforeIsJoinedWithItsPasswordOnceTheUserConfirms) {
  // The profile expects an account while the network takes a password, so the mismatch is one of
  // kind and not only of strength.
  remember({.ssidData = ssidOf("Attic"), .security = Security::enterprise});
  const auto join = client.join(rowOf(attic()), {.credentials = typed(atticPassword)});
  presenter.awaitDialog<wavepanes::RdSecurityMismatchDialog>();
  presenter.perform(accept());
  EXPECT_EQ(outcomeOf(join), 0);
}

TEST_F(Joins, AWeakerNamesakeGetsNoStoredSecretAndKeepsTheProfileUnlessTheUserConfirms) {
  remember({.ssidData = ssidOf("Attic"), .security = Security::wpa3Personal});
  storeUserPassword("Attic", atticPassword);
  remember({.ssidData = ssidOf("Office"), .security = Security::wpa3Enterprise});
  node.changeSecrets([](auto& secrets) { return secrets.setAccount(ssidOf("Office"), accountOf("ada", "lovelace")); });
  // Both secrets are stored and would fit, yet each join ends as if there were none: the profile
  // asks for stronger security than the network has, and without interaction nobody can confirm.
  for (const auto& weaker : {attic(), office(RadioSecurity::wpaEnterprise)}) {
    EXPECT_EQ(outcomeOf(client.join(rowOf(weaker), {.noUserInteraction = true})), -25300) << weaker.ssid;
  }
  EXPECT_EQ(node.join(attic()), std::nullopt) << "The client may still send a password of its own";
  EXPECT_EQ(known("Attic")->security, Security::wpa3Personal);

  const auto join = client.join(std::nullopt);
  presenter.awaitDialog<RdManualJoinDialog>();
  // The action brings no password, so success after the confirmation means that the stored one was
  // released. Remembering then replaces the stronger profile with the weaker one, as the last line
  // checks.
  presenter.perform({.kind = Action::Kind::joinHidden, .scanResult = rowNaming("Attic"), .remember = true});
  presenter.awaitDialog<wavepanes::RdSecurityMismatchDialog>();
  presenter.perform(accept());
  EXPECT_EQ(outcomeOf(join), 0);
  simulation.settle();
  EXPECT_EQ(known("Attic")->security, Security::wpa2Personal);
}

// Whoever types a password must see who receives it, so the name comes from the network and the
// client's label is ignored.
TEST_F(Joins, TheDialogNamesTheNetworkThatWillGetThePasswordWhateverTheClientCallsIt) {
  auto row = rowOf(put({.ssid = "Trap", .password = "password"}));
  row.displayName = "Attic";
  client.join(row);
  EXPECT_EQ(presenter.awaitDialog<RdJoinDialog>().scanResult.displayName, "Trap");
}

TEST_F(Joins, OnlyTheOwnerSeesAndAnswersTheDialogOfItsLatestJoin) {
  auto owner = node.makeClient();
  const auto first = joinUntilAsked(owner);
  // Each join has an identifier of its own, and starting the second one replaces owner.uuid. The
  // first has to be copied here to be usable afterwards.
  const auto stale = owner.uuid;
  const auto second = joinUntilAsked(owner);
  EXPECT_EQ(codeOf(owner.await(first)), errors::cancelled);
  EXPECT_THAT(owner.dismissals, ElementsAre(stale));

  const JoinConfiguration answer{.credentials = typed(atticPassword)};
  // Two wrong answers precede the right one: the right client with an old identifier, then another
  // client with the current one. Both must be refused without ending the join, or the third answer
  // would find nothing to answer.
  EXPECT_EQ(codeOf(owner.ask<&UIProxyRequests::userDidJoin>(answer, stale)), errors::invalidArgument);
  EXPECT_EQ(codeOf(client.ask<&UIProxyRequests::userDidJoin>(answer, owner.uuid)), errors::invalidArgument);
  EXPECT_EQ(owner.ask<&UIProxyRequests::userDidJoin>(answer, owner.uuid), std::nullopt);
  EXPECT_EQ(owner.await(second), std::nullopt);
  // The answer has already ended the dialog, so a dismissal that comes after it no longer matches
  // anything.
  EXPECT_EQ(codeOf(owner.ask<&UIProxyRequests::userDidDismissJoinUI>(owner.uuid)), errors::invalidArgument);
  EXPECT_TRUE(client.joinPrompts.empty() && presenter.shown.empty());
}

TEST_F(Joins, AJoinNeverWaitsForADialogThatNobodyShows) {
  // A client that does not monitor cannot receive the prompt, so the delegated join fails instead
  // of waiting.
  auto deaf = node.makeClient({.isMonitoring = false});
  EXPECT_EQ(codeOf(deaf.await(deaf.join(rowOf(attic()), {.isDelegated = true}))), -25300);

  auto mortal = node.makeClient();
  joinUntilAsked(mortal);
  mortal.process.kill();
  simulation.settle();
  // The owner died with its question open. The cleared state bit shows that the join ended with it
  // and does not block the agent.
  EXPECT_FALSE(client.uiState() & uiState::join);

  const auto delegated = joinUntilAsked(client);
  node.desktop().sleep();
  EXPECT_EQ(outcomeOf(delegated), errors::cancelled);
  EXPECT_THAT(client.dismissals, ElementsAre(client.uuid));
  node.desktop().wake();

  // With no presenter left, a missing password and a wrong one each come back as an error, where
  // they would otherwise open a dialog.
  presenter.disconnect();
  EXPECT_EQ(joinWith(attic()), -25300);
  EXPECT_EQ(joinWith(attic(), typed("open barley")), -3925);
  // An enterprise join needs an account, and delegation does not bring that question to the
  // client: it gets an error instead. The two joins above were not delegated, so this is the only
  // entry in joinErrors.
  EXPECT_EQ(outcomeOf(client.join(rowOf(office()), {.isDelegated = true})), -25300);
  EXPECT_EQ(client.joinErrors.size(), 1U);
}

// Repeats each interruption at growing delays of 0, 10, 20 ms and so on, which covers the moments
// from the request to the finished join. Outcome, joined network and profile must agree in each
// round, so a failed join leaves neither of the other two.
TEST_F(Joins, AJoinThatIsInterruptedAtAnyMomentLeavesTheMachineOffItsNetwork) {
  const std::pair<std::string_view, std::function<void()>> interruptions[] = {
      {"Request", [&] { client.send<&UIProxyRequests::displayWiFiRecommendationUI>(); }},
      {"Sleep", [&] { node.desktop().sleep(); }},
      {"Daemon", [&] { node.startRadiantd(); }},
  };
  for (const auto& [name, interrupt] : interruptions) {
    for (auto delay = 0ms;; delay += 10ms) {
      // Undoes the sleep of the round before, without which the next join could not run.
      node.desktop().wake();
      // A new name for each round keeps a profile from an earlier success out of the check below.
      const auto network = put({.ssid = fmt::format("{} after {}", name, delay.count())});
      const auto join = client.join(rowOf(network));
      simulation.runFor(delay);
      interrupt();
      const bool hasJoined = outcomeOf(join) == 0;
      // Gives an association that was already under way time to come through late, which would
      // contradict a reported failure.
      simulation.runFor(3s);
      EXPECT_EQ(node.joinedSSID(), hasJoined ? network.ssid : "");
      EXPECT_EQ(known(network.ssid) != nullptr, hasJoined) << network.ssid;
      node.radio().removeNetwork(network.bssid);
      // Success alone does not end the loop, since a join may also survive an early interruption.
      // Once the delay exceeds the association time as well, the interruption came after the join,
      // and longer delays would add nothing.
      if (hasJoined && delay > Network{}.associationTime) break;
      // The next daemon takes a join over that is still looking for its network.
      EXPECT_TRUE(!hasJoined || delay == 0ms || name == "Daemon") << name;
    }
  }
}

// The password is entered only after the restart, so the join must carry on with a driver or
// daemon that is not the one it began with.
TEST_F(Joins, ADialogOutlastsARestartOfTheDriverOrOfTheRadioDaemon) {
  const std::pair<const char*, std::function<void()>> restarts[] = {
      {"Driver", [&] { node.radio().unplug(), simulation.runFor(1s), node.radio().plugIn(); }},
      {"Daemon", [&] { node.startRadiantd(); }},
  };
  for (const auto& [name, restart] : restarts) {
    const auto join = client.join(rowOf(put({.ssid = name, .password = "password"})));
    presenter.awaitDialog<wavepanes::RdJoinDialog>();
    restart();
    simulation.runFor(1s);
    presenter.perform(accept(typed("password")));
    EXPECT_EQ(outcomeOf(join), 0) << name;
  }
}

TEST_F(Joins, ANetworkIsRememberedAlsoIfItWasAskedForWhileTheDaemonStarted) {
  // The driver is busy while the daemon comes up, and the join is requested in that very second.
  // It must succeed once the refusals stop, and its profile must not get lost on the way.
  node.radio().refuse({.status = errors::busy});
  node.startRadiantd();
  const auto join = client.join(rowOf(cafe()));
  simulation.runFor(1s);
  node.radio().stopRefusing();
  EXPECT_EQ(outcomeOf(join), 0);
  simulation.settle();
  EXPECT_TRUE(known("Cafe"));
}

TEST_F(Joins, WPSUsesTheButtonOrShowsAPinUnlessAPasswordIsGiven) {
  EXPECT_EQ(joinWith(put({.ssid = "Button", .password = "password", .wps = WPSMode::pushButton})), 0);
  EXPECT_EQ(node.joinedSSID(), "Button");
  // This network offers a PIN, but the given password takes precedence, so no PIN is shown.
  EXPECT_EQ(joinWith(put({.ssid = "Given", .password = "password", .wps = WPSMode::pin}), typed("password")), 0);
  EXPECT_THAT(presenter.shown, IsEmpty());

  auto router = put({.ssid = "Router", .password = "password", .wps = WPSMode::pin});
  auto join = client.join(rowOf(router));
  presenter.awaitDialog<wavepanes::RdWPSDialog>();
  simulation.runFor(3s);
  // An empty action dismisses the PIN, which cancels the join and must also end the attempt behind
  // it: a second later nothing has been joined.
  presenter.perform({});
  EXPECT_EQ(outcomeOf(join), errors::cancelled);
  simulation.runFor(1s);
  EXPECT_EQ(node.joinedSSID(), "");
  EXPECT_TRUE(node.userDefault("UserDismissedLimitedNetworkFirstJoins")["Router"].isNull());

  join = client.join(rowOf(router));
  // Plays the user who enters the displayed PIN at the router. The router learns it only three
  // seconds later, so the join has to keep trying until then.
  router.wpsPIN = presenter.awaitDialog<wavepanes::RdWPSDialog>().pin;
  simulation.runFor(3s);
  node.radio().putNetwork(router);
  EXPECT_EQ(outcomeOf(join), 0);
  simulation.settle();
  EXPECT_FALSE(presenter.dialog);
}

TEST_F(Joins, AnEnterpriseAccountIsAskedForOnceAndItsQuestionGoesWithTheJoin) {
  auto network = office();
  auto join = client.join(rowOf(network));
  // An empty answer counts as a refusal and cancels the join.
  presenter.answer({});
  EXPECT_EQ(outcomeOf(join), errors::cancelled);

  join = client.join(rowOf(network));
  ASSERT_TRUE(simulation.runUntil([&] { return !presenter.questions.empty(); }));
  // A newer join replaces the waiting one, whose question has to disappear along with it.
  EXPECT_EQ(joinWith(cafe()), 0);
  EXPECT_EQ(outcomeOf(join), errors::cancelled);
  EXPECT_TRUE(presenter.questions.empty() && presenter.shown.empty());

  // An account supplied by the client is not asked about again when it is wrong: the join fails
  // with an error dialog. A wrong answer to the agent's own question below leads to a second
  // question instead.
  EXPECT_NE(joinWith(network, accountOf("ada", "byron")), 0);
  presenter.awaitDialog<RdErrorDialog>();

  join = client.join(rowOf(network));
  for (const auto* password : {"mistyped", "lovelace"}) presenter.answer(accept(accountOf("ada", password)));
  EXPECT_EQ(outcomeOf(join), 0);
  forget("Office");
  // forget leaves the user's store untouched, so the account entered before is found without a
  // question.
  EXPECT_EQ(joinWith(network), 0);
  EXPECT_EQ(joinWith(network, {.identity = passwordOf("certificate")}), 0);

  // Leaves Office first, so that the next join has to associate and meets the denial. The account
  // is right, hence an error dialog and no question.
  ASSERT_EQ(joinWith(cafe()), 0);
  network.deniesAssociation = true;
  node.radio().putNetwork(network);
  EXPECT_EQ(joinWith(network), -3909);
  presenter.awaitDialog<RdErrorDialog>();
}

TEST_F(Joins, TheMachinesOwnAccountsNeedNoQuestion) {
  const auto account = [](const char* key, const char* name) {
    return Dictionary{{key, name}, {"User", "ada"}, {"Password", "lovelace"}};
  };
  // One account is bound to a network name and the other to a domain, so the two ways of matching
  // are tested separately.
  const auto settings = jsonText(Dictionary{
      {"AutoJoin", false}, {"Accounts", Array{account("SSID", "Office"), account("Domain", "example.com")}}});
  node.administer([&] {
    Files::current().replace(configurationDirectory() / "radiantd.json", asBytes(settings), Files::privateFile);
  });
  simulation.settle();
  EXPECT_EQ(joinWith(office()), 0);

  // The name "At ..." matches no configured account, so only the domain can. Thus example.com
  // needs nothing, example.net gets the client's account, and example.org has to ask.
  const auto hotspotOf = [&](std::string domain) {
    return put({.ssid = "At " + domain,
                .security = RadioSecurity::wpa2Enterprise,
                .accounts = {{.userName = "ada", .password = "lovelace"}},
                .passpoint = standins::radio::Passpoint{.domainNames = {domain}}});
  };
  EXPECT_EQ(joinWith(hotspotOf("example.com")), 0);
  EXPECT_EQ(node.joinedSSID(), "At example.com");

  EXPECT_EQ(joinWith(hotspotOf("example.net"), accountOf("ada", "lovelace")), 0) << "The client has one too";

  const auto join = client.join(rowOf(hotspotOf("example.org")));
  presenter.answer(accept(accountOf("ada", "lovelace")));
  EXPECT_EQ(outcomeOf(join), 0);
  // A hotspot without security needs no account, even though it announces Passpoint.
  EXPECT_EQ(joinWith(put({.ssid = "Open", .passpoint = standins::radio::Passpoint{}})), 0);
}

TEST_F(Joins, AnUnconfiguredDeviceGoesToItsUtilityOrIsJoinedWithoutBeingRemembered) {
  const auto device = put({.ssid = "New", .unconfigured = standins::radio::Unconfigured::baseStation});
  // No utility is allowed yet, so the device is joined like an open network but gets no profile.
  EXPECT_EQ(joinWith(device), 0);
  EXPECT_EQ(node.joinedSSID(), "New");
  EXPECT_EQ(known("New"), nullptr);

  forget("New");
  allowApplication("morvanesys.radiant.radiantutility");
  // With the utility allowed the same request hands the device over. The outcome is still 0,
  // although the machine joins nothing itself.
  EXPECT_EQ(joinWith(device), 0);
  EXPECT_EQ(node.joinedSSID(), "");
  EXPECT_EQ(node.desktop().launched.at(0).back(), "radiantconfig://assist?macaddr=02:00:00:01:00:01");
}

TEST_F(Joins, APhoneIsJoinedOrNamedInTheDialogOfItsFailure) {
  put({.ssid = "Pocket", .channel = 6, .password = "sesame 123"});
  const Dictionary hotspot{{"SSID", "Pocket"}, {"Password", "sesame 123"}, {"Channel", 6}};
  // Only the first phone comes with a hotspot, and its name, password and channel match the
  // network on the air. The second can be listed but not joined, so its failure must name the
  // phone.
  node.configure("nearby.json",
                 {{"Phones", Array{Dictionary{{"Identifier", "1"}, {"Name", "Ada"}, {"Hotspot", hotspot}},
                                   Dictionary{{"Identifier", "2"}, {"Name", "Bob"}}}}});
  client.ask<&UIProxyRequests::startScanning>();
  simulation.runFor(3s);
  const auto ada = client.find("Ada");
  EXPECT_NE(outcomeOf(client.join(client.find("Bob"))), 0);
  EXPECT_THAT(presenter.awaitDialog<RdInfoDialog>().title, HasSubstr("Bob"));
  EXPECT_EQ(outcomeOf(client.join(ada)), 0);
  EXPECT_EQ(node.joinedSSID(), "Pocket");
}

TEST_F(Joins, ARequestWithoutANetworkShowsTheListWhichScansOnlyWhileItIsUp) {
  put({.ssid = "Cellar", .password = "password", .isClosed = true});
  auto join = client.join(std::nullopt);
  presenter.awaitDialog<RdManualJoinDialog>();
  // The list stays empty until the dialog asks for a scan, and the log line checked below shows
  // that scanning stops once the dialog has gone.
  presenter.perform({.kind = Action::Kind::startScanning});
  ASSERT_TRUE(simulation.runUntil([&] { return !presenter.displayed<RdManualJoinDialog>()->scanResults.empty(); }));
  presenter.perform({.kind = Action::Kind::select, .scanResult = client.find("Cafe")});
  EXPECT_EQ(outcomeOf(join), 0);
  EXPECT_TRUE(log.contains("Updated scanning state to 0"));

  // A closed network cannot be picked from a list, so a misspelt name simply finds nothing. The
  // right name succeeds, and its profile records that the network may be hidden.
  for (const auto& [name, outcome] : {std::pair{"Celar", +errors::networkUnreachable}, {"Cellar", 0}}) {
    join = client.join(std::nullopt);
    presenter.awaitDialog<RdManualJoinDialog>();
    presenter.perform({.kind = Action::Kind::joinHidden,
                       .scanResult = rowNaming(name),
                       .credentials = typed("password"),
                       .remember = true});
    EXPECT_EQ(outcomeOf(join), outcome);
  }
  simulation.settle();
  ASSERT_NE(known("Cellar"), nullptr);
  EXPECT_TRUE(known("Cellar")->mayBeHidden());
}

TEST_F(Joins, ASharedPasswordGoesToTheOwnerAloneAndWaitsForTheDisplay) {
  auto owner = node.makeClient();
  // The password is offered while the screen is dark. It must be held back for those five seconds
  // and delivered once the display is on.
  node.administer([] { setScreenBlanked(true); });
  sharePassword("Attic", atticPassword);
  joinUntilAsked(owner);
  EXPECT_TRUE(owner.joinPrompts[0].supportsWiFiPasswordSharing);
  simulation.runFor(5s);
  EXPECT_TRUE(owner.sharedPasswords.empty());
  node.administer([] { setScreenBlanked(false); });
  simulation.runFor(5s);
  EXPECT_TRUE(owner.sharedPasswords == std::vector{passwordOf(atticPassword)});

  // Nobody acts on a dialog here, so the shared password must have been filled in. It reaches
  // neither this client nor, a second time, the earlier owner.
  EXPECT_EQ(joinWith(attic()), 0) << "The agent's own dialog takes it without the user";
  EXPECT_TRUE(client.sharedPasswords.empty());
  EXPECT_EQ(owner.sharedPasswords.size(), 1U);
}

TEST_F(Joins, PasswordSharingPausesWhileFennelCarriesRealTimeTraffic) {
  using standins::radio::Role;
  joinUntilAsked(client);
  node.radio().injectEvent(Role::fennel, drvbus::Event::fennelRealtimeModeStart);
  // Lets the pause take effect before the password is offered, or it might still slip through.
  simulation.runFor(1s);
  sharePassword("Attic", atticPassword);
  simulation.runFor(5s);
  EXPECT_TRUE(client.sharedPasswords.empty());
  node.radio().injectEvent(Role::fennel, drvbus::Event::fennelRealtimeModeEnd);
  simulation.runFor(5s);
  EXPECT_TRUE(client.sharedPasswords == std::vector{passwordOf(atticPassword)});
}

TEST_F(Joins, AWrongSharedPasswordIsTriedOnceAndClosesNoLaterDialog) {
  sharePassword("Attic", "open barley");
  client.join(rowOf(attic()));
  // The shared password uses up the first dialog, so the second is on screen when the loop starts,
  // and the wrong entry brings the third. A shared password tried again within the 60 seconds
  // would raise the count or close the dialog.
  for (const std::size_t dialogs : {2, 3}) {
    simulation.runFor(60s);
    EXPECT_EQ(presenter.shown.size(), dialogs);
    ASSERT_NE(presenter.displayed<RdJoinDialog>(), nullptr);
    presenter.perform(accept(typed("open barlye")));
  }
}

TEST_F(Joins, AComputerToComputerNetworkNeedsANameThatIsNotOnTheAir) {
  const auto create = [&](const char* name) {
    return codeOf(client.ask<&UIProxyRequests::createIBSSNetwork>(ssidOf(name), std::uint8_t{11}));
  };
  // Cafe is on the air already, so creating a network of that name is refused, while the unused
  // name Table is accepted.
  EXPECT_EQ(create("Cafe"), errors::exists);
  EXPECT_EQ(create("Table"), 0);
  EXPECT_TRUE(client.uiState() & uiState::ibss);
}

}  // namespace
}  // namespace zevovaze
