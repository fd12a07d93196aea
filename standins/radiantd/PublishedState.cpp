#include "standins/radiantd/PublishedState.h"

#include "frameworks/wavekit/Functions.h"

namespace standins::radiantd {
namespace {

void removeBSSIDsFrom(StateUpdate& update) {
  if (auto& interface = update.interface) {
    if (interface->network) removeBSSIDs(*interface->network);
    if (interface->lastJoinedNetwork) removeBSSIDs(*interface->lastJoinedNetwork);
  }
  if (update.scanCache) {
    for (auto& entry : *update.scanCache) removeBSSIDs(entry.network);
  }
  update.anqpElements.reset();
}

}  // namespace

void PublishedState::Client::send(StateUpdate update) const {
  if (!seesBSSIDs) removeBSSIDsFrom(update);
  connection->call<&DaemonObserver::update>(std::move(update));
}

void PublishedState::publish(const StateUpdate& update) {
  if (update.interface) state_.interface = update.interface;
  if (update.profiles) state_.profiles = update.profiles;
  if (update.scanCache) state_.scanCache = update.scanCache;
  if (update.anqpElements) state_.anqpElements = update.anqpElements;
  for (const auto& client : clients_) client.send(update);
}

void PublishedState::changeInterface(const std::function<void(RdInterface&)>& change) {
  auto changed = interface();
  change(changed);
  if (changed != interface()) publish({.interface = std::move(changed)});
}

void PublishedState::addClient(const std::shared_ptr<msgport::Connection>& connection, bool seesBSSIDs) {
  clients_.push_back({connection, seesBSSIDs});
  clients_.back().send(state_);
}

void PublishedState::removeClient(const msgport::Connection& connection) {
  std::erase_if(clients_, [&](const Client& client) { return client.connection.get() == &connection; });
}

}  // namespace standins::radiantd
