#pragma once

#include <functional>

#include "PeerFabric/NAN/NANServiceName.h"
#include "PeerFabric/Pairing/PairingIdentity.h"

namespace peerlink {

/// Where the pairing identities of each service are kept. A storage and its handlers belong to the NAN queue. No
/// operation throws; a storage logs its failures.
class KeyStorage {
 public:
  using Token = std::uint64_t;

  struct Identities {
    std::optional<PrivateIdentity> privateIdentity;
    std::vector<PublicIdentity> publicIdentities;
  };

  virtual ~KeyStorage() = default;

  /// Calls `handler` after the stored identities may have changed, until the token is cancelled. Until then the service
  /// also keeps its private identity.
  virtual Token monitorUpdates(const NANServiceName& service, std::function<void()> handler) = 0;
  virtual void cancelMonitoring(Token token) = 0;

  /// Gives none when the storage cannot be read. That is different from an empty result: an identity may exist, so no
  /// new one must be made.
  virtual std::optional<Identities> loadIdentities(const NANServiceName& service) = 0;

  virtual bool storePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) = 0;
  /// With `synchronize` the identity also reaches the user's other devices.
  virtual bool storePublicIdentity(const PublicIdentity& identity, const NANServiceName& service, bool synchronize) = 0;

  virtual void deleteIdentities(const NANServiceName& service) = 0;
  /// Gives false when the identity may still be stored.
  virtual bool deletePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) = 0;
};

}  // namespace peerlink
