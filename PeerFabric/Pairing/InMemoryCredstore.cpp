/*
 * Keeps the identities of each service in a map and calls the registered handlers within the call
 * that changes it. Handlers are not told apart by service: a change to one service calls them all.
 */
#include "PeerFabric/Pairing/InMemoryCredstore.h"

namespace peerlink {

KeyStorage::Token InMemoryCredstore::monitorUpdates(const NANServiceName& /*service*/, std::function<void()> handler) {
  credstoreMonitors_.emplace(nextToken_, std::move(handler));
  return nextToken_++;
}

// A service that is not known gives an empty result, not none, which would mean that the storage
// cannot be read.
std::optional<KeyStorage::Identities> InMemoryCredstore::loadIdentities(const NANServiceName& service) {
  const auto stored = storage_.find(service);
  return stored != storage_.end() ? stored->second : Identities{};
}

bool InMemoryCredstore::storePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) {
  storage_[service].privateIdentity = identity;
  announceChange();
  return true;
}

bool InMemoryCredstore::storePublicIdentity(const PublicIdentity& identity, const NANServiceName& service, bool) {
  storage_[service].publicIdentities.push_back(identity);
  announceChange();
  return true;
}

void InMemoryCredstore::deleteIdentities(const NANServiceName& service) {
  storage_.erase(service);
  announceChange();
}

bool InMemoryCredstore::deletePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) {
  const auto stored = storage_.find(service);
  // Another identity than the stored one is left alone. The result is still true, as the given one
  // is not stored.
  if (stored != storage_.end() && stored->second.privateIdentity == identity) {
    stored->second.privateIdentity.reset();
    announceChange();
  }
  return true;
}

void InMemoryCredstore::announceChange() const {
  // Loops over a copy, so a handler may add or cancel monitors. One that is cancelled during the
  // loop is still called this time.
  for (const auto monitors = credstoreMonitors_; const auto& [token, handler] : monitors) handler();
}

}  // namespace peerlink
