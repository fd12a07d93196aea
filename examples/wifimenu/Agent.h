#pragma once

#include "examples/wifimenu/Form.h"
#include "frameworks/wavekit/UIProxyMsgport.h"
#include "platform/msgport/Connection.h"
#include "platform/queue/WaitForResult.h"

namespace wifimenu {

/// The connection to the user's agent, without which the program ends. It draws the dialogs of a join that the agent
/// has delegated to this program.
class Agent final : public wavekit::UIProxyEvents {
 public:
  using Requests = wavekit::UIProxyRequests;

  /// How long the agent may take to answer anything but a join.
  static constexpr platform::TimeInterval patience = std::chrono::seconds{10};

  /// The events arrive on `events`. Call everything else on `terminal`.
  static std::shared_ptr<Agent> connect(const platform::SerialQueue& events, const platform::SerialQueue& terminal);
  explicit Agent(platform::SerialQueue terminal) : terminal_{std::move(terminal)} {}

  /// Waits for the answer and returns the result, if the request has one. The program ends if the request fails.
  template <auto request, class Result = void>
  Result ask() {
    if constexpr (std::is_void_v<Result>) {
      expectSuccess(await<request, wavekit::Outcome>());
    } else {
      auto [outcome, result] = await<request, std::tuple<wavekit::Outcome, Result>>();
      expectSuccess(outcome);
      return result;
    }
  }

  /// Prints the UI state now and whenever it changes.
  void watch();
  /// Without a row the agent asks for a network. `done` runs on the queue of the events.
  void join(const std::optional<wavekit::RdDisplayedScanResult>& row, wavekit::Completion done);

  void didUpdateUIState(wavekit::UIStateBits state, wavekit::UIStateBits previous) override;
  void showJoinUI(wavekit::JoinPrompt prompt, platform::UUID join) override;
  void didReceiveSharedPassword(wavekit::Password password, platform::UUID join) override;
  void showSecurityMismatchUI(wavekit::RdDisplayedScanResult row, platform::UUID join) override;
  void showWPSUI(wavekit::RdDisplayedScanResult row, std::string pin, platform::UUID join) override;
  void showErrorUI(wavekit::RdDisplayedScanResult row, platform::UUID join) override;
  void showInfoUI(std::string title, std::string description, platform::UUID join) override;
  void dismissUI(platform::UUID join) override;

 private:
  template <auto request, class Result>
  Result await() {
    using Answer = platform::msgport::Answer<Result>;
    const auto answer = platform::waitForResult<Answer>(patience, [&](auto done) { connection_->call<request>(done); });
    if (!answer || !std::holds_alternative<Result>(*answer)) fail("kMenuNoAgent");
    return std::get<Result>(*answer);
  }
  static void expectSuccess(const wavekit::Outcome& outcome);

  void printIfChanged(wavekit::UIStateBits state);
  void show(wavepanes::Dialog dialog, Form::ActionHandler onAction = {});
  void withdrawForm();
  void continueJoin(wavekit::Credentials credentials, const platform::UUID& join);

  const platform::SerialQueue terminal_;
  std::shared_ptr<platform::msgport::Connection> connection_;
  std::weak_ptr<Form> form_;                 // It belongs to the queue of the events.
  std::optional<std::string> printedState_;  // It belongs to the terminal's queue, and is set while watching.
};

}  // namespace wifimenu
