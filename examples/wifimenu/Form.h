#pragma once

#include <functional>
#include <mutex>

#include "examples/wifimenu/Terminal.h"
#include "frameworks/wavepanes/Dialog.h"
#include "platform/queue/SerialQueue.h"

namespace wifimenu {

/// One dialog or question, as a conversation in the terminal. A form blocks the terminal's queue until it is answered
/// or withdrawn, so forms take turns. Any thread may use a form.
class Form {
 public:
  using Content = std::variant<wavepanes::Dialog, wavepanes::Question>;
  using ActionHandler = std::function<void(wavepanes::Action)>;

  /// The form exists until its turn is over.
  static std::weak_ptr<Form> show(const platform::SerialQueue& terminal, Content content, ActionHandler onAction = {});

  /// The form asks nothing more and reports no action. What it has to tell is still printed.
  void withdraw() { reader_.interrupt(); }
  /// Gives a list of networks the rows that it shows when the user next asks for them.
  void update(wavekit::DisplayedScanResults rows);

 private:
  using Kind = wavepanes::Action::Kind;

  void draw(const wavepanes::RdManualJoinDialog& dialog);
  void draw(const wavepanes::RdJoinDialog& dialog);
  void draw(const wavepanes::RdSecurityMismatchDialog& dialog);
  void draw(const wavepanes::RdLimitedNetworkOptionDialog& dialog);
  void draw(const wavepanes::RdWPSDialog& dialog);
  void draw(const wavepanes::RdErrorDialog& dialog);
  void draw(const wavepanes::RdInfoDialog& dialog);
  void draw(const wavepanes::RdAssistantDialog& dialog);
  void draw(const wavepanes::AccessQuestion& question);
  void draw(const wavepanes::AccountQuestion& question);
  template <class... Alternative>
  void draw(const std::variant<Alternative...>& content) {
    std::visit([this](const auto& alternative) { this->draw(alternative); }, content);
  }

  void confirm(std::string_view questionKey);
  void askForPassword(wavepanes::Action answer, const std::string& prompt);
  void perform(wavepanes::Action action);
  std::optional<wavekit::DisplayedScanResults> takeUpdate();

  ActionHandler onAction_;
  LineReader reader_;
  std::mutex mutex_;
  std::optional<wavekit::DisplayedScanResults> update_;
};

}  // namespace wifimenu
