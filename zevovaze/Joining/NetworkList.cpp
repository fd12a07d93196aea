#include "zevovaze/Joining/NetworkList.h"

#include "zevovaze/Joining/Dialogs.h"
#include "zevovaze/Joining/JoinPaths.h"
#include "zevovaze/Joining/PendingJoin.h"
#include "zevovaze/State/Scanning.h"

namespace zevovaze {
namespace {

using wavepanes::Action;

bool isChoice(const Action& action) {
  return action.scanResult && (action.kind == Action::Kind::select || action.kind == Action::Kind::joinHidden);
}

wavepanes::RdManualJoinDialog listDialog(const Scanning& scanning, const RdInterface& interface, bool isPrompt) {
  return {.scanResults = scanning.cachedScanResults(/*noBSSID=*/false),
          .remember = interface.rememberJoinedNetworks(),
          .isAutoJoinPrompt = isPrompt};
}

}  // namespace

NetworkList::NetworkList(const Context& context, const Scanning& scanning, Dialogs& dialogs, PendingJoin& pendingJoin,
                         JoinPaths& paths)
    : context_{context}, scanning_{scanning}, dialogs_{dialogs}, pendingJoin_{pendingJoin}, paths_{paths} {}

void NetworkList::showJoinOtherDialog(Join& join) {
  join.details = {.timestamp = join.details.timestamp};
  dialogs_.ask(join, listDialog(scanning_, context_.wifi.interface(), /*isPrompt=*/false),
               [this, &join](const Action& action) { isChoice(action) ? joinChoice(join, action) : join.cancel(); });
}

void NetworkList::showAvailableWiFiNetworks() {
  const auto& interface = context_.wifi.interface();
  if (pendingJoin_.get() || dialogs_.isShowingAskToJoinUI() || !interface.isPowerOn || interface.network) return;
  dialogs_.show(listDialog(scanning_, interface, /*isPrompt=*/true), [this](const Action& action) {
    if (!isChoice(action)) return;
    if (const auto join = pendingJoin_.beginOwn({})) joinChoice(*join, action);
  });
}

void NetworkList::joinChoice(Join& join, const Action& choice) {
  logJoinPath("radiantd");
  auto& details = join.details;
  details.scanResult = *choice.scanResult;
  if (choice.kind == Action::Kind::select) {
    details.remember = context_.wifi.interface().rememberJoinedNetworks();
  } else {
    details.credentials = choice.credentials;
    details.remember = choice.remember;
    details.isPossiblyHidden = true;
  }
  paths_.joinChosenNetwork(join, SecurityMatch::sameType);
}

}  // namespace zevovaze
