#pragma once

#include "frameworks/wavekit/UIProxyMsgport.h"
#include "platform/msgport/Connection.h"
#include "platform/queue/Simulation.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

inline constexpr std::uint32_t agentUser = 1000;  ///< The user whose agent a scenario is about.
inline constexpr std::uint32_t otherUser = 1001;

/// It may delegate joins and see BSSIDs.
inline constexpr auto menuProgram = "/usr/bin/menu";
/// It may use the stored passwords without a question.
inline constexpr auto passwordsProgram = "/usr/bin/passwords";
inline constexpr auto ordinaryProgram = "/usr/bin/ordinary";

inline SSID ssidOf(std::string_view name) { return copyOf(asBytes(name)); }
inline Password passwordOf(std::string_view text) { return Password{asBytes(text)}; }
/// Returns 0 for success.
inline std::int64_t codeOf(const Outcome& outcome) { return outcome ? outcome->code : 0; }

struct UIProgramOptions {
  std::string program = menuProgram;
  std::uint32_t userID = agentUser;
  std::uint32_t userOfAgent = agentUser;  ///< The program connects to this user's agent.
  bool isMonitoring = true;
};

/// A simulated UI client, which records the agent's events, oldest first. Destroying it kills its process.
///
///     const auto [error, state] = client.ask<&UIProxyRequests::queryWiFiUIState>();
///     const auto join = client.join(client.find("Attic"), {.isDelegated = true});
///     simulation.runUntil([&] { return !client.joinPrompts.empty(); });
///     client.ask<&UIProxyRequests::userDidDismissJoinUI>(client.uuid);
///     EXPECT_EQ(codeOf(client.await(join)), errors::cancelled);
class UIProgram : private UIProxyEvents {
 public:
  /// It is empty until the answer has come.
  template <class Result>
  using Pending = std::shared_ptr<std::optional<msgport::Answer<Result>>>;

  UIProgram(Simulation& simulation, Machine& machine, UIProgramOptions options = {})
      : process{machine, {options.program, options.userID, options.userID}},
        simulation_{simulation},
        options_{std::move(options)} {
    connect();
  }
  ~UIProgram() override { process.kill(); }

  /// Replaces the connection, for example after the agent's restart. What was recorded stays.
  void connect() {
    disconnect();
    connection = process.run([this] {
      const std::shared_ptr<UIProxyEvents> unowned{std::shared_ptr<void>{}, static_cast<UIProxyEvents*>(this)};
      return msgport::Connection::open({.name = std::string{agentServiceName}, .serviceOwner = options_.userOfAgent},
                                       queue, msgport::ExportedObject::as<UIProxyEvents>(unowned));
    });
    connection->resume();
    if (options_.isMonitoring) send<&UIProxyRequests::startMonitoringEvents>();
    simulation_.settle();
  }
  void disconnect() {
    if (connection) connection->invalidate();
  }

  /// Makes a request and returns at once.
  template <auto request, class Result = msgport::detail::ResultOf<request>>
  Pending<Result> send(auto... argument) {
    auto pending = std::make_shared<std::optional<msgport::Answer<Result>>>();
    connection->call<request>(std::move(argument)...,
                              [pending](msgport::Answer<Result> answer) { *pending = std::move(answer); });
    return pending;
  }
  /// Runs the simulation until the answer has come. Throws if it never does, or if the connection fails.
  template <class Result>
  Result await(const Pending<Result>& pending) {
    simulation_.runUntil([&] { return pending->has_value(); }, 10min);
    return std::get<Result>(pending->value());
  }
  template <auto request>
  auto ask(auto... argument) {
    return await(send<request>(std::move(argument)...));
  }

  Pending<Outcome> join(std::optional<RdDisplayedScanResult> scanResult, JoinConfiguration configuration = {}) {
    return send<&UIProxyRequests::joinScanResult>(std::move(scanResult), std::move(configuration));
  }

  UIStateBits uiState() { return std::get<1>(ask<&UIProxyRequests::queryWiFiUIState>()); }
  DisplayedScanResults cachedScanResults() { return std::get<1>(ask<&UIProxyRequests::queryCachedScanResults>()); }

  /// Returns the row with that name. Unless it is cached, the agent scans until it appears, and then makes one more
  /// pass within 6 seconds. Throws if there is no such row.
  RdDisplayedScanResult find(std::string_view displayName) {
    auto row = cachedRow(displayName);
    if (row) return *row;
    ask<&UIProxyRequests::startScanning>();
    for (const auto end = now() + 15s; !row && now() < end; row = cachedRow(displayName)) simulation_.runFor(500ms);
    ask<&UIProxyRequests::stopScanning>();
    return row.value();
  }

  Process process;
  const SerialQueue queue = process.run([] { return SerialQueue{"client"}; });
  std::shared_ptr<msgport::Connection> connection;

  std::vector<UIStateBits> uiStates;
  std::vector<DisplayedScanResults> scanResults;
  std::vector<RecommendationItems> diagnostics;
  std::vector<RdConfiguration> configurations;

  UUID uuid;  ///< It is that of the latest of the events below.
  std::vector<Password> sharedPasswords;
  std::vector<JoinPrompt> joinPrompts;
  std::vector<RdDisplayedScanResult> securityMismatches;
  std::vector<DisplayedScanResults> limitedNetworkCandidates;
  std::vector<std::string> wpsPins;
  std::vector<RdDisplayedScanResult> joinErrors;
  std::vector<std::pair<std::string, std::string>> infos;  ///< Titles and descriptions.
  std::vector<UUID> dismissals;

 private:
  std::optional<RdDisplayedScanResult> cachedRow(std::string_view displayName) {
    for (auto& row : cachedScanResults()) {
      if (row.displayName == displayName) return row;
    }
    return std::nullopt;
  }

  void record(auto& list, auto value, const UUID& join) {
    list.push_back(std::move(value));
    uuid = join;
  }

  void didUpdateUIState(UIStateBits state, UIStateBits) override { uiStates.push_back(state); }
  void didFindScanResults(DisplayedScanResults results) override { scanResults.push_back(std::move(results)); }
  void didCompleteDiagnostics(RecommendationItems items) override { diagnostics.push_back(std::move(items)); }
  void updatedWiFiConfiguration(RdConfiguration configuration) override { configurations.push_back(configuration); }
  void didReceiveSharedPassword(Password password, UUID join) override { record(sharedPasswords, password, join); }
  void showJoinUI(JoinPrompt prompt, UUID join) override { record(joinPrompts, prompt, join); }
  void showSecurityMismatchUI(RdDisplayedScanResult row, UUID join) override { record(securityMismatches, row, join); }
  void showLimitedNetworkOptionUI(RdDisplayedScanResult, DisplayedScanResults candidates, UUID join) override {
    record(limitedNetworkCandidates, candidates, join);
  }
  void showWPSUI(RdDisplayedScanResult, std::string pin, UUID join) override { record(wpsPins, pin, join); }
  void showErrorUI(RdDisplayedScanResult row, UUID join) override { record(joinErrors, row, join); }
  void showInfoUI(std::string title, std::string description, UUID join) override {
    record(infos, std::pair{title, description}, join);
  }
  void dismissUI(UUID join) override { record(dismissals, join, join); }

  Simulation& simulation_;
  const UIProgramOptions options_;
};

}  // namespace zevovaze
