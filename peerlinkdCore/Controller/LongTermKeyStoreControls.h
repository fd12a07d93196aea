#pragma once

#include <memory>

namespace peerlink {

class LongTermPairingKeys;
class NANServiceName;

/// Where services that speak only to paired devices get their keys. Used on the NAN queue.
class LongTermKeyStoreControls {
 public:
  virtual ~LongTermKeyStoreControls() = default;

  /// Has no keys and cannot make any.
  static std::unique_ptr<LongTermKeyStoreControls> absent();

  /// The own identity for the service, and its paired devices. With `create`, a missing identity is made. Null when
  /// there is none.
  virtual std::shared_ptr<LongTermPairingKeys> keys(const NANServiceName& service, bool create) = 0;
};

}  // namespace peerlink
