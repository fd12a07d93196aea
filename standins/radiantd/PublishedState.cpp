#include "standins/radiantd/PublishedState.h"

namespace standins::radiantd {

void PublishedState::publish(const StateUpdate& update) {
  if (update.interface) state_.interface = update.interface;
  if (update.profiles) state_.profiles = update.profiles;
  if (update.scanCache) state_.scanCache = update.scanCache;
  if (update.anqpElements) state_.anqpElements = update.anqpElements;
  for (const auto& client : clients_) client->call<&DaemonObserver::update>(update);
}

void PublishedState::changeInterface(const std::function<void(RdInterface&)>& change) {
  auto changed = interface();
  change(changed);
  if (changed != interface()) publish({.interface = std::move(changed)});
}

bool PublishedState::addClient(const std::shared_ptr<msgport::Connection>& client) {
  constexpr int mostClientsOfOneUser = 32;
  const auto userOf = [](const auto& connection) { return connection->peer().userID; };
  if (std::ranges::count(clients_, userOf(client), userOf) >= mostClientsOfOneUser) return false;
  clients_.push_back(client);
  client->call<&DaemonObserver::update>(state_);
  return true;
}

void PublishedState::removeClient(const msgport::Connection& client) {
  std::erase_if(clients_, [&](const auto& known) { return known.get() == &client; });
}

}  // namespace standins::radiantd
