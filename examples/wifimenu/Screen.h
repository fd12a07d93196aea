/*
 * Turns the events of each pane into calls on its form, and passes the form's actions on with the
 * pane's ID. The map holds weak pointers, so an event for a form whose turn is over does nothing.
 * It has no lock, so the events must not arrive concurrently.
 */
#pragma once

#include <map>

#include "examples/wifimenu/Form.h"
#include "frameworks/wavepanes/PresenterMsgport.h"

namespace wifimenu {

/// Draws the agent's own dialogs and questions as forms.
class Screen final : public wavepanes::PresenterEvents {
 public:
  using PaneID = wavepanes::PaneID;
  using ActionHandler = std::function<void(PaneID, wavepanes::Action)>;

  Screen(platform::SerialQueue terminal, ActionHandler onAction)
      : terminal_{std::move(terminal)}, onAction_{std::move(onAction)} {}

  void show(PaneID pane, wavepanes::Dialog dialog) override { add(pane, std::move(dialog)); }
  void ask(PaneID pane, wavepanes::Question question) override { add(pane, std::move(question)); }
  void withdraw(PaneID pane) override {
    if (const auto form = forms_[pane].lock()) form->withdraw();
  }
  void updateWithScanResults(PaneID pane, wavekit::DisplayedScanResults rows) override {
    if (const auto form = forms_[pane].lock()) form->update(std::move(rows));
  }

 private:
  void add(PaneID pane, Form::Content content) {
    // Clears out finished forms, and also the empty entries that `forms_[pane]` makes when an
    // event names an unknown pane.
    std::erase_if(forms_, [](const auto& entry) { return entry.second.expired(); });
    forms_[pane] = Form::show(terminal_, std::move(content), std::bind_front(onAction_, pane));
  }

  const platform::SerialQueue terminal_;
  const ActionHandler onAction_;
  std::map<PaneID, std::weak_ptr<Form>> forms_;
};

}  // namespace wifimenu
