#include "peerlinkdCore/Activities/RegistrationActivity.h"

#include "frameworks/hopkit/ResponderMsgport.h"
#include "peerlinkdCore/Components/FennelActivityControls.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {

std::string RegistrationActivity::description() const {
  return fmt::format("traffic registration for {} to {}", key().service, key().peer);
}

void RegistrationActivity::revoke() {
  notifyHolders();
  forceDeactivate();
}

void RegistrationActivity::endedByLink() {
  // The link is still to get a registration that is under way, and would register the traffic again.
  const auto phase = state().phase();
  if (phase == P2PActivityState::Phase::activationInProgress || phase == P2PActivityState::Phase::updateInProgress)
    runLinkOperation(/*isOn=*/false);
  notifyHolders();
  end();
}

LinkOperation RegistrationActivity::linkOperation(bool isOn) {
  const auto operation = [this](auto call, std::string done, std::string_view verb) {
    auto run = [call, registration = state().configuration()](FennelActivityControls& fennel) {
      (fennel.*call)(registration);
    };
    return LinkOperation{std::move(run), std::move(done), fmt::format("{} {}", verb, description())};
  };
  if (!isOn) return operation(&FennelActivityControls::clearTrafficRegistration, "cleared " + description(), "clear");
  if (state().phase() != P2PActivityState::Phase::updateInProgress)
    return operation(&FennelActivityControls::setTrafficRegistration, "set " + description(), "set");
  return operation(&FennelActivityControls::updateTrafficRegistration,
                   fmt::format("updated traffic registration options for {} to {}", key().service, key().peer), "set");
}

void RegistrationActivity::notifyHolders() const {
  for (const auto& holder : state().holders())
    notifyInvalidatedTrafficRegistration(state().configuration(), *holder.client);
}

void notifyInvalidatedTrafficRegistration(const hopkit::FennelTrafficRegistrationConfiguration& configuration,
                                          const MsgportSession& client) {
  using Delegate = hopkit::FennelServiceDiscoveryManagerMsgportDelegate;
  client.remoteObjectProxy<Delegate>().call<&Delegate::invalidatedActiveTrafficRegistration>(configuration);
}

}  // namespace peerlink
