#include "peerlinkdCore/Activities/RegistrationActivity.h"

#include <algorithm>

#include "frameworks/hopkit/ResponderMsgport.h"
#include "peerlinkdCore/Components/FennelActivityControls.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {

std::string RegistrationActivity::description() const {
  return fmt::format("traffic registration for {} to {}", key().service, key().peer);
}

void RegistrationActivity::activate(const Configuration& configuration, const ActivityClient& client,
                                    ActivityCompletion completion) {
  requests_.push_back({{client, std::move(completion), configuration.settings()}, configuration});
  takeRequests();
}

void RegistrationActivity::deactivate(ActivityRequest request) {
  requests_.push_back({std::move(request)});
  takeRequests();
}

void RegistrationActivity::deactivateAll(const ActivityClient& client) {
  std::erase_if(requests_, [&](const Request& request) { return request.client == client; });
  if (update_ && update_->client == client) update_->client.reset();
  Activity::deactivateAll(client);
}

void RegistrationActivity::forceDeactivate() {
  Activity::forceDeactivate();
  abandonRequests();
}

void RegistrationActivity::revoke() {
  notifyHolders();
  forceDeactivate();
}

void RegistrationActivity::endedByLink() {
  // An operation that is still under way reaches the link after its decision, and would register the traffic again.
  if (state().phase() == P2PActivityState::Phase::activationInProgress || (state().isOn() && update_))
    runOnFennel(fennelOperation(false), [](const ActivityOutcome&) {});
  notifyHolders();
  abandonRequests();
  end();
}

LinkOperation<FennelActivityControls> RegistrationActivity::fennelOperation(bool isOn) {
  const auto call =
      isOn ? &FennelActivityControls::setTrafficRegistration : &FennelActivityControls::clearTrafficRegistration;
  return {.run = [call, registration = given_](FennelActivityControls& fennel) { (fennel.*call)(registration); },
          .done = (isOn ? "set " : "cleared ") + description(),
          .attempt = (isOn ? "set " : "clear ") + description()};
}

auto RegistrationActivity::takeRequest(P2PActivityState& state) -> std::optional<P2PActivityState::Effects> {
  if (requests_.empty() || update_ || state.isInProgress()) return std::nullopt;
  auto request = std::move(requests_.front());
  requests_.pop_front();
  if (!request.wanted) {
    if (state.isOn()) return state.deactivate(std::move(request));
    request.completion(std::nullopt);  // The registration has been refused or switched off since the client asked.
    return P2PActivityState::Effects{};
  }
  if (!state.isOn()) {
    given_ = *request.wanted;
  } else if (!request.wanted->hasSimilarOptionsTo(given_)) {
    update(std::move(request));
    return std::nullopt;
  }
  return state.activate(std::move(request));
}

void RegistrationActivity::update(Request request) {
  update_ = std::move(request);
  runOnFennel(
      {.run = [wanted = *update_->wanted](FennelActivityControls& fennel) { fennel.updateTrafficRegistration(wanted); },
       .done = fmt::format("updated traffic registration options for {} to {}", key().service, key().peer),
       .attempt = "set " + description()},
      [this](const ActivityOutcome& outcome) { finishUpdate(outcome); });
}

/// The hold counts only now, so a failure leaves nothing to take back.
void RegistrationActivity::finishUpdate(const ActivityOutcome& outcome) {
  auto request = *std::exchange(update_, std::nullopt);
  if (!outcome) given_ = *request.wanted;
  if (request.client) outcome ? request.completion(outcome) : requests_.push_front(std::move(request));
  takeRequests();
}

/// Waiting holds fail, and waiting releases have what they want. An update that is under way remains so.
void RegistrationActivity::abandonRequests() {
  auto requests = std::exchange(requests_, {});
  if (update_ && update_->client)
    requests.push_front({{std::exchange(update_->client, nullptr), std::move(update_->completion)}, update_->wanted});
  for (auto& request : requests)
    request.completion(request.wanted ? ActivityOutcome{PeerlinkError::invalidHandle} : std::nullopt);
}

void RegistrationActivity::notifyHolders() const {
  for (const auto& holder : state().holders()) notifyInvalidatedTrafficRegistration(given_, *holder);
}

void notifyInvalidatedTrafficRegistration(const RegistrationActivity::Configuration& configuration,
                                          const MsgportSession& client) {
  using Delegate = hopkit::FennelServiceDiscoveryManagerMsgportDelegate;
  client.remoteObjectProxy<Delegate>().call<&Delegate::invalidatedActiveTrafficRegistration>(configuration);
}

}  // namespace peerlink
