#include "zevovaze/Joining/Dialogs.h"

#include "frameworks/wavekit/Functions.h"
#include "platform/desktop/Workspace.h"
#include "zevovaze/Clients/UIClients.h"
#include "zevovaze/Joining/Join.h"
#include "zevovaze/Joining/PasswordSharing.h"
#include "zevovaze/State/Scanning.h"

namespace zevovaze {
namespace {

using wavepanes::Action;

/// Sends each kind of dialog to a client as its event.
struct DialogEvents {
  const UIClient& client;
  UUID uuid;

  void operator()(wavepanes::RdJoinDialog dialog) const {
    dialog.scanResult = visible(dialog.scanResult);
    send<&UIProxyEvents::showJoinUI>(dialog);
  }
  void operator()(const wavepanes::RdSecurityMismatchDialog& dialog) const {
    send<&UIProxyEvents::showSecurityMismatchUI>(visible(dialog.scanResult));
  }
  void operator()(wavepanes::RdLimitedNetworkOptionDialog dialog) const {
    for (auto& candidate : dialog.candidates) candidate = visible(candidate);
    send<&UIProxyEvents::showLimitedNetworkOptionUI>(visible(dialog.scanResult), dialog.candidates);
  }
  void operator()(const wavepanes::RdWPSDialog& dialog) const {
    send<&UIProxyEvents::showWPSUI>(visible(dialog.scanResult), dialog.pin);
  }
  void operator()(const wavepanes::RdErrorDialog& dialog) const {
    send<&UIProxyEvents::showErrorUI>(visible(dialog.scanResult));
  }
  void operator()(const wavepanes::RdInfoDialog& dialog) const {
    send<&UIProxyEvents::showInfoUI>(dialog.title, dialog.description);
  }
  // Only the agent shows these two.
  void operator()(const wavepanes::RdManualJoinDialog&) const {}
  void operator()(const wavepanes::RdAssistantDialog&) const {}

  template <auto event>
  void send(const auto&... argument) const {
    client.connection->call<event>(argument..., uuid);
  }

  /// The agent has found the network again, with addresses that the client may not be allowed to learn.
  RdDisplayedScanResult visible(RdDisplayedScanResult scanResult) const {
    if (scanResult.network && client.isBlockedFromBSSIDs()) removeBSSIDs(*scanResult.network);
    return scanResult;
  }
};

void sendToOwner(const Join& join, const wavepanes::Dialog& dialog) {
  std::visit(DialogEvents{*join.details.owner, join.details.uuid}, dialog);
}

void diagnoseIfAccepted(const Action& action) {
  if (action.kind == Action::Kind::accept) workspace::launchApplication(diagnosticsApplication);
}

}  // namespace

Dialogs::Dialogs(Scanning& scanning, wavepanes::DialogWindow& window, PasswordSharing& sharing)
    : scanning_{scanning}, window_{window}, sharing_{sharing} {}

bool Dialogs::canAsk(const Join& join) const {
  const auto& details = join.details;
  if (!details.allowsUI) return false;
  if (details.owner) return details.owner->isMonitoring;
  return details.isAskedByDaemon || window_.hasPresenter();
}

void Dialogs::ask(Join& join, const wavepanes::Dialog& dialog, ActionHandler onAnswer) {
  withdraw();
  if (join.details.owner) {
    sendToOwner(join, dialog);
  } else {
    display(dialog, join.then([this, onAnswer = std::move(onAnswer)](const Action& action) {
      didAnswer();
      onAnswer(action);
    }));
  }
  waiting_ = join.shared_from_this();
  if (const auto* prompt = std::get_if<JoinPrompt>(&dialog); prompt && prompt->supportsWiFiPasswordSharing) {
    sharing_.start(join.network(), [this](const Password& password) { didReceiveSharedPassword(password); });
  }
}

void Dialogs::tell(const Join& join, const wavepanes::Dialog& dialog) {
  withdraw();
  if (join.details.owner) {
    sendToOwner(join, dialog);
  } else {
    display(dialog, std::holds_alternative<wavepanes::RdErrorDialog>(dialog) ? diagnoseIfAccepted : nullptr);
  }
}

void Dialogs::didAnswer() {
  waiting_.reset();
  sharing_.stop();
}

void Dialogs::withdraw() {
  if (!waiting_) return;
  const auto& details = waiting_->details;
  if (!details.owner) {
    close();
  } else if (details.owner->isMonitoring) {
    details.owner->connection->call<&UIProxyEvents::dismissUI>(details.uuid);
  }
  didAnswer();
}

void Dialogs::show(wavepanes::Dialog dialog, ActionHandler onAction) {
  if (waiting_ && !waiting_->details.owner) waiting_->cancel();
  display(std::move(dialog), std::move(onAction));
}

void Dialogs::close() {
  window_.close();
  scanning_.setShouldScanForWiFiNetworks(false);
}

bool Dialogs::isShowingAskToJoinUI() const {
  const auto* list = std::get_if<wavepanes::RdManualJoinDialog>(window_.displayedDialog());
  return list != nullptr && list->isAutoJoinPrompt;
}

void Dialogs::display(wavepanes::Dialog dialog, ActionHandler onAction) {
  // The list of networks scans from when it asks for it until it says so or goes, whichever way it goes.
  scanning_.setShouldScanForWiFiNetworks(false);
  window_.show(std::move(dialog), [this, onAction = std::move(onAction)](const Action& action) {
    scanning_.setShouldScanForWiFiNetworks(action.kind == Action::Kind::startScanning);
    const bool isAboutScanning =
        action.kind == Action::Kind::startScanning || action.kind == Action::Kind::stopScanning;
    if (onAction && !isAboutScanning) onAction(action);
  });
}

void Dialogs::didReceiveSharedPassword(const Password& password) const {
  const auto& details = waiting_->details;
  // A device that keeps sharing an outdated password would otherwise close each dialog in which the user types.
  if (std::ranges::count(details.failedPasswords, password) != 0) return;
  if (!details.owner) {
    window_.enterPasswordAndJoin(password);
  } else {
    details.owner->connection->call<&UIProxyEvents::didReceiveSharedPassword>(password, details.uuid);
  }
}

}  // namespace zevovaze
