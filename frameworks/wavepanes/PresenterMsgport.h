#pragma once

#include "frameworks/wavepanes/Dialog.h"
#include "platform/msgport/Reply.h"

namespace wavepanes {

/// Each user's agent offers a service of this name, to the processes of that user only.
inline constexpr std::string_view windowServiceName = "morvanesys.wifi.zevovaze.dialogs";

/// What a presenter tells the agent's window.
struct WindowRequests {
  static constexpr std::string_view protocolName = "RdDialogWindow";
  virtual ~WindowRequests() = default;

  /// Whatever is shown after the reply goes to this presenter, until a newer one comes.
  virtual void startPresenting(platform::msgport::Reply<std::monostate> reply) = 0;
  virtual void perform(PaneID pane, Action action) = 0;
};
BOOST_DESCRIBE_STRUCT(WindowRequests, (), (startPresenting, perform))

/// What the agent's window tells a presenter.
struct PresenterEvents {
  static constexpr std::string_view protocolName = "RdDialogPresenter";
  virtual ~PresenterEvents() = default;

  virtual void show(PaneID pane, Dialog dialog) = 0;
  virtual void ask(PaneID pane, Question question) = 0;
  /// The dialog or question is gone, and not by an action of the presenter.
  virtual void withdraw(PaneID pane) = 0;

  // These concern the list of networks.
  virtual void updateScanUI(PaneID /*pane*/, bool /*isScanning*/) {}
  virtual void updateWithScanResults(PaneID /*pane*/, wavekit::DisplayedScanResults /*results*/) {}
};
BOOST_DESCRIBE_STRUCT(PresenterEvents, (), (show, ask, withdraw, updateScanUI, updateWithScanResults))

}  // namespace wavepanes
