#include "zevovaze/Joining/JoinPaths.h"

#include "frameworks/wavekit/Functions.h"
#include "platform/text/Displayable.h"
#include "zevovaze/Joining/Dialogs.h"
#include "zevovaze/Joining/Join.h"
#include "zevovaze/Joining/PasswordSharing.h"
#include "zevovaze/Joining/Securities.h"

namespace zevovaze {
namespace {

using wavepanes::Action;

constexpr std::int32_t weakestHiddenNetworkRSSI = -96;

/// The beacon of a WEP network does not tell whether it wants an account, so the profile decides.
bool isEnterprise(const RdDisplayedScanResult& scanResult) {
  const auto& network = scanResult.network.value();
  const auto known = scanResult.profile ? scanResult.profile->security : Security::unknown;
  return needsAccount(network) ||
         (network.supportsSecurity(Security::wep) && (known == Security::dynamicWEP || known == Security::enterprise));
}

/// An attempt that had nothing to try tells least, and one whose password was rejected tells the user what to do.
int weightOf(const ErrorObject& error) { return lacksCredentials(error) ? 0 : mayBeWrongPassword(error) ? 2 : 1; }

}  // namespace

const JoinPaths::Path JoinPaths::openPath{
    .attempts = {&JoinAttempts::withoutPassword},
    .failureUI = &JoinPaths::failWithErrorDialog,
};
const JoinPaths::Path JoinPaths::unconfiguredPath{
    .attempts = {&JoinAttempts::withSetupUtility, &JoinAttempts::withoutPassword},
    .failureUI = &JoinPaths::failWithErrorDialog,
    .remember = false,
};
const JoinPaths::Path JoinPaths::passwordPath{
    .attempts = {&JoinAttempts::withGivenPassword, &JoinAttempts::withUserPassword,
                 &JoinAttempts::withSystemCredentials},
    .failureUI = &JoinPaths::askForPassword,
};
const JoinPaths::Path JoinPaths::wpsPath{
    .attempts = {&JoinAttempts::withUserPassword, &JoinAttempts::withSystemCredentials, &JoinAttempts::withWPS},
    .failureUI = &JoinPaths::showWPSPin,
};
const JoinPaths::Path JoinPaths::givenAccountPath{
    .attempts = {&JoinAttempts::withGivenAccount},
    .failureUI = &JoinPaths::failWithErrorDialog,
};
const JoinPaths::Path JoinPaths::askedAccountPath{
    .attempts = {&JoinAttempts::withGivenAccount},
    .failureUI = &JoinPaths::askForAccount,
};
const JoinPaths::Path JoinPaths::enterprisePath{
    .attempts = {&JoinAttempts::withUserAccount, &JoinAttempts::withSystemCredentials},
    .failureUI = &JoinPaths::askForAccount,
};
const JoinPaths::Path JoinPaths::passpointPath{
    .attempts = {&JoinAttempts::withPasspointProfile, &JoinAttempts::withUserAccount,
                 &JoinAttempts::withSystemCredentials},
    .failureUI = &JoinPaths::askForAccount,
    .remember = true,
};
const JoinPaths::Path JoinPaths::tetherPath{
    .attempts = {&JoinAttempts::withTetherDevice},
    .failureUI = &JoinPaths::failWithTetherDialog,
};

JoinPaths::JoinPaths(const Context& context, Dialogs& dialogs, wavepanes::DialogWindow& window,
                     const PasswordSharing& sharing)
    : context_{context}, dialogs_{dialogs}, window_{window}, sharing_{sharing}, attempts_{context} {}

void JoinPaths::joinChosenNetwork(Join& join, SecurityMatch match) {
  const auto& chosen = join.details.scanResult;
  if (chosen.tetherDevice) return joinFoundNetwork(join);
  auto next = onceFound(join, &JoinPaths::confirmSecurity);
  if (chosen.network || !chosen.profile) return findNetworkAgain(context_.wifi, join, match, std::move(next));
  const auto& named = *chosen.profile;
  findNamedNetwork(context_.wifi,
                   {.name = named.ssidData, .security = named.security, .minRSSI = weakestHiddenNetworkRSSI},
                   std::move(next));
}

void JoinPaths::joinAgain(Join& join) {
  join.abandonWork();
  auto& details = join.details;
  details.isPossiblyHidden |= details.scanResult.mayBeHidden();
  details.wpsPin.reset();
  findNetworkAgain(context_.wifi, join, SecurityMatch::sameType, onceFound(join, &JoinPaths::joinFoundNetwork));
}

void JoinPaths::borrowPassword(Join& join, const SSID& colocated, void (JoinPaths::*next)(Join&)) {
  auto onFound = [this, &join, colocated, next](std::optional<Password> password) {
    if (!password) logger.log("no password found for colocated network {}", displayName(colocated));
    join.details.credentials.password = std::move(password);
    (this->*next)(join);
  };
  context_.runBlocking([colocated] { return wifiCredstore::findPassword(colocated).secret; },
                       join.then(std::move(onFound)));
}

NetworkHandler JoinPaths::onceFound(Join& join, void (JoinPaths::*next)(Join&)) {
  return join.then([this, &join, next](std::optional<RdNetwork> network) {
    auto& scanResult = join.details.scanResult;
    // Whoever gives a password means the network that asks for it, and not a namesake that lets anybody in.
    const bool isOpenNamesake = network && network->isOpen() && join.details.credentials.password;
    if (isOpenNamesake) network.reset();
    scanResult.network = std::move(network);
    if (scanResult.network) {
      // With a name of its own choice, a client could make the user type one network's password for another.
      scanResult.displayName = displayName(scanResult.network->ssidData);
      return (this->*next)(join);
    }
    if (dialogs_.canAsk(join)) {
      announceJoinUI(join);
      const auto* reason = !context_.wifi.interface().isPowerOn ? "kRadiantAlertPanelNoRadioDescription"
                           : isOpenNamesake                     ? "kRadiantAlertPanelOpenNetworkDescription"
                                                                : "kRadiantAlertPanelNotFoundDescription";
      dialogs_.tell(join, wavepanes::RdInfoDialog{localized("kRadiantAlertPanelTimeoutTitle", scanResult.displayName),
                                                  localized(reason)});
    }
    join.finish(posixError(errors::networkUnreachable));
  });
}

void JoinPaths::confirmSecurity(Join& join) {
  const auto* known = RdFindNetworkProfile(context_.wifi.allNetworkProfiles(), join.network().ssidData);
  if (!known || join.network().matchesKnownNetworkSecurity(known->security)) return joinFoundNetwork(join);
  if (!join.details.allowsUI) {
    // A weaker namesake may be a trap, and nobody can be asked. It gets no stored secret and leaves the profile alone.
    if (std::is_lt(compareSecurity(join.network().securityType(), known->security))) {
      join.details.mayUseStoredSecrets = join.details.remember = false;
    }
    return joinFoundNetwork(join);
  }
  if (!dialogs_.canAsk(join)) return join.cancel();
  join.details.scanResult.profile = *known;
  announceJoinUI(join);
  const auto onAnswer = [this, &join](const Action& answer) {
    answer.kind == Action::Kind::accept ? joinAgain(join) : join.cancel();
  };
  dialogs_.ask(join, wavepanes::RdSecurityMismatchDialog{join.details.scanResult}, onAnswer);
}

void JoinPaths::joinFoundNetwork(Join& join) {
  const auto& path = pathFor(join.details);
  join.details.remember = path.remember.value_or(join.details.remember);
  tryAttempts(join, path, 0, std::nullopt);
}

const JoinPaths::Path& JoinPaths::pathFor(const JoinDetails& details) const {
  if (details.scanResult.tetherDevice) return tetherPath;
  const auto& network = details.scanResult.network.value();
  const auto& given = details.credentials;
  const bool hasAccount = given.username || given.identity;
  if (network.isPasspoint && !hasAccount) return passpointPath;
  if (isEnterprise(details.scanResult)) return hasAccount ? givenAccountPath : enterprisePath;
  // Any access point can have its button pressed, and a namesake's password would replace that of a known network.
  const bool mayUseWPS =
      network.requiresWPSPin || !RdFindNetworkProfile(context_.wifi.allNetworkProfiles(), network.ssidData);
  if (network.supportsWPS && mayUseWPS && !given.password) return wpsPath;
  if (needsPassword(network)) return passwordPath;
  return network.isUnconfiguredBaseStation || network.isUnconfiguredAccessory ? unconfiguredPath : openPath;
}

void JoinPaths::tryAttempts(Join& join, const Path& path, std::size_t index, Outcome error) {
  if (index == path.attempts.size()) {
    return dialogs_.canAsk(join) ? (this->*path.failureUI)(join, error.value()) : join.finish(std::move(error));
  }
  auto onOutcome = [this, &join, &path, index, error = std::move(error)](Outcome outcome) {
    // The user, or another program's association, has cancelled this one. A further attempt would work against them.
    if (isCancellation(outcome)) return join.interrupt();
    if (!outcome) return join.finish({});
    tryAttempts(join, path, index + 1, error && weightOf(*outcome) < weightOf(*error) ? error : outcome);
  };
  (attempts_.*path.attempts[index])(join, join.then(std::move(onOutcome)));
}

void JoinPaths::failWithErrorDialog(Join& join, const ErrorObject& error) {
  announceJoinUI(join);
  dialogs_.tell(join, wavepanes::RdErrorDialog{join.details.scanResult});
  join.finish(error);
}

void JoinPaths::failWithTetherDialog(Join& join, const ErrorObject& error) {
  const auto phone = displayable(join.details.scanResult.tetherDevice->deviceName);
  dialogs_.tell(join, wavepanes::RdInfoDialog{localized("kWiFiPocketshareErrorTitle", phone),
                                              localized("kWiFiPocketshareErrorDescription")});
  join.finish(error);
}

void JoinPaths::askForPassword(Join& join, const ErrorObject& error) {
  if (!mayBeWrongPassword(error)) return failWithErrorDialog(join, error);
  announceJoinUI(join);
  const auto& failed = join.details.credentials.password;
  if (failed) join.details.failedPasswords.push_back(*failed);
  const JoinPrompt prompt{.scanResult = join.details.scanResult,
                          .previousError = lacksCredentials(error) ? std::nullopt : Outcome{error},
                          .previousPassword = failed,
                          .supportsWiFiPasswordSharing = sharing_.isSupported(),
                          .remember = join.details.remember};
  const auto onAnswer = [this, &join](const Action& answer) {
    if (answer.kind != Action::Kind::accept) return join.cancel();
    join.details.credentials = answer.credentials;
    join.details.remember = answer.remember;
    joinAgain(join);
  };
  dialogs_.ask(join, prompt, onAnswer);
}

/// Only a missing or rejected account is asked for. No other one would help with an access point that refuses anybody.
void JoinPaths::askForAccount(Join& join, const ErrorObject& error) {
  const bool isAccountAtFault = lacksCredentials(error) || error.code == errors::accessDenied;
  // The agent's own window asks, also for a client that shows the join's other dialogs.
  const bool canAsk = !join.details.owner || window_.hasPresenter();
  if (!isAccountAtFault || !canAsk) return failWithErrorDialog(join, error);
  auto onAnswer = [this, &join](const Action& answer) {
    if (answer.kind != Action::Kind::accept) return join.cancel();
    join.details.credentials = answer.credentials;
    tryAttempts(join, askedAccountPath, 0, std::nullopt);
  };
  join.hold(
      window_.ask(wavepanes::AccountQuestion{displayName(join.network().ssidData)}, join.then(std::move(onAnswer))));
}

void JoinPaths::showWPSPin(Join& join, const ErrorObject& error) {
  if (!join.network().requiresWPSPin) return failWithErrorDialog(join, error);
  if (join.details.wpsPin) return join.finish(error);
  announceJoinUI(join);
  join.details.wpsPin = generateWPSPin();
  const auto onCancel = [&join](const Action&) { join.cancel(); };
  dialogs_.ask(join, wavepanes::RdWPSDialog{join.details.scanResult, *join.details.wpsPin}, onCancel);
  tryAttempts(join, wpsPath, 0, std::nullopt);
}

void JoinPaths::announceJoinUI(const Join& join) const {
  context_.wifi.userAgentWillShowJoinUI(join.details.scanResult.network, join.details.timestamp);
}

}  // namespace zevovaze
