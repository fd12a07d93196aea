#pragma once

#include <memory>
#include <optional>

namespace peerlink {

class KeyStorage;
class LongTermPairingKeys;
class NANServiceName;

/// Gives each service that uses pairing its keys, and makes an identity for a service that has none. It is used on the
/// NAN queue.
class LongTermPairingKeyStore {
 public:
  /// Keeps the identities in the system's credential store.
  LongTermPairingKeyStore();
  explicit LongTermPairingKeyStore(std::shared_ptr<KeyStorage> credstore) : credstore_{std::move(credstore)} {}

  /// Gives none when the storage fails, or when the service has no identity and none is to be made. Each result has
  /// its own set of paired devices, which follows the storage.
  std::optional<LongTermPairingKeys> keys(const NANServiceName& service, bool createIfMissing) const;
  void ensureKeys(const NANServiceName& service) const;

  /// Stores the private identity and then publishes its public half to the user's other devices.
  bool store(const LongTermPairingKeys& keys, const NANServiceName& service) const;

 private:
  std::shared_ptr<KeyStorage> credstore_;
};

}  // namespace peerlink
