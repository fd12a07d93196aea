#include "zevovaze/Joining/Joining.h"

#include "zevovaze/Clients/UIClients.h"
#include "zevovaze/Joining/Securities.h"
#include "zevovaze/State/Health.h"

namespace zevovaze {
namespace {

void applyConfiguration(JoinDetails& details, JoinConfiguration configuration, const RdInterface& interface) {
  details.credentials = std::move(configuration.credentials);
  // Clients send the empty text field of a form also for an open network.
  if (auto& password = details.credentials.password; password && password->empty()) password.reset();
  details.remember = configuration.rememberOverride.value_or(interface.rememberJoinedNetworks());
}

}  // namespace

Joining::Joining(const Context& context, UIState& uiState, Scanning& scanning, Health& health,
                 wavepanes::DialogWindow& window)
    : context_{context},
      health_{health},
      sharing_{context},
      dialogs_{scanning, window, sharing_},
      pendingJoin_{context, uiState, dialogs_},
      paths_{context, dialogs_, window, sharing_},
      list_{context, scanning, dialogs_, pendingJoin_, paths_},
      limitedNetwork_{context, dialogs_, pendingJoin_, paths_} {}

void Joining::join(Request request, Reply<> reply) {
  JoinDetails details{.scanResult = request.scanResult.value_or(RdDisplayedScanResult{}),
                      .isPossiblyHidden = request.scanResult && request.scanResult->mayBeHidden(),
                      .allowsUI = !request.configuration.noUserInteraction,
                      .owner = request.configuration.isDelegated ? request.client : nullptr,
                      .uuid = UUID::random(),
                      .timestamp = referenceTime()};
  applyConfiguration(details, std::move(request.configuration), context_.wifi.interface());
  const auto join = pendingJoin_.begin(std::move(details), std::move(reply));
  logJoinPath(request.client->processName);
  if (!request.scanResult) return list_.showJoinOtherDialog(*join);
  paths_.joinChosenNetwork(*join, SecurityMatch::openOrNot);
}

std::shared_ptr<Join> Joining::answeredJoin(const UIClient& client, const UUID& uuid) {
  auto join = pendingJoin_.get();
  if (!join || join->details.owner.get() != &client || join->details.uuid != uuid) return nullptr;
  dialogs_.didAnswer();
  return join;
}

Outcome Joining::userDidJoin(const UIClient& client, const UUID& uuid, JoinConfiguration configuration) {
  const auto join = answeredJoin(client, uuid);
  if (!join) return posixError(errors::invalidArgument);
  applyConfiguration(join->details, std::move(configuration), context_.wifi.interface());
  paths_.joinAgain(*join);
  return std::nullopt;
}

Outcome Joining::userDidConfirmJoin(const UIClient& client, const UUID& uuid, bool isConfirmed) {
  const auto join = answeredJoin(client, uuid);
  if (!join) return posixError(errors::invalidArgument);
  isConfirmed ? paths_.joinAgain(*join) : join->cancel();
  return std::nullopt;
}

void Joining::clientDidLeave(const UIClient& client) {
  const auto join = pendingJoin_.get();
  if (join && join->details.owner.get() == &client) join->cancel();
}

void Joining::createIBSSNetwork(SSID ssid, std::uint8_t channel, Reply<> reply) {
  findNamedNetwork(context_.wifi, {.name = ssid, .allowsIBSS = true},
                   [this, ssid, channel, reply = std::move(reply)](const std::optional<RdNetwork>& namesake) mutable {
                     if (namesake) return reply(posixError(errors::exists));
                     context_.wifi.startIBSSMode(std::move(ssid), channel, std::move(reply));
                   });
}

void Joining::joinWiFiNetworkWithUserAgent(RdNetwork network, double timestamp, Reply<> reply) {
  if (pendingJoin_.get()) return reply(posixError(errors::busy));
  const auto join = pendingJoin_.begin({.scanResult = RdDisplayedScanResult::of(network),
                                        .remember = context_.wifi.interface().rememberJoinedNetworks(),
                                        .isPossiblyHidden = true,
                                        .isAskedByDaemon = true,
                                        .timestamp = timestamp},
                                       std::move(reply));
  paths_.joinFoundNetwork(*join);
}

std::shared_ptr<Join> Joining::questionOfDaemon() {
  auto join = pendingJoin_.get();
  return join && join->details.isAskedByDaemon ? join : nullptr;
}

void Joining::withdrawQuestionOfDaemon() {
  if (const auto question = questionOfDaemon()) question->interrupt();
}

void Joining::showInfoUnlessJoining(std::string title, std::string description) {
  if (pendingJoin_.get()) return;
  dialogs_.show(wavepanes::RdInfoDialog{std::move(title), std::move(description)});
}

void Joining::joinColocatedNetwork(const RdNetwork& network) {
  const auto join = pendingJoin_.beginOwn({.scanResult = RdDisplayedScanResult::of(network), .remember = true});
  if (!join) return;
  // The banner may have outlasted the network that it was shown on, and another access point's password must not be
  // sent.
  const auto& current = context_.wifi.interface().network;
  if (!current || !hasPassphrase(*current) || std::ranges::count(current->colocatedBSSIDs, network.bssid) == 0) {
    return paths_.joinFoundNetwork(*join);
  }
  paths_.borrowPassword(*join, current->ssidData, &JoinPaths::joinFoundNetwork);
}

void Joining::showWiFiRecommendationsUI(RecommendationItems items) {
  dialogs_.show(wavepanes::RdAssistantDialog{std::move(items)}, [this](const wavepanes::Action& action) {
    using enum wavepanes::Action::Kind;
    if (action.kind == displayItem) health_.submitAssistantMetric(HealthUIEvent::itemDisplayed, action.issueType);
    if (action.kind == selectLink) health_.submitAssistantMetric(HealthUIEvent::linkSelected, action.issueType);
  });
}

void Joining::cancelAndCloseDialog() {
  cancel();
  dialogs_.close();
}

void Joining::closeAskToJoinDialog() {
  if (dialogs_.isShowingAskToJoinUI()) dialogs_.close();
}

void Joining::joinDidComplete(bool isAutoJoin) {
  const auto& joined = context_.wifi.interface().network;
  const auto question = questionOfDaemon();
  // Another user may have answered, or the access point has another password than the rest of its network.
  if (joined && question && !question->isAssociating() && question->network().ssidData == joined->ssidData) {
    question->interrupt();
  }
  limitedNetwork_.joinDidComplete(isAutoJoin);
}

}  // namespace zevovaze
