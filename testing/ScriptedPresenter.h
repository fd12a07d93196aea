#pragma once

#include <map>

#include "frameworks/wavepanes/Presenter.h"
#include "platform/queue/Simulation.h"

namespace wavepanes {

/// A simulated program that presents the dialogs of its user's agent, and in which a test plays the user.
///
///     const auto prompt = presenter.awaitDialog<RdJoinDialog>();
///     presenter.perform({.kind = Action::Kind::accept, .credentials = {.password = ...}});
class ScriptedPresenter : private PresenterEvents {
 public:
  ScriptedPresenter(platform::Simulation& simulation, platform::Machine& machine, std::uint32_t userID)
      : process{machine, {"/usr/bin/presenter", userID, userID}}, simulation_{simulation} {
    connect();
  }
  ~ScriptedPresenter() override { process.kill(); }

  /// Replaces the connection, for example after the agent's restart.
  void connect() {
    disconnect();
    const std::shared_ptr<PresenterEvents> unowned{std::shared_ptr<void>{}, static_cast<PresenterEvents*>(this)};
    process.run([&] { presenter_.emplace(queue_, unowned, Presenter::Handlers{.ended = [this](auto) { clear(); }}); });
    simulation_.settle();
  }
  /// What is open counts as cancelled, and so does all that the agent shows from now on.
  void disconnect() {
    presenter_.reset();
    clear();
  }

  /// Returns null unless a dialog of that kind is open.
  template <class Kind>
  const Kind* displayed() const {
    return dialog ? std::get_if<Kind>(&*dialog) : nullptr;
  }
  /// Runs the simulation until a dialog of that kind is open. Throws if none opens.
  template <class Kind>
  Kind awaitDialog() {
    simulation_.runUntil([&] { return displayed<Kind>() != nullptr; });
    return std::get<Kind>(dialog.value());
  }
  /// Does something in the open dialog.
  void perform(Action action) {
    if (action.closesDialog()) dialog.reset();
    presenter_->perform(dialogPane_, std::move(action));
  }

  /// Runs the simulation until a question is open, answers the oldest and returns it. Throws if none is asked.
  Question answer(Action action) {
    if (!simulation_.runUntil([&] { return !questions.empty(); })) throw std::runtime_error{"No question was asked"};
    const auto oldest = questions.extract(questions.begin());
    presenter_->perform(oldest.key(), std::move(action));
    return oldest.mapped();
  }

  platform::Process process;
  std::optional<Dialog> dialog;          ///< The open one. A list of networks is kept current.
  std::vector<Dialog> shown;             ///< Every dialog so far, as it was opened.
  std::map<PaneID, Question> questions;  ///< The open ones.
  bool isScanUIShowing = false;

 private:
  void clear() {
    dialog.reset();
    questions.clear();
  }

  void show(PaneID pane, Dialog opened) override {
    dialogPane_ = pane;
    dialog = shown.emplace_back(std::move(opened));
  }
  void ask(PaneID pane, Question question) override { questions.emplace(pane, std::move(question)); }
  void withdraw(PaneID pane) override {
    if (pane == dialogPane_) dialog.reset();
    questions.erase(pane);
  }
  void updateScanUI(PaneID, bool isScanning) override { isScanUIShowing = isScanning; }
  void updateWithScanResults(PaneID, wavekit::DisplayedScanResults results) override {
    if (displayed<RdManualJoinDialog>() != nullptr)
      std::get<RdManualJoinDialog>(*dialog).scanResults = std::move(results);
  }

  platform::Simulation& simulation_;
  const platform::SerialQueue queue_ = process.run([] { return platform::SerialQueue{"presenter"}; });
  std::optional<Presenter> presenter_;
  PaneID dialogPane_{};
};

}  // namespace wavepanes
