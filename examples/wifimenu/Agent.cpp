/*
 * Relays Wi-Fi joins and their dialogs between the agent service and forms on the terminal.
 * Requests go out over one connection, and the service calls back the object exported on it. While
 * a join awaits its answer, credentials and confirmations go back under its UUID. One form is
 * tracked at a time, in form_, so a new dialog, a dismissal or the join's answer withdraws the one
 * before.
 */
#include "examples/wifimenu/Agent.h"

#include "examples/wifimenu/Views.h"

namespace wifimenu {

using namespace platform::msgport;
using namespace wavekit;
using platform::UUID, wavepanes::Action;

std::shared_ptr<Agent> Agent::connect(const platform::SerialQueue& events, const platform::SerialQueue& terminal) {
  auto agent = std::make_shared<Agent>(terminal);
  // The agent must already be shared here, since the connection exports it to receive the
  // service's calls.
  agent->connection_ =
      Connection::open(Endpoint::ofThisUser(agentServiceName), events, ExportedObject::as<UIProxyEvents>(agent));
  agent->connection_->setInvalidationHandler([](Failure) { fail("kMenuNoAgent"); });
  agent->connection_->resume();
  return agent;
}

void Agent::expectSuccess(const Outcome& outcome) {
  // An Outcome that holds a value is an error; an empty one means success.
  if (outcome) fail("kMenuRequestFailed", outcome->description);
}

void Agent::watch() {
  // Until printedState_ has a value, printIfChanged() prints nothing.
  printedState_.emplace();
  // Monitoring starts before the query, so that a change between the two is still reported.
  ask<&Requests::startMonitoringEvents>();
  printIfChanged(ask<&Requests::queryWiFiUIState, UIStateBits>());
}

void Agent::didUpdateUIState(UIStateBits state, UIStateBits /*previous*/) {
  terminal_.async([this, state] { printIfChanged(state); });
}

void Agent::printIfChanged(UIStateBits state) {
  if (!printedState_ || printedState_ == describe(state)) return;
  printedState_ = describe(state);
  say("kMenuLine", *printedState_);
}

void Agent::join(const std::optional<RdDisplayedScanResult>& row, Completion done) {
  ask<&Requests::startMonitoringEvents>();  // Only a client that monitors is sent the dialogs of its join.
  auto answered = [this, done = std::move(done)](Answer<Outcome> answer) {
    withdrawForm();
    if (!std::holds_alternative<Outcome>(answer)) fail("kMenuNoAgent");
    done(std::get<Outcome>(answer));
  };
  connection_->call<&Requests::joinScanResult>(row, JoinConfiguration{.isDelegated = row.has_value()},
                                               std::move(answered));
}

void Agent::showJoinUI(JoinPrompt prompt, UUID join) {
  show(std::move(prompt), [this, join](Action action) {
    if (action.kind == Action::Kind::accept) return continueJoin(std::move(action.credentials), join);
    // Every action other than accept counts as a dismissal.
    connection_->call<&Requests::userDidDismissJoinUI>(join, wavekit::Reply<>{});
  });
}

void Agent::didReceiveSharedPassword(Password password, UUID join) {
  if (form_.expired()) return;  // The user has typed one already.
  // The open form goes first, so that it does not keep asking for a password that is already here.
  withdrawForm();
  terminal_.async([] { say("kMenuSharedPassword"); });
  continueJoin({.password = std::move(password)}, join);
}

void Agent::continueJoin(Credentials credentials, const UUID& join) {
  const JoinConfiguration configuration{.credentials = std::move(credentials), .isDelegated = true};
  connection_->call<&Requests::userDidJoin>(configuration, join, wavekit::Reply<>{});
}

void Agent::showSecurityMismatchUI(RdDisplayedScanResult row, UUID join) {
  show(wavepanes::RdSecurityMismatchDialog{std::move(row)}, [this, join](const Action& action) {
    // A refusal is sent too, as false.
    connection_->call<&Requests::userDidConfirmJoin>(action.kind == Action::Kind::accept, join, wavekit::Reply<>{});
  });
}

void Agent::showWPSUI(RdDisplayedScanResult row, std::string pin, UUID /*join*/) {
  show(wavepanes::RdWPSDialog{std::move(row), std::move(pin)});
}

void Agent::showErrorUI(RdDisplayedScanResult row, UUID /*join*/) { show(wavepanes::RdErrorDialog{std::move(row)}); }

void Agent::showInfoUI(std::string title, std::string description, UUID /*join*/) {
  show(wavepanes::RdInfoDialog{std::move(title), std::move(description)});
}

void Agent::dismissUI(UUID /*join*/) { withdrawForm(); }

void Agent::show(wavepanes::Dialog dialog, Form::ActionHandler onAction) {
  withdrawForm();
  form_ = Form::show(terminal_, std::move(dialog), std::move(onAction));
}

void Agent::withdrawForm() {
  // form_ is emptied before the lock, so a second call does nothing. A form that has already gone
  // locks to null and is skipped.
  if (const auto form = std::exchange(form_, {}).lock()) form->withdraw();
}

}  // namespace wifimenu
