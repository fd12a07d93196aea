/*
 * Loads the identities of a service from the credential storage and, when asked, first makes and
 * stores a private identity. Each successful load also starts a set of paired devices that watches
 * the same storage.
 */
#include "PeerFabric/Pairing/LongTermPairingKeyStore.h"

#include "PeerFabric/Keys/Derivation.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/Pairing/LongTermPairingKeys.h"
#include "PeerFabric/Pairing/MorvaneCredstore.h"

namespace peerlink {

LongTermPairingKeyStore::LongTermPairingKeyStore() : credstore_{std::make_shared<MorvaneCredstore>()} {}

std::optional<LongTermPairingKeys> LongTermPairingKeyStore::keys(const NANServiceName& service,
                                                                 bool createIfMissing) const {
  const auto stored = credstore_->loadIdentities(service);
  if (!stored) return std::nullopt;
  if (stored->privateIdentity) {
    return LongTermPairingKeys{*stored->privateIdentity,
                               PairedDevices::watching(service, credstore_, stored->publicIdentities)};
  }
  // Reached only when the storage was read and holds no private identity. Without
  // `createIfMissing` nothing is generated, and the next line gives none.
  const auto generated = createIfMissing ? unlessCryptoFails(PrivateIdentity::generate) : std::nullopt;
  if (!generated || !store({*generated}, service)) return std::nullopt;
  // Loads again instead of returning what was generated, so the caller gets what the storage
  // holds, with its paired devices. Passing false limits the recursion to one step.
  return keys(service, /*createIfMissing=*/false);
}

// Drops the result, and with it the set of paired devices; only the stored identity stays.
void LongTermPairingKeyStore::ensureKeys(const NANServiceName& service) const {
  keys(service, /*createIfMissing=*/true);
}

bool LongTermPairingKeyStore::store(const LongTermPairingKeys& keys, const NANServiceName& service) const {
  // The private half goes first: after a kill in between, the next load can derive the public half from it.
  if (credstore_->storePrivateIdentity(keys.myIdentity, service) &&
      credstore_->storePublicIdentity(keys.myIdentity.publicIdentity(), service, /*synchronize=*/true)) {
    pairingLogger.log("Installed new pairing keys for {}", service);
    return true;
  }
  pairingLogger.logError("Failed to install new pairing keys for {}", service);
  return false;
}

}  // namespace peerlink
