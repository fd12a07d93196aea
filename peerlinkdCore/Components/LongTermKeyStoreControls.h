#pragma once

#include <memory>

namespace peerlink {

class LongTermPairingKeys;
class NANServiceName;

/// Gives keys to the services that speak only to paired devices. It is used on the NAN queue.
class LongTermKeyStoreControls {
 public:
  virtual ~LongTermKeyStoreControls() = default;

  /// The absent store has no keys and cannot make any.
  static std::unique_ptr<LongTermKeyStoreControls> absent();

  /// Gives this device's identity for the service and its paired devices, or null when there is no identity. With
  /// `create`, a missing identity is made.
  virtual std::shared_ptr<LongTermPairingKeys> keys(const NANServiceName& service, bool create) = 0;
};

}  // namespace peerlink
